/*
 * Picks the volume with the longest mount path around the path: for /mnt/a/b, /mnt/a wins over /.
 */
#include "Volumes/VolumeHolding.h"

#include "Support/Paths.h"

std::optional<VolumeInfo> volumeHolding(const QString& path, const QList<VolumeInfo>& volumes) {
    std::optional<VolumeInfo> holder;
    for (const VolumeInfo& volume : volumes)
        if (Paths::liesIn(path, volume.mountPath) &&
            (!holder || volume.mountPath.size() > holder->mountPath.size()))
            holder = volume;
    return holder;
}
