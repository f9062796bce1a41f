#include "Volumes/HeldVolumes.h"

#include <mutex>

#include "Platform/Disks.h"

namespace {

using Media = QList<quint64>;  // several for a RAID

std::mutex mediaLock;
QHash<QString, Media> lastMedia;  // by volume; guarded by the lock

// Empty when the system does not tell them.
Media mediaOf(const VolumeInfo& volume) {
    Media media;
    for (const QString& disk : volume.physicalDisks) media << Disks::current()->medium(disk);
    return media.contains(0) ? Media() : media;
}

}  // namespace

void HeldVolumes::note(const QList<VolumeInfo>& volumes) {
    for (const VolumeInfo& volume : volumes) {
        if (!volume.uuid) continue;
        const Media media = mediaOf(volume);
        const std::lock_guard guard(mediaLock);
        lastMedia[*volume.uuid] = media;
    }
}

bool HeldVolumes::isOnDiskOf(const VolumeInfo& volume, const QString& formerUUID) {
    const Media media = mediaOf(volume);
    const std::lock_guard guard(mediaLock);
    return !media.isEmpty() && lastMedia.value(formerUUID) == media;
}
