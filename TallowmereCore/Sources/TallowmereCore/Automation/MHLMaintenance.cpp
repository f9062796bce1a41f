#include "Automation/MHLMaintenance.h"

#include <algorithm>

bool MHLCheckResult::passed() const {
    return isComplete && unrepaired.isEmpty() &&
           std::ranges::all_of(rolls, [](const Roll& roll) { return roll.result && roll.result->passed(); });
}

QList<ProjectDestination> MHLMaintenance::due(const Project& project, const History& history, Date now) {
    QSet<QString> used;
    for (const CardRecord& card : history.cards(project.id))
        for (const VerifiedCopy& copy : card.copies)
            if (copy.volumeUUID) used << *copy.volumeUUID;
    const auto checks = history.data().mhlChecks;
    QList<ProjectDestination> due;
    for (const ProjectDestination& drive : project.destinations) {
        if (!used.contains(drive.volumeUUID)) continue;
        const Date last = drive.lastMHLCheck.value_or(checks.value(drive.volumeUUID));
        if (now - last > std::chrono::days(reminderDays)) due << drive;
    }
    return due;
}
