#pragma once

#include <QTimeZone>

#include "Projects/DayPlanStatus.h"

namespace DayPlanChecker {

// Gives each card of the plan's day to one device of the plan. `records` are the cards of the plan's project;
// those of other days are skipped.
DayPlanStatus check(const DayPlan& plan, const QList<CardRecord>& records,
                    const QTimeZone& timeZone = QTimeZone::systemTimeZone());

}  // namespace DayPlanChecker
