#pragma once

#include "Components/CardVisualState.h"
#include "Reports/DayCloseResult.h"

// Everything on which the last sentence of a shooting day depends, as it is at that moment.
struct DayAtItsEnd {
    struct Card {
        CardRecord record;  // as the history has it now
        CardVisualState::Kind state = CardVisualState::safe;
        bool wasStopped = false;  // somebody ended its last copy
    };

    QString day;
    QUuid project;
    DayCloseResult check;
    QList<Card> cards;           // all that were copied on the day, or should have been
    QList<CardState> queue;      // the newest first
    QStringList heldBack;        // disks with cards that could not be mounted
    QStringList silent;          // what was plugged in and does not answer: it may be a card
    QStringList unread;          // what went before anybody could read it
    bool isHistoryLost = false;  // it was damaged: nobody knows all cards of the day
    QStringList missing;         // what speaks for cards that nobody has inserted, for people
    bool areDrivesOut = false;   // none of the project's drives is connected any more
};

// Whether the day is backed up: the sentence by which people decide to go home, and to empty the cards.
struct DayVerdict {
    CardVisualState::Kind state = CardVisualState::error;  // or safe, or warning
    QString title;
    QStringList reasons;  // a line for each card that needs somebody
    bool operator==(const DayVerdict&) const = default;
};
DayVerdict dayVerdict(const DayAtItsEnd& day);
