#pragma once

#include <QList>
#include <QString>
#include <QTimeZone>
#include <optional>

// One entry of the system's mount table.
struct Mount {
    QString mountPoint;
    QString fileSystem;  // "exfat", "msdos", "hfs", "smbfs", "ext4" …: also behind FUSE, if udev knows it
    QString source;      // "/dev/sdb1", "//server/share"
    quint32 major = 0;   // of the device, as stat() tells it for files on this mount
    quint32 minor = 0;
    bool readOnly = false;
    bool isProgram = false;  // FUSE: a program serves it, and not the kernel

    // Cameras write the dates of their files in local time, and FAT and exFAT don't note the zone. Where the
    // kernel itself reads them, it takes them for times of one zone: this many minutes ahead of UTC.
    std::optional<int> fileDatesAhead;

    // Whoever mounted it wants it so. After an error, the system makes only the file system read-only.
    bool isMeantReadOnly = false;

    bool operator==(const Mount&) const = default;
};

// What is mounted where. Only tables are read, never the mounted file systems, so that nothing here can hang
// in a dead drive. Paths are absolute and clean.
namespace Mounts {

QList<Mount> all();
// The fileSystem is still "fuseblk" for what a program serves. The kernel has a time zone of its own.
QList<Mount> parse(const QByteArray& mountinfo, int kernelAheadOfUTC = 0);

// In this zone, the dates of a mount's files read as the camera wrote them.
QTimeZone fileDateZone(const Mount& mount);

// The device that a mount comes from, such as "sdb1"; none for shares and everything else without a device.
std::optional<QString> device(const Mount& mount);

// The mount that holds a path, whether or not the path exists.
std::optional<Mount> holding(const QString& path);

// Whether a mount point is one for people's drives and cards: below /media, /run/media, /mnt or /Volumes.
bool isExternal(const QString& mountPoint);

// The mount point of the external drive that holds a path; none when the path lies on the system's own disks,
// as it does when the drive is not mounted and only its folder is there.
std::optional<QString> driveRoot(const QString& path);

// Whether bytes that could not be read may pass for those of a file, each time the same: the program that
// serves exFAT where the kernel can't does that. Images don't count, since no medium of theirs can fail by
// itself.
bool hidesReadErrors(const Mount& mount);

// Whether it is still mounted where it was, and its device still connected: a drive that was pulled out stays
// in the table.
bool isConnected(const Mount& mount);

}  // namespace Mounts
