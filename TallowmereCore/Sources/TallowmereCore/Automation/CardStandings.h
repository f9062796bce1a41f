#pragma once

#include "Automation/CardBoard.h"
#include "Automation/CardSituation.h"
#include "Automation/TrafficLight.h"

// How a card stands, with the reason in one sentence while it may not be formatted.
struct CardStanding {
    CardSituation situation = CardSituation::reading;
    std::optional<LText> reason;
    std::optional<qint64> countdown = std::nullopt;  // seconds until it starts
    double copied = 0;                               // 0 to 1, while it is copied

    bool operator==(const CardStanding&) const = default;
};

// Of a card in the queue, by what the queue knows of it.
CardStanding standingOf(const CardState& card);
// By what is stored of the record alone. CardStandings also knows what was seen of its card since.
CardStanding standingOf(const CardRecord& record);
// Of what was seen and not copied.
CardStanding standingOf(const CardSight& sight);

// A card as people know it: in its reader, in the history, or seen and gone. One card is listed once, however
// often it was inserted.
struct KnownCard {
    CardItemPtr item;                  // in the queue, while something is to be done or said there
    std::optional<CardRecord> record;  // of its copies
    std::optional<CardSight> sight;    // of what is not known to be backed up
    CardStanding standing;

    QString name() const;                  // its roll, else the name of its volume
    std::optional<QUuid> project() const;  // none while it is not planned
    // No copy of it began, and none is to be expected. A drive or a disk that still waits for somebody's
    // decision is shown as such.
    bool wasNotCopied() const;
    bool isPutAway() const;  // and somebody does not want to see it any more
};

// The one answer to the question how a card stands, from what is stored, what is connected and what the queue
// does now. Whoever shows a card, counts cards or says whether a day is safe asks here, so that no two places
// can differ. Main thread.
class CardStandings {
public:
    explicit CardStandings(const CardBoard& board) : board(board) {}

    CardStanding of(const CardRecord& record) const;
    CardStanding of(const CardItemPtr& card) const;

    // What was seen on a drive and not copied, also when somebody left it out.
    std::optional<CardSight> clipsOn(const VolumeInfo& drive) const;
    // Whether they wait for somebody to copy them or to leave them out.
    bool holdsClips(const VolumeInfo& drive) const;

    // The cards of a shooting day, whatever their project, the newest first: those that were copied on it,
    // that were seen on it and not copied, and all that are still in a reader. What was not backed up in the
    // week before is still to be done. A night that is closed in the morning goes on until the next day.
    QList<KnownCard> ofDay(const QString& day, const std::optional<QString>& until = std::nullopt) const;

    // Cards of the active project that have a copy and no second one, say because a drive was elsewhere, and
    // that are no longer listed today.
    QList<CardRecord> notYetDoubled() const;

    // Everything that is to do today at a glance. Green only when every card is known to be safe.
    TrafficLight light() const;

    // What speaks against everything that the history says: it was damaged, or can't be saved.
    std::optional<LText> doubt() const;

    // Which levels of the light a situation stands for.
    static TrafficLight lightOf(CardSituation situation);

private:
    bool isThere(const CardSight& sight) const;
    CardItemPtr copying(const CardRecord& record) const;
    std::optional<CardStanding> seenSince(const CardRecord& record) const;

    const CardBoard& board;

    const QList<CardRecord>& halfBackedUp() const;  // cards of the active project
    // Many ask, and each time the whole project would be gone through.
    struct Halves {
        std::optional<quint64> history;  // its revision
        std::optional<QUuid> project;
        QList<CardRecord> cards;
    };
    mutable Halves halves;
};
