/*
 * Builds the account tab once and afterwards changes just its texts, visibility and enabled state.
 * The constructor makes the outer widgets, addAccount() and addSignIn() fill the two sections, and
 * display() puts one AccountContent into them. The page decides and stores nothing about the
 * account: clicks leave as signals, and new content comes in through display().
 */
#include "Settings/AccountSettings.h"

#include "Components/FormSection.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"

AccountSettings::AccountSettings()
    : signedIn(new NoticeLine),
      notice(new NoticeLine),
      account(new FormSection),
      signIn(new FormSection),
      status(new Label(DS::caption, DS::textSecondary, Label::Fit::wrapped)) {
    sections()->setSpacing(12);
    sections()->addWidget(signedIn);
    sections()->addWidget(notice);
    addAccount();
    addSignIn();
    sections()->addWidget(status);
    // Default content has neither isLinked nor hasServer set, so the page starts with the sign-in
    // section and the line about the missing server. This call has to stay last, because display()
    // uses labels and buttons that addAccount() and addSignIn() create.
    display({});
}

void AccountSettings::addAccount() {
    sections()->addWidget(account);
    storage = addFact(ui(u"Cloud für Berichte"_s, u"Cloud for reports"_s));
    mailFrom = addFact(ui(u"Mail von"_s, u"Mail from"_s));
    recipients = addFact(ui(u"Berichtsempfänger"_s, u"Report recipients"_s));
    waiting = addFact(ui(u"Warten auf Upload"_s, u"Waiting for upload"_s));
    account->addWidget(uploadError = new Label(DS::caption, DS::warn, Label::Fit::wrapped));

    auto* buttons = new QWidget;
    auto* row = new QHBoxLayout(buttons);
    row->setContentsMargins(0, 4, 0, 0);
    row->setSpacing(8);
    // Kept as a member, like the deletion button, because display() disables both without a
    // server. The next two buttons keep their state, so their pointers are dropped.
    page = addButton(row, ui(u"Konto im Browser öffnen"_s, u"Open account in browser"_s),
                     &AccountSettings::pageRequested);
    addButton(row, ui(u"Aktualisieren"_s, u"Refresh"_s), &AccountSettings::refreshRequested);
    addButton(row, ui(u"Abmelden"_s, u"Sign out"_s), &AccountSettings::signOutRequested);
    row->addStretch();
    account->addWidget(buttons);

    const QString title = ui(u"Konto löschen …"_s, u"Delete account …"_s);
    deletion = new Button(
        title, Button::Kind::plain, Symbol::none,
        ui(u"Öffnet die Kontoseite direkt beim Löschen. Dabei werden das Konto, die verknüpften Dienste und die gespeicherten Berichtsempfänger entfernt."_s,
           u"Opens the account page right at the deletion step. Deleting removes the account, its linked services and its saved report recipients."_s));
    connect(deletion, &QPushButton::clicked, this, &AccountSettings::deletionRequested);
    account->addButton(deletion);
}

void AccountSettings::addSignIn() {
    sections()->addWidget(signIn);
    signIn->addWidget(new Label(
        ui(u"Mit dem Vasterline-Konto gehen Berichte automatisch in dein Google Drive, der Tagesbericht wird von deiner eigenen Mail-Adresse verschickt, und das Handy erreicht den Mac auch von unterwegs."_s,
           u"With a Vasterline account, reports go to your Google Drive automatically, the day report is sent from your own mail address, and the phone reaches the Mac from anywhere."_s),
        DS::body, DS::textPrimary, Label::Fit::wrapped));
    auto* button =
        new Button(ui(u"Mit Google anmelden …"_s, u"Sign in with Google …"_s), Button::Kind::prominent);
    connect(button, &QPushButton::clicked, this, &AccountSettings::signInRequested);
    // The returned widget is kept so that display() can hide it together with the hint and show
    // noServer in their place.
    signInRow = signIn->addButton(button);
    noServer = new Label(ui(u"Kein Server eingestellt."_s, u"No server set."_s), DS::body, DS::textSecondary);
    signIn->addWidget(noServer);
    signInHint =
        new Label(ui(u"Öffnet die Anmeldung im Browser. Danach kommt man automatisch hierher zurück."_s,
                     u"Opens the sign-in in your browser and comes back here afterwards."_s),
                  DS::caption, DS::textTertiary, Label::Fit::wrapped);
    signIn->addWidget(signInHint);
}

Label* AccountSettings::addFact(const QString& name) {
    auto* value = new Label(DS::body, DS::textSecondary, Label::Fit::wrapped);
    value->setAlignment(Qt::AlignRight);
    account->addRow(name, value);
    return value;
}

// The request is a pointer to one of the signals of this class, so a click is passed on from
// signal to signal. Qt lets the receiver take fewer arguments, which drops the checked flag of
// clicked.
Button* AccountSettings::addButton(QLayout* row, const QString& text, void (AccountSettings::*request)()) {
    auto* button = new Button(text);
    connect(button, &QPushButton::clicked, this, request);
    row->addWidget(button);
    return button;
}

// The two flags work independently. Linked without a server shows the account section with its two
// web page buttons disabled; not linked but with a server shows the sign-in button and its hint.
// The facts are also written while their section is hidden, so it never reappears with old values.
void AccountSettings::display(const AccountContent& content) {
    signedIn->display(content.signedIn);
    notice->display(content.notice);
    account->setVisible(content.isLinked);
    storage->display(content.storage);
    mailFrom->display(content.mailFrom);
    recipients->display(content.recipients);
    waiting->display(content.waiting);
    uploadError->display(content.uploadError);
    page->setEnabled(content.hasServer);
    deletion->setEnabled(content.hasServer);
    signIn->setVisible(!content.isLinked);
    signInRow->setVisible(content.hasServer);
    signInHint->setVisible(content.hasServer);
    noServer->setVisible(!content.hasServer);
    status->display(content.status);
}
