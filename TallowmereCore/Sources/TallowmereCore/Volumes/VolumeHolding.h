#pragma once

#include "Volumes/VolumeInfo.h"

// Of a list of mounted volumes, the one that a path belongs to.
std::optional<VolumeInfo> volumeHolding(const QString& path, const QList<VolumeInfo>& volumes);
