#pragma once

#include "Projects/DayPlanChecker.h"

// Whether the backup drives will hold the cards that are still to come today.
namespace SpaceForecast {

struct Volume {
    QString name;
    quint64 free = 0;  // bytes
    quint64 capacity = 0;
};

struct Drive {
    QString name;
    quint64 free = 0;
    bool enough = true;  // for the expected cards and a small reserve

    bool operator==(const Drive&) const = default;
};

struct Result {
    qint64 cardsExpected = 0;
    quint64 bytesNeeded = 0;
    QList<Drive> drives;
    bool fromHistory = false;  // every card size used came from earlier cards

    bool enough() const;
};

// `today` and `history` are cards of one project. No result without a plan or an earlier day to learn from.
std::optional<Result> estimate(const std::optional<DayPlan>& plan, const QList<CardRecord>& today,
                               const QList<const CardRecord*>& history, const QList<Volume>& drives);

}  // namespace SpaceForecast
