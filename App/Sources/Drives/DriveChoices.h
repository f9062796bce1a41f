#pragma once

#include "Components/Picker.h"
#include "Model/DriveChecks.h"

// Which of the mounted volumes the drives page offers, by DriveChecks::idOf. `imagesAreDrives`: disk images
// count as drives.
namespace DriveChoices {

bool canBeChecked(const VolumeInfo& volume, bool imagesAreDrives);
bool canTakeCopies(const VolumeInfo& volume, bool imagesAreDrives);

QList<Picker::Choice> of(const QList<VolumeInfo>& volumes, bool marksNetwork);
std::optional<VolumeInfo> chosen(const QList<VolumeInfo>& volumes, const QString& id);

}  // namespace DriveChoices
