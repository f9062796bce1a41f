#pragma once

#include "Automation/BackupCheck.h"
#include "History/History.h"
#include "Platform/DiskInfo.h"

namespace BackupLook {

// Looks at the copies of these cards, in this order. All disks are described once for all of them, since that
// takes longer than many a look. Ends when the time is up, with at least one answer.
QList<BackupCheck> at(const QList<CardRecord>& cards, const QList<VolumeInfo>& volumes,
                      std::chrono::duration<double> limit = std::chrono::hours(24));

// The history keeps what was found on connected drives.
QList<BackupCheck> atAndNote(const QList<CardRecord>& cards, const QList<VolumeInfo>& volumes,
                             History& history, std::chrono::duration<double> limit = std::chrono::hours(24));

// Whether a volume lies on the drive on which another one was. One that was never unplugged tells it by
// itself. Else the disk's table does, or its serial number and the drive's name together: in a dock, all else
// may be another drive.
bool isOnDriveOf(const VolumeInfo& volume, const QString& formerUUID, const QString& name,
                 const QString& physicalIdentity);

// Whether a volume may still be on the drive on which another one lies. Those that are not mounted count too;
// where one can't be read, such as a locked partition, it may be this one if so much fits there.
bool mayHold(const VolumeInfo& drive, const QString& volumeUUID, const QList<DiskInfo>& disks,
             quint64 bytes = 1'000'000'000);

}  // namespace BackupLook
