#pragma once

#include "Automation/CardList.h"

// In which list of Today each card is. No card is in two.
struct TodayCards {
    QList<CardState> running;    // in the order in which they start
    QList<KnownCard> notCopied;  // that went, or that somebody left out
    QList<CardState> failed;     // before there was a result
    QList<KnownCard> open;       // copied on earlier days, and still not backed up
    QList<KnownCard> done;       // both: those with an error first, then the newest
    // Those of the day and of the active project, without attempts that another backup of the card has made
    // up for: what is counted.
    QList<CardRecord> counted;

    qsizetype ready() const;  // to be started
};
TodayCards todayCards(const QList<KnownCard>& listed, const QString& day,
                      const std::optional<QUuid>& project);
