/*
 * Keeps the one instance that the process shares, made when first asked for, and answers what can
 * be told from the list of disks and the mount table.
 */
#include "Platform/Disks.h"

#include <QDir>
#include <mutex>

#include "Platform/FailedMounts.h"
#include "Platform/LinuxDisks.h"
#include "Platform/Mounts.h"

namespace {

std::mutex lock;
std::shared_ptr<Disks> inUse;  // guarded by the lock

}  // namespace

std::shared_ptr<Disks> Disks::current() {
    const std::lock_guard guard(lock);
    if (!inUse) inUse = std::make_shared<LinuxDisks>();
    return inUse;
}

void Disks::use(std::shared_ptr<Disks> disks) {
    const std::lock_guard guard(lock);
    // Whoever got the former instance from current() keeps it alive and goes on using it.
    inUse = std::move(disks);
}

bool Disks::isMounted(const QString& mountPath, const std::optional<QString>& volumeUUID) {
    const QString path = QDir::cleanPath(mountPath);
    const auto holding = Mounts::holding(path);
    // Comes first, so that a mount with failed writes does not count even if the UUID would match.
    if (holding && FailedMounts::contains(*holding)) return false;
    QString device;
    for (const DiskInfo& disk : all())
        if (disk.mountPath == path) device = disk.name;
    if (device.isEmpty()) {  // a share, or a drive that is mounted at several places
        const auto mount = Mounts::holding(path);
        // The mount point must be the path itself: a mount at "/" does not make "/media/card" a
        // mounted volume.
        if (!mount || mount->mountPoint != path || !Mounts::isConnected(*mount)) return false;
        device = Mounts::device(*mount).value_or(QString());
    }
    if (!volumeUUID) return true;
    const auto disk = describe(device);
    return disk && disk->volumeUUID == volumeUUID;
}

Disks::Failure Disks::mountAnew(const QString& name, Limit limit) {
    // If unmounting fails, the volume is left as it is and mounting is not tried.
    if (const auto failure = unmount(name, limit)) return failure;
    (void)FailedMounts::all();  // which may have to see that it is away
    return mount(name, false, limit);
}

bool Disks::canMake(DriveFormat::FileSystem fileSystem) {
    return fileSystem == DriveFormat::FileSystem::exfat;
}

QList<DiskInfo> Disks::on(const QString& disk) {
    QList<DiskInfo> found = all();
    // A volume group on "sdb" and "sdc" is found for either, but "sdb" itself is left out.
    found.removeIf(
        [&](const DiskInfo& info) { return info.name == disk || !info.physicalDisks.contains(disk); });
    return found;
}
