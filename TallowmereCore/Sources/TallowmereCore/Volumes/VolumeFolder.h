#pragma once

#include "Files/HeldFolder.h"

// A folder on the very drive that a job or a record remembers. Without that drive, its path is a folder on
// the system's disk, or on another drive that took the name. Everybody who writes to a drive asks here first.
//
// Waits for the drive, so never on the main thread. Throws TMError::io, with ENODEV when the drive is not
// there.
namespace VolumeFolder {

// What is known of the volume: where it was mounted, and its id.
struct Volume {
    std::optional<QString> mountPath;
    std::optional<QString> uuid;
};

void require(const QString& folder, const Volume& volume);

// Opens the folder. It is made when it is missing, but never outside the drive.
HeldFolder make(const QString& folder, const Volume& volume);

}  // namespace VolumeFolder
