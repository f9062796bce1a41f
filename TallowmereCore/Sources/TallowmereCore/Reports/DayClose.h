#pragma once

#include <functional>
#include <memory>

#include "Reports/DayCloseResult.h"
#include "Support/TimedCall.h"
#include "Volumes/VolumeInfo.h"

// The last check of a shooting day: every copy on every connected drive, against its hash lists and against
// the other copies of its card. Writes nothing.
namespace DayClose {

// Drives are read at the same time, the copies on one drive one after the other. Blocks for as long as that
// takes; a drive that hangs is given up. Never throws. When one of the drives is ejected, `cancel` is set,
// and all of it ends.
//
// Copies that were verified at `quickSince` or later get the quick check, all others the full one, and so do
// those known to be damaged. The history wants to know what was found: CopyCheck::forHistory. `progress` is
// told which copy comes next, on the threads of the drives.
DayCloseResult check(const QList<CardRecord>& records, const QList<VolumeInfo>& volumes,
                     const std::shared_ptr<CancelToken>& cancel, const std::optional<Date>& quickSince,
                     const std::function<void(const QString&)>& progress = nullptr,
                     std::chrono::duration<double> patience = devicePatience);

// Whether every listed file is there with its size, and a few media files read again. Throws TMError when the
// folder has no hash lists, one of them can't be read, or the drive does not answer.
MHLVerifyResult quickVerify(const QString& root, const std::shared_ptr<CancelToken>& cancel,
                            std::chrono::duration<double> patience = devicePatience);

// The roll folder of a copy, wherever its drive is mounted now. None when the drive or the folder is not
// there. Asks the drive, so never on the main thread.
std::optional<QString> locate(const VerifiedCopy& copy, const QList<VolumeInfo>& volumes);

// Nothing on success, else the reason for people. Waits up to a minute.
std::optional<QString> eject(const QString& mountPath);

}  // namespace DayClose
