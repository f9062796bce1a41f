#include "Phones/RemoteSettingsView.h"

#include <QScrollBar>
#include <QTimer>

#include "Components/FormSection.h"
#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Switch.h"
#include "Phones/PhoneCode.h"

namespace {

Notice serverNotice(const PhoneAccess& access) {
    using Kind = RemoteServer::Status::Kind;
    Notice notice{.symbol = Symbol::waiting, .font = DS::body};
    if (!access.server) {
        notice.text = ui(u"Startet …"_s, u"Starting …"_s);
        notice.isWorking = true;
        return notice;
    }
    switch (access.server->kind) {
        case Kind::running:
            if (!access.hasNetwork) {
                notice.text = ui(u"Kein Netzwerk. Der QR-Code erscheint, sobald der Mac im WLAN ist."_s,
                                 u"No network. The QR code appears as soon as the Mac is on Wi-Fi."_s);
                notice.symbol = Symbol::warning;
                notice.color = DS::warn;
                return notice;
            }
            notice.text = ui(u"Läuft auf Port %1"_s, u"Running on port %1"_s, access.server->port);
            notice.symbol = Symbol::chosen;
            notice.color = DS::safe;
            return notice;
        case Kind::failed:
            notice.text = ui(access.server->message);
            notice.symbol = Symbol::warning;
            notice.color = DS::error;
            return notice;
        case Kind::stopped:
            notice.text = ui(u"Aus"_s, u"Off"_s);
            notice.symbol = Symbol::pause;
    }
    return notice;
}

Notice problem(const std::optional<LText>& text, DS::Color color) {
    return {.text = text ? ui(*text) : QString(), .symbol = Symbol::warning, .color = color};
}

Label* paragraph(const QString& text, DS::Font font = DS::body, DS::Color color = DS::textPrimary) {
    return new Label(text, font, color, Label::Fit::wrapped);
}

// A code, and beside it what to do with it.
QWidget* codeRow(PhoneCode* code, const QList<QWidget*>& column) {
    auto* widget = new QWidget;
    auto* row = new QHBoxLayout(widget);
    row->setContentsMargins(0, 4, 0, 4);
    row->setSpacing(16);
    row->addWidget(code, 0, Qt::AlignTop);
    auto* texts = new QVBoxLayout;
    texts->setSpacing(6);
    for (QWidget* one : column)
        texts->addWidget(one, 0, qobject_cast<Button*>(one) ? Qt::AlignLeft : Qt::Alignment());
    texts->addStretch();
    row->addLayout(texts, 1);
    return widget;
}

}  // namespace

RemoteSettingsView::RemoteSettingsView() {
    sections()->setSpacing(20);
    addLocal();
    addAnywhere();
    display({});
}

Switch* RemoteSettingsView::addSwitch(FormSection* section, const QString& name, Choice choice) {
    auto* control = new Switch;
    section->addRow(name, control);
    connect(control, &Switch::clicked, this, [this, choice](bool isOn) { emit chosen(choice, isOn); });
    return switches[choice] = control;
}

void RemoteSettingsView::addLocal() {
    auto* section = new FormSection;
    sections()->addWidget(section);
    addSwitch(section, ui(u"Handy-Zugriff im WLAN"_s, u"Phone access over Wi-Fi"_s), Choice::enabled);
    addSwitch(
        section,
        ui(u"Handy darf steuern (Start, Stopp, Abbrechen)"_s, u"Phone may control (start, stop, cancel)"_s),
        Choice::allowControl);
    addSwitch(section, ui(u"Rohdaten ansehen erlauben"_s, u"Allow browsing raw files"_s),
              Choice::allowBrowse);

    localBlock = new QWidget;
    auto* column = columnIn(localBlock, 8);
    server = new NoticeLine;
    column->addWidget(server);
    auto* signOut = new Button(ui(u"Alle Handys abmelden"_s, u"Sign out all phones"_s));
    connect(signOut, &QPushButton::clicked, this, &RemoteSettingsView::newTokenRequested);
    localCode = new PhoneCode;
    localPairing = codeRow(
        localCode,
        {paragraph(ui(u"Mit der Handy-Kamera scannen. Handy und Mac müssen im selben WLAN sein."_s,
                      u"Scan with the phone camera. Phone and Mac must be on the same Wi-Fi."_s)),
         paragraph(
             ui(u"Danach am Handy „Zum Home-Bildschirm“ wählen, dann ist Vasterline dort wie eine App."_s,
                u"Then choose “Add to Home Screen” on the phone, and Vasterline works like an app there."_s),
             DS::body, DS::textSecondary),
         signOut});
    column->addWidget(localPairing);
    column->addWidget(paragraph(
        ui(u"Hinweis: Wird der Mac zugeklappt oder schläft das WLAN ein, ist das Handy getrennt. Die Kopie läuft trotzdem weiter."_s,
           u"Note: if the Mac is closed or Wi-Fi sleeps, the phone is disconnected. The copy keeps running."_s),
        DS::caption, DS::textSecondary));
    section->addWidget(localBlock);
}

void RemoteSettingsView::addAnywhere() {
    auto* section = new FormSection;
    sections()->addWidget(section);
    addSwitch(section,
              ui(u"Handy-Zugriff von unterwegs (über dein Vasterline-Konto)"_s,
                 u"Phone access from anywhere (through your Vasterline account)"_s),
              Choice::fromAnywhere);
    section->addCaption(ui(
        u"Klicke auf „Handy koppeln“ und scanne den QR-Code mit der Handy-Kamera. Am Handy ist keine Anmeldung nötig, es geht auch im Mobilfunknetz. Filme lassen sich von unterwegs nicht abspielen, Standbilder schon. Braucht die Verbindung unter Einstellungen › Konto."_s,
        u"Click “Pair phone” and scan the QR code with the phone camera. No sign-in on the phone, works over mobile data too. Movies cannot be played from anywhere, stills can. Needs the link under Settings › Account."_s));

    account = new NoticeLine;
    section->addWidget(account);

    newPhone = new QWidget;
    auto* row = new QHBoxLayout(newPhone);
    row->setContentsMargins(0, 0, 0, 0);
    newPhoneName = new NoticeLine;
    row->addWidget(newPhoneName, 1);
    auto* notMe = new Button(ui(u"Das war ich nicht: abmelden"_s, u"Not me: sign out"_s));
    connect(notMe, &QPushButton::clicked, this, [this] { emit signOutRequested(newPhoneID); });
    row->addWidget(notMe);
    auto* accept = new Button(u"OK"_s);
    connect(accept, &QPushButton::clicked, this, &RemoteSettingsView::newPhoneAccepted);
    row->addWidget(accept);
    section->addWidget(newPhone);

    pairingCode = new PhoneCode;
    pairingError = new NoticeLine;
    auto* done = new Button(ui(u"Fertig"_s, u"Done"_s));
    connect(done, &QPushButton::clicked, this, &RemoteSettingsView::pairingEnded);
    pairing = codeRow(
        pairingCode,
        {paragraph(ui(
             u"Mit der Handy-Kamera scannen und den Link öffnen. Danach am iPhone „Zum Home-Bildschirm“, damit Push-Nachrichten ankommen."_s,
             u"Scan with the phone camera and open the link. Then on iPhone “Add to Home Screen” so push messages arrive."_s)),
         paragraph(
             ui(u"Der Code gilt nur einmal. Er verschwindet nach 5 Minuten oder sobald ein Handy gekoppelt ist."_s,
                u"The code works only once. It disappears after 5 minutes or as soon as a phone is paired."_s),
             DS::caption, DS::textSecondary),
         pairingError, done});
    section->addWidget(pairing);
    pair = new Button(ui(u"Handy koppeln …"_s, u"Pair phone …"_s));
    connect(pair, &QPushButton::clicked, this, &RemoteSettingsView::pairingRequested);
    section->addButton(pair);

    paired = new QWidget;
    auto* column = new QVBoxLayout(paired);
    column->setContentsMargins(0, 4, 0, 4);
    column->setSpacing(4);
    column->addWidget(new Label(ui(u"Gekoppelte Handys"_s, u"Paired phones"_s), DS::bodyStrong));
    phones = new ListBox<PhoneRow, PhoneEntry>(new QVBoxLayout, [this](const PhoneEntry& phone) {
        auto* row = new PhoneRow;
        connect(row, &PhoneRow::signOutRequested, this, [this, id = phone.id] { emit signOutRequested(id); });
        return row;
    });
    column->addWidget(phones);
    auto* all =
        new Button(ui(u"Alle Handys von unterwegs abmelden"_s, u"Sign out all phones (from anywhere)"_s));
    connect(all, &QPushButton::clicked, this, [this] { emit signOutRequested(std::nullopt); });
    column->addWidget(all, 0, Qt::AlignLeft);
    section->addWidget(paired);
    phonesError = new NoticeLine;
    section->addWidget(phonesError);
    relay = new NoticeLine;
    section->addWidget(relay);

    addSwitch(section, ui(u"Push-Nachrichten aufs Handy"_s, u"Push messages to the phone"_s), Choice::pushOn);
    section->addCaption(ui(
        u"Meldet „Karte gesichert“, „Kopie fehlgeschlagen“, „Platte voll“ und „Braucht dich“, auch wenn die Seite am Handy zu ist. Am Handy einmal auf die Glocke tippen und Mitteilungen erlauben."_s,
        u"Reports “card safe”, “copy failed”, “drive full” and “needs you”, even when the page on the phone is closed. Tap the bell on the phone once and allow notifications."_s));
}

void RemoteSettingsView::display(const PhoneAccess& access) {
    displayLocal(access);
    displayAnywhere(access);
}

void RemoteSettingsView::displayLocal(const PhoneAccess& access) {
    switches[Choice::enabled]->setChecked(access.enabled);
    switches[Choice::allowControl]->setChecked(access.allowControl);
    switches[Choice::allowControl]->setEnabled(access.enabled);
    switches[Choice::allowBrowse]->setChecked(access.allowBrowse);
    switches[Choice::allowBrowse]->setEnabled(access.enabled);
    localBlock->setVisible(access.enabled);
    server->display(serverNotice(access));
    localPairing->setVisible(access.link.has_value());
    if (access.link) localCode->display(access.link, access.isPairing);
}

void RemoteSettingsView::displayAnywhere(const PhoneAccess& access) {
    switches[Choice::fromAnywhere]->setChecked(access.fromAnywhere);
    switches[Choice::pushOn]->setChecked(access.pushOn);
    switches[Choice::pushOn]->setEnabled(access.fromAnywhere);

    // One of these.
    const bool isOn = access.fromAnywhere && access.hasAccount;
    Notice notice = problem(std::nullopt, DS::warn);
    if (access.fromAnywhere && !access.hasAccount)
        notice.text = ui(u"Dieser Mac ist noch nicht mit deinem Konto verbunden (Einstellungen › Konto)."_s,
                         u"This Mac is not linked to your account yet (Settings › Account)."_s);
    account->display(notice);
    newPhone->setVisible(isOn && access.newPhone);
    const bool wasPairing = pairing->isVisibleTo(this);
    pairing->setVisible(isOn && !access.newPhone && access.isPairing);
    pair->setVisible(isOn && !access.newPhone && !access.isPairing);

    if (access.newPhone) {
        newPhoneID = access.newPhone->id;
        const QString name = access.newPhone->name.value_or(QString());
        newPhoneName->display({.text = ui(u"Neues Handy gekoppelt: %1"_s, u"New phone paired: %1"_s,
                                          name.isEmpty() ? ui(u"Handy"_s, u"phone"_s) : name),
                               .symbol = {Symbol::phone, Symbol::Badge::check},
                               .color = DS::safe,
                               .font = DS::body});
    }
    pairingCode->display(access.pairingLink);
    pairingError->display(problem(access.pairingError, DS::error));
    if (!wasPairing && pairing->isVisibleTo(this))
        QTimer::singleShot(0, this, &RemoteSettingsView::showPairing);

    QList<PhoneEntry> entries;
    for (const auto& phone : access.phones) entries << PhoneEntry::of(phone, access.now);
    phones->display(entries);
    paired->setVisible(access.fromAnywhere && !entries.isEmpty());
    phonesError->display(problem(access.fromAnywhere ? access.phonesError : std::nullopt, DS::warn));
    relay->display(
        {.text = access.relayStatus ? ui(*access.relayStatus) : QString(), .symbol = Symbol::phone});
}

// Somebody stands there with the phone in the hand.
void RemoteSettingsView::showPairing() {
    widget()->layout()->activate();
    verticalScrollBar()->setValue(pairing->mapTo(widget(), QPoint()).y() -
                                  sections()->contentsMargins().top());
}
