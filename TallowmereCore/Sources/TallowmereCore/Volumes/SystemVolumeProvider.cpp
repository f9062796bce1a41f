#include "Volumes/SystemVolumeProvider.h"

#include <sys/statvfs.h>

#include <QDir>

#include "Platform/Disks.h"
#include "Platform/FailedMounts.h"
#include "Platform/Mounts.h"
#include "Support/TimedProbe.h"
#include "Volumes/DiskUtil.h"
#include "Volumes/IOKitDevice.h"
#include "Volumes/PhysicalIdentity.h"

using namespace std::chrono_literals;

namespace {

constexpr auto answerLimit = 5s;

std::optional<Mount> mountedAt(const QString& mountPath) {
    for (const Mount& mount : Mounts::all())
        if (mount.mountPoint == mountPath) return mount;
    return std::nullopt;
}

// The next drive may be mounted at the same path while this one still hangs.
QString nameOf(const Mount& mount) {
    return u"%1 %2:%3"_s.arg(mount.mountPoint).arg(mount.major).arg(mount.minor);
}

// False when a drive does not answer now. Listed without its identity, it would count as another drive beside
// its own earlier copies, and a card could look safe that is not.
bool describePhysicalDisks(VolumeInfo& volume) {
    QStringList identities;
    for (const QString& disk : std::as_const(volume.physicalDisks)) {
        const auto info = DiskUtil::info(disk);
        if (!info) return false;
        if (!volume.busProtocol) volume.busProtocol = info->busProtocol;
        if (disk == volume.physicalDisks.first()) volume.mediaName = info->mediaName;
        if (const auto& image = info->imagePath) {
            volume.isDiskImage = true;
            volume.diskImagePath = image;
            identities << u"image:"_s + *image;
        } else {
            // Drives without any id cannot be told apart, so they count as one and the same.
            identities << PhysicalIdentity::ofDisk(info->diskID.value_or(QString()), info->serial);
        }
    }
    // Not in the order of the disks' names, which change when drives are plugged in again.
    identities.removeDuplicates();
    identities.sort();
    volume.physicalIdentity = identities.join(u'+');
    if (volume.busProtocol == QLatin1String("Disk Image")) volume.isDiskImage = true;
    if (const auto device = IOKitDevice::usbDescription(volume.physicalDisks.value(0))) {
        volume.deviceVendor = device->vendor;
        volume.deviceSerial = device->serial;
    }
    return true;
}

std::optional<VolumeInfo> describe(const QString& mountPath) {
    const auto mount = mountedAt(mountPath);
    struct statvfs space;
    if (!mount || statvfs(QFile::encodeName(mount->mountPoint).constData(), &space) != 0) return std::nullopt;

    VolumeInfo volume;
    volume.mountPath = mount->mountPoint;
    volume.isReadOnly = mount->readOnly;
    volume.isRootFileSystem = mount->mountPoint == QLatin1String("/");
    volume.capacity = quint64(space.f_blocks) * space.f_frsize;
    volume.available = quint64(space.f_bavail) * space.f_frsize;
    volume.blockSize = qint64(space.f_frsize);

    volume.fileSystem = mount->fileSystem;
    volume.bsdName = Mounts::device(*mount);
    // A pulled drive keeps its mount for a while. Without its identity it would look like a share.
    const bool isPulled = !volume.bsdName && mount->source.startsWith(QLatin1String("/dev/"));
    if (isPulled && !volume.isRootFileSystem) return std::nullopt;

    const auto disk = volume.bsdName ? DiskUtil::info(*volume.bsdName) : DiskInfo();
    if (!disk) return std::nullopt;  // gone, or it does not answer
    if (volume.bsdName) {
        if (disk->fileSystem) volume.fileSystem = *disk->fileSystem;
        volume.uuid = disk->volumeUUID;
        volume.physicalDisks = disk->physicalDisks;
        if (volume.physicalDisks.isEmpty()) volume.physicalDisks << DiskUtil::wholeDisk(*volume.bsdName);
        volume.busProtocol = disk->busProtocol;
        volume.isRemovable = disk->isRemovable;
        volume.isEjectable = disk->isEjectable;
    }
    if (!describePhysicalDisks(volume)) return std::nullopt;
    volume.isInternal = disk->isInternal && !volume.isDiskImage;

    const QString folder = QFileInfo(volume.mountPath).fileName();
    volume.name = disk->volumeName ? *disk->volumeName : folder.isEmpty() ? volume.mountPath : folder;
    for (const char* mark : {"/Backups.backupdb", "/.timemachine"})
        volume.isTimeMachine |= QFile::exists(volume.mountPath + QLatin1String(mark));
    return volume;
}

}  // namespace

QList<VolumeInfo> SystemVolumeProvider::mountedVolumes() {
    QList<VolumeInfo> volumes;
    for (const Mount& mount : Mounts::all()) {
        const QString& path = mount.mountPoint;
        if (path != QLatin1String("/") && !Mounts::isExternal(path)) continue;
        if (const auto volume = info(path)) volumes << *volume;
    }
    return volumes;
}

std::optional<VolumeInfo> SystemVolumeProvider::volumeFor(const QString& path) {
    const auto holding = Mounts::holding(path);
    if (!holding) return std::nullopt;
    // Links may lead to another volume. Following them may hang.
    static TimedProbe<QString> links(300s);
    const auto real = links.ask(nameOf(*holding), answerLimit,
                                [path] { return std::make_optional(QFileInfo(path).canonicalFilePath()); });
    const auto mount = real && !real->isEmpty() ? Mounts::holding(*real) : std::nullopt;
    return mount ? info(mount->mountPoint) : std::nullopt;
}

std::optional<VolumeInfo> SystemVolumeProvider::info(const QString& mountPath) {
    return infoWithTimeout(mountPath, answerLimit);
}

std::optional<VolumeInfo> SystemVolumeProvider::infoWithTimeout(const QString& mountPath,
                                                                std::chrono::duration<double> limit) {
    const auto mount = mountedAt(QDir::cleanPath(mountPath));
    if (!mount || FailedMounts::contains(*mount)) return std::nullopt;
    static TimedProbe<VolumeInfo> volumes(300s);
    return volumes.ask(
        nameOf(*mount), limit, [path = mount->mountPoint] { return describe(path); },
        [&] { qWarning("Vasterline: volume %s does not answer, skipped", qUtf8Printable(mountPath)); });
}
