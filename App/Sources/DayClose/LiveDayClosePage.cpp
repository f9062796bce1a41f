/*
 * Joins the page to the model in both directions. A change in the model triggers a redraw, which
 * collects a fresh DayCloseState, turns it into content and displays it. The page's signals go
 * straight to DayCloser and DayDelivery, except for the two that first need a folder dialog or the
 * desktop.
 */
#include "DayClose/LiveDayClosePage.h"

#include "Components/FolderDialog.h"
#include "Design/Fmt.h"
#include "Design/Redraw.h"
#include "Model/AppModel.h"
#include "Platform/Desktop.h"

LiveDayClosePage::LiveDayClosePage(AppModel& model) : model(model) {
    auto* redraw = new Redraw(this, [this] {
        // A hidden page skips the work; showEvent() makes up for what it missed.
        if (isVisible()) display(dayCloseContent(state()));
    });
    redraw->watch(model);
    DayCloser& closer = model.dayCloser;
    DayDelivery& delivery = model.dayDelivery;
    connect(this, &DayClosePage::checkRequested, &closer, &DayCloser::check);
    connect(this, &DayClosePage::stopRequested, &closer, &DayCloser::stopCheck);
    connect(this, &DayClosePage::reportRequested, &closer, &DayCloser::writeReport);
    connect(this, &DayClosePage::ejectRequested, &closer, &DayCloser::eject);
    connect(this, &DayClosePage::finishRequested, &closer, &DayCloser::finish);
    connect(this, &DayClosePage::startOverRequested, &closer, &DayCloser::startOver);
    connect(this, &DayClosePage::mailRequested, &delivery, &DayDelivery::mail);
    connect(this, &DayClosePage::handoverRequested, this, &LiveDayClosePage::chooseHandoverFolder);
    connect(this, &DayClosePage::fileRequested, this,
            [](const QString& path) { Desktop::open(QUrl::fromLocalFile(path)); });
}

void LiveDayClosePage::showEvent(QShowEvent* event) {
    display(dayCloseContent(state()));  // before the first picture
    DayClosePage::showEvent(event);
}

DayCloseState LiveDayClosePage::state() const {
    const DayDelivery& delivery = model.dayDelivery;
    // Fetched once, because it also decides whether the open cards are asked for: they are passed
    // on only while the day has no cards.
    const QList<CardRecord> cards = model.dayCloser.cards();
    // Designated initializers must keep the order in which DayCloseState declares its fields.
    return {.closing = model.dayCloser.state(),
            .today = CardRecords::today(),
            .cards = cards,
            .openCards = cards.isEmpty() ? model.dayCloser.openCards() : QStringList(),
            .project = model.projects.active(),
            .verdict = model.dayCloser.verdict(),
            .hasReport = delivery.report().has_value(),
            .isMailing = delivery.isMailing(),
            .mailLog = delivery.mailLog(),
            .isHandingOver = delivery.isHandingOver(),
            .handoverLog = delivery.handoverLog()};
}

void LiveDayClosePage::chooseHandoverFolder() {
    auto* dialog =
        folderDialog(window(), ui(u"Wohin soll die Schnittübergabe? (z. B. Schnitt-Platte)"_s,
                                  u"Where should the editing handover go? (e.g. the editor's drive)"_s));
    // open() returns at once, so the choice arrives later through this signal. Cancelling the
    // dialog does not emit it, and no handover starts.
    connect(dialog, &QFileDialog::fileSelected, &model.dayDelivery, &DayDelivery::handOver);
    dialog->open();
}
