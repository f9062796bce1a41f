#pragma once

#include "Automation/CardItem.h"

// Which cards Today shows, and in which list. No card is in two.
struct TodayCards {
    QList<CardState> running;  // in the order in which they start
    QList<CardState> failed;   // before there was a result
    QList<CardRecord> done;    // those with an error first, then the newest
    // Those of the day, without attempts that a later backup of the card has made up for: what is counted.
    QList<CardRecord> counted;

    qsizetype ready() const;  // to be started
};

// What is known of a record besides.
struct RecordOnToday {
    CardRecord record;
    bool isReplaced = false;  // there is a later backup of the card
    bool hasError = false;
    bool isOfToday = true;  // and of the active project; others are listed while their card is in a reader
};
TodayCards todayCards(const QList<CardState>& queue, const QList<RecordOnToday>& records);
