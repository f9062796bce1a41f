#pragma once

#include "Volumes/VolumeInfo.h"

// Where volumes come from. SystemVolumeProvider asks the system; tests bring their own. Any thread may ask.
class VolumeProvider {
public:
    virtual ~VolumeProvider() = default;

    virtual QList<VolumeInfo> mountedVolumes() = 0;
    // The volume that holds a file or folder.
    virtual std::optional<VolumeInfo> volumeFor(const QString& path) = 0;
    virtual std::optional<VolumeInfo> info(const QString& mountPath) = 0;
};
