#pragma once

#include "Automation/CardStandings.h"

// A card as people know it: in its reader, in the history, or seen and gone. One card is listed once, however
// often it was inserted.
struct KnownCard {
    CardItemPtr item;                  // in the queue, while something is to be done or said there
    std::optional<CardRecord> record;  // of its copies
    std::optional<CardSight> sight;    // of what is not known to be backed up
    CardStanding standing;
    bool isEarlier = false;    // it is no part of the day, and named since it is still open
    bool canBeHidden = false;  // somebody can say that it need not be named any more

    QString name() const;                  // its roll, else the name of its volume
    std::optional<QUuid> project() const;  // none while it is not planned
    // No copy of it began, and none is to be expected. A drive or a disk that still waits for somebody's
    // decision is shown as such.
    bool wasNotCopied() const;
};

// The cards that somebody has to know of: one list for Today, phones, tray, the light and the end of the day.
//
// A card is open while clips are known on it that don't lie whole on two drives, or while nobody could read
// what is on it. That is a record that isOpen() and of which no other one holds all, or what SeenCards keeps:
// a sight is told by the row of the record that knows its clips, else by one of its own. Each is named until
// a backup holds all of it or somebody takes it off the list. No new day, no end of a day, no start of the
// program, no clock and no other card ends that. Main thread.
class CardList {
public:
    CardList(const CardBoard& board, const CardStandings& standings) : board(board), standings(standings) {}

    // Those of the day and all that are still in a reader, the newest first, and whatever is open and needs
    // its card. Of other projects, only what is in a reader or needs a hand.
    QList<KnownCard> today() const;
    // The same for the end of a day, of whatever project. A night may be closed in the morning: then `until`
    // is the day on which that happens.
    QList<KnownCard> atEndOf(const QString& day, const QString& until) const;

    // Open cards of earlier days that need no card: they lack a second copy, or were backed up once and lost
    // copies since. Who works with one drive has many, so one line names them all.
    QList<SharedRecord> inOneLine() const;

    // Everything that is to do today at a glance. Green only when every card is known to be safe.
    TrafficLight light() const;

private:
    struct Days;
    QList<KnownCard> of(const Days& days) const;
    QList<KnownCard> inQueue(const Days& days) const;
    QList<KnownCard> copied(const Days& days) const;
    std::optional<KnownCard> seen(const CardSight& sight, const Days& days) const;
    QSet<QUuid> inReaders() const;
    std::function<bool(const SharedRecord&)> isInLine() const;
    bool isNamedOnceMore(const CardSight& sight, const QString& day) const;

    const CardBoard& board;
    const CardStandings& standings;
};
