#include "Reports/DayCloseResult.h"

QList<DayCloseResult::CopyCheck> DayCloseResult::connectedChecks() const {
    QList<CopyCheck> found;
    for (const CopyCheck& check : checks)
        if (check.root) found << check;
    return found;
}

bool DayCloseResult::passed() const {
    const auto isFine = [](const CopyCheck& check) {
        return check.root ? check.passed() : !check.isFolderGone;
    };
    return !isStopped && !connectedChecks().isEmpty() && std::all_of(checks.begin(), checks.end(), isFine) &&
           crossMismatches.isEmpty() && uncheckedCards.isEmpty();
}

bool DayCloseResult::complete() const {
    return passed() && notConnected.isEmpty();
}
