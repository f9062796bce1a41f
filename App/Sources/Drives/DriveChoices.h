#pragma once

#include "Components/Picker.h"
#include "Volumes/VolumeInfo.h"

// Which of the mounted volumes the drives page offers. `imagesAreDrives`: disk images count as drives.
namespace DriveChoices {

bool canBeChecked(const VolumeInfo& volume, bool imagesAreDrives);
bool canTakeCopies(const VolumeInfo& volume, bool imagesAreDrives);

// By mount path.
QList<Picker::Choice> of(const QList<VolumeInfo>& volumes, bool marksNetwork);

}  // namespace DriveChoices
