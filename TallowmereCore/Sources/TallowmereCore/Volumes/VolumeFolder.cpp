/*
 * Checks that the remembered volume is mounted where it should be before a folder on it is opened
 * or made. Both public functions go through isThere, which compares mount points first and then
 * asks Disks about the id.
 */
#include "Volumes/VolumeFolder.h"

#include <errno.h>

#include <QDir>
#include <filesystem>

#include "Platform/Disks.h"
#include "Platform/Mounts.h"
#include "Support/Paths.h"
#include "Support/TMError.h"

namespace {

bool isThere(const QString& path, const VolumeFolder::Volume& volume) {
    const auto mount = Mounts::holding(path);
    // The path may also lead to the drive by a link: then only the drive itself is looked at.
    const QString place = volume.mountPath ? QDir::cleanPath(*volume.mountPath)
                          : mount          ? mount->mountPoint
                                           : QString();
    if (Mounts::isExternal(path) && (!mount || !Mounts::isExternal(place) || place != mount->mountPoint))
        return false;
    // With nothing mounted at /mnt/a, the holder of that path is a mount further up, such as /,
    // and the comparison fails.
    const auto found = Mounts::holding(place);
    if (!found || found->mountPoint != place) return false;
    return Disks::current()->isMounted(place, volume.uuid);
}

}  // namespace

void VolumeFolder::require(const QString& folder, const Volume& volume) {
    if (!isThere(QDir::cleanPath(folder), volume)) throw TMError::io(u"open "_s + folder, ENODEV);
}

HeldFolder VolumeFolder::make(const QString& folder, const Volume& volume) {
    const QString path = QDir::cleanPath(folder);
    // Comes before anything is created, or a missing drive would leave a new folder on the disk
    // beneath its mount point.
    require(path, volume);
    if (const auto drive = Mounts::driveRoot(path)) return HeldFolder::makeOn(*drive, path);
    if (volume.mountPath && Paths::liesIn(path, QDir::cleanPath(*volume.mountPath)))
        return HeldFolder::makeOn(QDir::cleanPath(*volume.mountPath), path);
    std::error_code error;
    std::filesystem::create_directories(QFile::encodeName(path).toStdString(), error);
    if (error) throw TMError::io(u"create "_s + path, error.value());
    return HeldFolder(path);
}
