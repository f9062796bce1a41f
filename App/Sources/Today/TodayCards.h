#pragma once

#include "Automation/CardItem.h"

// Which cards Today shows, and in which list. No card is in two.
struct TodayCards {
    QList<CardState> running;  // in the order in which they start
    QList<CardState> failed;   // before there was a result
    QList<CardRecord> done;    // those with an error first, then the newest
    // The same without attempts that a later backup of the card has made up for: what is counted.
    QList<CardRecord> counted;

    qsizetype ready() const;  // to be started
};

// What is known of a record besides.
struct RecordOnToday {
    CardRecord record;
    bool isReplaced = false;  // there is a later backup of the card
    bool hasError = false;
};
TodayCards todayCards(const QList<CardState>& queue, const QList<RecordOnToday>& records);
