#pragma once

#include "Platform/Mounts.h"

// Drives that could not write something. The system tells it once, and goes on reading from memory what never
// reached the drive; so does the program behind a file system. Until such a drive is mounted anew, nothing
// there can be proved, and it counts as not connected: Disks::isMounted, VolumeFolder and
// SystemVolumeProvider ask here.
//
// It is remembered when the program ends. Any thread may ask but the main thread, since a drive may hang.
namespace FailedMounts {

// Told for each write or flush that fails, with an open file or folder of the drive. Only what the drive
// itself could not do counts: one that is full has lost nothing.
void note(int fd, int error);

// A copy begins on this drive, which can be written to. If it can only be read later on, it has failed, too:
// the system no longer trusts its file system.
void noteWritable(const Mount& mount);

bool contains(const Mount& mount);
QList<Mount> all();

}  // namespace FailedMounts
