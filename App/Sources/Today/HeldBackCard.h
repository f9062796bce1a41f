#pragma once

#include "Components/NoticeLine.h"
#include "Design/Card.h"

// A card that could not be mounted read-only. It stays unmounted until the user decides.
struct HeldBackCardContent {
    QString id;  // of its disk
    Notice title;
    QString reason;
    bool operator==(const HeldBackCardContent&) const = default;
};
QList<HeldBackCardContent> heldBackCards(const QMap<QString, QString>& reasons);

class HeldBackCard : public Card {
    Q_OBJECT
public:
    HeldBackCard();
    void display(const HeldBackCardContent& card);

signals:
    void mountRequested();
    void dismissed();

private:
    NoticeLine* title;
    Label* reason;
};
