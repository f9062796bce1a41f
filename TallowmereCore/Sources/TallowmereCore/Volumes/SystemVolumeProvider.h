#pragma once

#include <chrono>

#include "Volumes/VolumeProvider.h"

// The volumes that the system has mounted. One that does not answer for 5 s counts as absent, and is not
// asked again for 300 s or until its late answer comes.
class SystemVolumeProvider final : public VolumeProvider {
public:
    QList<VolumeInfo> mountedVolumes() override;  // "/" and the external drives, cards and shares
    std::optional<VolumeInfo> volumeFor(const QString& path) override;
    std::optional<VolumeInfo> info(const QString& mountPath) override;  // none when nothing is mounted there

    std::optional<VolumeInfo> infoWithTimeout(const QString& mountPath, std::chrono::duration<double> limit);
};
