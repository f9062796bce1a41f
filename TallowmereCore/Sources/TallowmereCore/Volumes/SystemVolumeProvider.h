#pragma once

#include <chrono>

#include "Volumes/VolumeProvider.h"

// The volumes that the system has mounted.
class SystemVolumeProvider final : public VolumeProvider {
public:
    // "/" and the external drives, cards and shares. One that does not answer for 5 s is left out, and not
    // asked again for 300 s or until its late answer comes.
    QList<VolumeInfo> mountedVolumes() override;

    std::optional<VolumeInfo> volumeFor(const QString& path) override;

    // None when nothing is mounted there. Has no time limit of its own.
    std::optional<VolumeInfo> info(const QString& mountPath) override;

    std::optional<VolumeInfo> infoWithTimeout(const QString& mountPath, std::chrono::duration<double> limit);
};
