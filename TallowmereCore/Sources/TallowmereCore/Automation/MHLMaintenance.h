#pragma once

#include "Automation/TallowmereContext.h"
#include "MHL/MHLVerifyResult.h"
#include "Support/CancelToken.h"

// What the check of a whole drive found.
struct MHLCheckResult {
    struct Roll {
        QString roll;
        std::optional<MHLVerifyResult> result;  // none: the check failed
    };

    QString volumeUUID;         // empty when the volume has none: then nothing was checked
    QList<Roll> rolls;          // those that are still on the drive
    QList<QString> repaired;    // "A001/Clip/A001C001.MXF"
    QList<QString> unrepaired;  // written the same way
    QList<QString> lost;        // rolls that were on the drive until now, and whose folder has gone
    bool isComplete = false;    // not cancelled, and the drive was there to the end

    bool passed() const;
};

// Drives lose data long after a card was copied. So every copy on a drive is read again from time to time.
namespace MHLMaintenance {

constexpr int reminderDays = 30;

// The project's drives whose last passed check is too long ago. Waits for nothing.
QList<ProjectDestination> due(const Project& project, const History& history, Date now);

// Reads every file of every recorded copy on the drive and compares it with the hash lists. With `repair`,
// damaged and missing files are replaced from another copy of their card. What was found goes into the
// history and, when the drive passed, into the projects. Takes hours: never on the main thread.
MHLCheckResult check(const VolumeInfo& volume, const ContextPtr& context, bool repair,
                     const std::shared_ptr<CancelToken>& cancel = nullptr);

// Notes that the whole drive was checked and nothing was wrong. `wasRead`: there were copies to read, so it
// can be trusted again.
void notePassed(const QString& volumeUUID, TallowmereContext& context, bool wasRead);

}  // namespace MHLMaintenance
