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

// The one answer to the question how a card stands, from what is stored, what is connected and what the queue
// does now. Whoever shows a card, counts cards or says whether a day is safe asks here, so that no two places
// can differ. Main thread.
class CardStandings {
public:
    explicit CardStandings(const CardBoard& board) : board(board) {}

    CardStanding of(const CardRecord& record) const;
    CardStanding of(const CardItemPtr& card) const;
    // The card whose copy this record describes just now. While its reports are written, the record already
    // says how it ended.
    CardItemPtr copying(const CardRecord& record) const;

    // The record that tells what became of a card before: the one with which its copy goes on, or that of
    // another project that holds all of it as it is.
    std::optional<CardRecord> recordOf(const CardItemPtr& card) const;
    // The last one that knows a clip of what was seen. It is named with that one.
    std::optional<CardRecord> recordOf(const CardSight& sight) const;
    // Its card is there, or one that may be it: nobody has read that yet. Also one that somebody has left
    // out.
    bool isInReader(const CardSight& sight) const;
    // Whether a record tells of all that was seen of a card that has gone.
    static bool knowsAll(const CardRecord& record, const CardSight& sight);
    // It was pulled, and may be the card that is read just now.
    bool isBeingRead(const CardSight& sight) const;

    // It was pulled, and what has the same id is there now: that was read anew, or will be.
    bool isOfEarlierVisit(const CardSight& sight, const VolumeInfo& volume) const;
    // What was seen on a drive and not copied, also when somebody left it out.
    std::optional<CardSight> clipsOn(const VolumeInfo& drive) const;
    // Whether they wait for somebody to copy them or to leave them out.
    bool holdsClips(const VolumeInfo& drive) const;

    // What speaks against everything that the history says: it was damaged, or can't be saved.
    std::optional<LText> doubt() const;

    // Which levels of the light a situation stands for.
    static TrafficLight lightOf(CardSituation situation);

private:
    bool speaksAgainst(const CardSight& sight, const CardRecord& record) const;
    CardStanding ofSeenSince(const CardSight& sight) const;
    std::optional<CardStanding> copiedSince(const CardRecord& record) const;
    QList<CardRecord> laterRecords(const CardRecord& record) const;

    const CardBoard& board;
};
