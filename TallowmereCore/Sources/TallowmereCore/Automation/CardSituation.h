#pragma once

#include "History/CardRecord.h"

struct CardState;

// What is the matter with a card. It is decided once (CardStandings); all that is shown of a card, and all
// that may be done with it, is a switch over this list, so that the compiler names every place that a new
// situation concerns.
enum class CardSituation {
    // It is in its reader, and no copy has begun.
    reading,    // nobody knows yet what is on it
    searching,  // its copies are looked for on the drives
    found,      // copies of it lie there: somebody has to decide
    waiting,    // for somebody to start it
    countdown,  // it starts by itself
    queued,     // for its turn
    known,      // nothing on it is new, and nobody has seen yet whether its copies are still there
    confirmed,  // nothing on it is new, and its copies were just seen
    blocked,    // it can't be copied as it is

    // Its copy is being made.
    copying,
    checking,   // everything is read again, and the hash lists are written
    testing,    // its clips are played
    reporting,  // reports are written, and the card is locked

    // No copy of it began: what is on it is not known to be backed up.
    leftOut,  // somebody decided so
    removed,  // it went before, and nobody may have noticed

    // What its copies are worth.
    safe,         // it may be formatted
    locked,       // and cameras can't record on it
    replaced,     // this attempt was stopped, but the card was backed up later
    notices,      // it is backed up, and somebody has to look at something before it is formatted
    incomplete,   // it is not backed up
    copyMissing,  // it was safe, and a copy is gone
    holdsMore,    // it was seen again since, with clips that are not backed up
    unread,       // it was inserted again since, and nobody could read it
    doubtful,     // the history was damaged: nobody knows what the card holds besides
};

// By what is stored of the record alone. CardStandings also knows what was seen of the card since.
CardSituation situationOf(const CardRecord& record);
// Of a card in the queue whose copy has brought no result yet.
CardSituation situationOf(const CardState& card);

// It is in the queue's hands: nothing else may take its reader or its drives.
bool isBusy(CardSituation situation);
// Whether it may be formatted.
inline bool isSafe(CardSituation situation) {
    return situation == CardSituation::safe || situation == CardSituation::locked ||
           situation == CardSituation::confirmed;
}
