#pragma once

#include "History/CardRecord.h"
#include "Projects/DayPlan.h"

// How far a day plan is fulfilled.
struct DayPlanStatus {
    struct Line {
        DayPlanEntry entry;      // its label may differ from the plan's
        QList<QString> copied;   // the rolls of its verified cards
        QList<QString> pending;  // … and of its other cards

        qint64 missing() const { return std::max<qint64>(0, entry.expectedCards - copied.size()); }
        bool operator==(const Line&) const = default;
    };

    QList<Line> lines;             // one for each entry of the plan, in its order
    QList<CardRecord> unexpected;  // by roll

    bool complete() const;
    qint64 copiedCount() const;
    qint64 expectedCount() const;
    QList<Issue> issues() const;
};
