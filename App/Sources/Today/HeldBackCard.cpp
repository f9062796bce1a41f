/*
 * Turns the map of held-back cards into display contents and shows one of them as a warning box
 * with two buttons. The widget keeps no card id and its two signals carry no arguments, so whoever
 * connects them must know which content was last displayed. The advice and the buttons are built
 * once in the constructor; display() replaces just the title and the reason.
 */
#include "Today/HeldBackCard.h"

#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"

// The map's key serves twice, as the id of the content and as the name in the title, and its value
// becomes the reason. QMap iterates in ascending key order, so the same map gives the same list
// each time and contents can be compared with ==. An empty map gives an empty list.
QList<HeldBackCardContent> heldBackCards(const QMap<QString, QString>& reasons) {
    QList<HeldBackCardContent> cards;
    for (auto card = reasons.begin(); card != reasons.end(); ++card)
        cards.append({card.key(),
                      {.text = ui(u"Karte (%1) ließ sich nicht schreibgeschützt einhängen"_s,
                                  u"Card (%1) could not be mounted read-only"_s, card.key()),
                       .symbol = Symbol::warning,
                       .color = DS::warn,
                       .font = DS::title2},
                      card.value()});
    return cards;
}

HeldBackCard::HeldBackCard()
    : Card({.fill = DS::bgElevated, .radius = 10}),
      title(new NoticeLine),
      reason(new Label(DS::caption, DS::textTertiary, Label::Fit::wrapped)) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(16, 16, 16, 16);
    column->setSpacing(8);
    column->addWidget(title);
    column->addWidget(new Label(
        ui(u"Oft nach leerem Akku oder Stromausfall in der Kamera. Am sichersten: Karte zurück in die Kamera, dort wiederherstellen lassen, dann erneut einstecken. Normal einhängen geht auch, macOS repariert die Karte dann aber selbst und kann dabei den letzten, unfertigen Clip abschneiden."_s,
           u"Often after a flat battery or power loss in the camera. Safest: put the card back in the camera, let it restore, then insert it again. Mounting it normally also works, but macOS then repairs the card itself and may cut off the last, unfinished clip."_s),
        DS::body, DS::textSecondary, Label::Fit::wrapped));
    column->addWidget(reason);

    auto* buttons = new QHBoxLayout;
    buttons->setSpacing(8);
    auto* mount = new Button(ui(u"Trotzdem normal einhängen"_s, u"Mount normally anyway"_s));
    auto* dismiss = new Button(ui(u"Ausblenden"_s, u"Dismiss"_s));
    for (Button* button : {mount, dismiss}) buttons->addWidget(button);
    buttons->addStretch();
    column->addLayout(buttons);
    connect(mount, &QPushButton::clicked, this, &HeldBackCard::mountRequested);
    connect(dismiss, &QPushButton::clicked, this, &HeldBackCard::dismissed);
}

void HeldBackCard::display(const HeldBackCardContent& card) {
    title->display(card.title);
    reason->display(card.reason);
}
