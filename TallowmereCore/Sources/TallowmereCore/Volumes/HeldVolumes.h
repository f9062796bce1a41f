#pragma once

#include "Volumes/VolumeInfo.h"

// Which disk each volume was on when it was last mounted, until the program ends. A disk that was never
// unplugged is the same disk, whatever its numbers say: so a volume that is no longer on it has gone.
namespace HeldVolumes {

// Volumes as they are mounted now, each under an id that is its own.
void note(const QList<VolumeInfo>& volumes);

// Whether this volume lies on the disk on which the other one was.
bool isOnDiskOf(const VolumeInfo& volume, const QString& formerUUID);

}  // namespace HeldVolumes
