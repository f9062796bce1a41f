#pragma once

#include "Planning/CardOnDrives.h"
#include "Planning/CardPlan.h"
#include "Planning/PlanOverrides.h"

// The folder that takes a card's files on every drive, so that nothing is mixed there and nothing is copied
// twice.
struct RollFolder {
    QList<QString> components;
    std::optional<ExistingRollFolder> existing;
    std::optional<ResumedCopy> resumed;
    QList<Issue> issues;

    // `planned` is the folder by the project's templates, `card` what is decided about the card so far.
    static RollFolder decide(const QList<QString>& planned, const CardPlan& card,
                             const PlanOverrides& overrides, CardOnDrives& drives);
};
