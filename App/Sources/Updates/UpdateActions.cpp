/*
 * Shows the actions that fit the stage of an update. All buttons are created once in one row, and
 * display() chooses among them by stage, canInstall and hasDownload. Clicks are passed on as
 * signals, so the row changes when the next offer arrives.
 */
#include "Updates/UpdateActions.h"

#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Spinner.h"

UpdateActions::UpdateActions()
    : update(new Button(ui(u"Jetzt aktualisieren"_s, u"Update Now"_s), Button::Kind::prominent)),
      install(new Button(Button::Kind::prominent)),
      again(new Button(ui(u"Nochmal"_s, u"Retry"_s))),
      inBrowser(new Button(ui(u"Im Browser laden"_s, u"Download in Browser"_s))),
      working(new QWidget),
      failure(new Label(DS::caption, DS::warn, Label::Fit::wrapped)) {
    auto* column = columnIn(this, 4);
    // With a fixed width a long message wraps and grows downwards instead of widening the row of
    // buttons.
    failure->setFixedWidth(280);
    failure->setAlignment(Qt::AlignRight);
    column->addWidget(failure, 0, Qt::AlignRight);
    auto* row = new QHBoxLayout;
    row->setSpacing(8);
    row->addStretch();
    auto* inWorking = rowIn(working, 8);
    inWorking->addWidget(new Spinner);
    inWorking->addWidget(new Label(ui(u"Lädt und prüft …"_s, u"Downloading and checking …"_s), DS::caption,
                                   DS::textSecondary));
    for (QWidget* widget : std::initializer_list<QWidget*>{working, again, inBrowser, update, install})
        row->addWidget(widget);
    column->addLayout(row);

    // Trying again is the same request as the first download; the receiver can't tell them apart.
    for (const Button* button : {update, again})
        connect(button, &QPushButton::clicked, this, &UpdateActions::downloadRequested);
    connect(install, &QPushButton::clicked, this, &UpdateActions::installRequested);
    connect(inBrowser, &QPushButton::clicked, this, &UpdateActions::browserRequested);
}

// Idle shows the update button if the program can replace itself, otherwise the browser button if
// there is a download. Downloading shows the spinner, and ready the install button. With
// canInstall and hasDownload both true, a failure offers retry and browser side by side.
void UpdateActions::display(const UpdateOffer& offer) {
    using Stage = Updates::Stage;
    const auto stage = offer.stage.kind;
    const bool isIdle = stage == Stage::idle, hasFailed = stage == Stage::failed;
    update->setVisible(isIdle && offer.canInstall);
    working->setVisible(stage == Stage::downloading);
    install->display(ui(u"Neu starten und installieren"_s, u"Restart and Install"_s), Symbol::none,
                     offer.isBusy
                         ? ui(u"Erst wenn keine Kopie mehr läuft."_s, u"Only when no copy is running."_s)
                         : QString());
    // While something is copied the button stays visible but disabled, and its help text gives the
    // reason.
    install->setEnabled(!offer.isBusy);
    install->setVisible(stage == Stage::ready);
    // Any other stage clears the text, so an old failure does not stand beside a new attempt.
    failure->display(hasFailed ? offer.stage.failure.current() : QString());
    again->setVisible(hasFailed && offer.canInstall);
    inBrowser->setVisible(offer.hasDownload && (hasFailed || (isIdle && !offer.canInstall)));
}
