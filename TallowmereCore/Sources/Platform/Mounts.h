#pragma once

#include <QList>
#include <QString>
#include <optional>

// One entry of the system's mount table.
struct Mount {
    QString mountPoint;
    QString fileSystem;  // "exfat", "msdos", "hfs", "smbfs", "ext4" …: our own names, whatever the kernel says
    QString source;      // "/dev/sdb1", "//server/share"
    quint32 major = 0;   // of the device, as stat() tells it for files on this mount
    quint32 minor = 0;
    bool readOnly = false;

    bool operator==(const Mount&) const = default;
};

// What is mounted where. Only the kernel's table is read, never the mounted file systems, so that nothing here
// can hang in a dead drive. Paths are absolute and clean.
namespace Mounts {

QList<Mount> all();
QList<Mount> parse(const QByteArray& mountinfo);

// The mount that holds a path, whether or not the path exists.
std::optional<Mount> holding(const QString& path);

// Whether a mount point is one for people's drives and cards: below /media, /run/media, /mnt or /Volumes.
bool isExternal(const QString& mountPoint);

// The mount point of the external drive that holds a path; none when the path lies on the system's own disks,
// as it does when the drive is not mounted and only its folder is there.
std::optional<QString> driveRoot(const QString& path);

}  // namespace Mounts
