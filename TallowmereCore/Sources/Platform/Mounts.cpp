/*
 * Turns the kernel's mount table into Mount entries and answers questions about them. Each query
 * reads the table anew through table() and keeps nothing, so a Mount is a snapshot that
 * isConnected() can later compare with the present. parse() gets the text and the kernel's zone as
 * arguments and touches no system file itself. all() and holding() then ask udev what lies behind
 * "fuseblk"; the other queries build on these entries.
 */
#include "Platform/Mounts.h"

#include <sys/syscall.h>
#include <sys/time.h>
#include <unistd.h>

#include <QDir>
#include <QFile>

#include "Platform/DeviceTree.h"

namespace {

// The kernel writes blanks, tabs, line feeds and backslashes in names as three octal digits.
QString unescaped(const QByteArray& field) {
    QByteArray plain;
    for (qsizetype i = 0; i < field.size(); ++i) {
        // "\040" becomes octal 40, which is 32, a blank; the loop's own step then passes the last
        // digit. A backslash with fewer than three characters after it stays as it is.
        if (field[i] == '\\' && i + 3 < field.size()) {
            plain.append(char(field.mid(i + 1, 3).toInt(nullptr, 8)));
            i += 3;
        } else {
            plain.append(field[i]);
        }
    }
    // Decoded only once all bytes are together, since one UTF-8 character may span several of
    // them.
    return QString::fromUtf8(plain);
}

QString deviceNumber(const Mount& mount) {
    return u"%1:%2"_s.arg(mount.major).arg(mount.minor);
}

// A mount that a program serves only says "fuseblk": udev knows what lies on the device.
Mount withRealFileSystem(Mount mount) {
    if (mount.fileSystem != QLatin1String("fuseblk")) return mount;
    const auto content = DeviceContent::fromUdev(deviceNumber(mount));
    // When udev doesn't know the content, the name stays "fuseblk".
    if (content && content->fileSystem) mount.fileSystem = *content->fileSystem;
    return mount;
}

// In minutes. Not UTC where the computer's own clock runs in local time, for the sake of another system. The
// C library no longer tells it.
int kernelAheadOfUTC() {
    // The kernel counts minutes west of UTC, hence the minus sign below: -120 becomes 120, two
    // hours ahead. If the call fails, the zeroed structure gives UTC.
    struct timezone zone {};
    syscall(SYS_gettimeofday, nullptr, &zone);
    return -zone.tz_minuteswest;
}

// Expects the kernel's own type name, not the renamed one in Mount. A mount option wins over the
// default: "time_offset=120" gives 120. Without one, FAT follows the kernel's zone and exFAT
// counts as UTC. With "fuseblk" there is no answer, because the kernel doesn't read those dates
// itself.
std::optional<int> fileDatesAhead(const QByteArray& kernelsType, const QList<QByteArray>& options,
                                  int kernelAhead) {
    const bool isFAT = kernelsType == "vfat" || kernelsType == "msdos";
    if (!isFAT && kernelsType != "exfat") return std::nullopt;
    for (const QByteArray& option : options) {
        if (option.startsWith("time_offset=")) return option.mid(qsizetype(strlen("time_offset="))).toInt();
        if (option == "tz=UTC") return 0;
        if (option == "sys_tz") return kernelAhead;
    }
    return isFAT ? kernelAhead : 0;
}

QList<Mount> table() {
    QFile table(u"/proc/self/mountinfo"_s);
    // An unreadable table looks like one with no mounts, so holding() finds nothing and
    // isConnected() says no.
    return table.open(QIODevice::ReadOnly) ? Mounts::parse(table.readAll(), kernelAheadOfUTC())
                                           : QList<Mount>();
}

}  // namespace

QList<Mount> Mounts::parse(const QByteArray& mountinfo, int kernelAheadOfUTC) {
    QList<Mount> mounts;
    for (const QByteArray& line : mountinfo.split('\n')) {
        // 36 35 98:0 /root /mount/point rw,noatime master:1 - ext3 /dev/root rw,errors=continue
        const qsizetype separator = line.indexOf(" - ");
        // The number of optional fields before the separator varies, so the back part is found by
        // the separator and not by counting. In the example, front[2] is "98:0", front[4] the
        // mount point, back[0] "ext3" and back[1] "/dev/root".
        if (separator < 0) continue;
        const QList<QByteArray> front = line.left(separator).split(' ');
        const QList<QByteArray> back = line.mid(separator + 3).split(' ');
        if (front.size() < 6 || back.size() < 3) continue;
        const QList<QByteArray> device = front[2].split(':');
        Mount mount;
        mount.mountPoint = unescaped(front[4]);
        mount.fileSystem = ourFileSystemName(QString::fromUtf8(back[0]));
        mount.source = unescaped(back[1]);
        mount.major = device.value(0).toUInt();
        mount.minor = device.value(1).toUInt();
        const QList<QByteArray> options = back[2].split(',');
        mount.isMeantReadOnly = front[5].split(',').contains("ro");
        // The front options belong to this mount, the back ones to the file system. "rw" in front
        // and "ro" behind gives readOnly without isMeantReadOnly.
        mount.readOnly = mount.isMeantReadOnly || options.contains("ro");
        mount.isProgram = back[0].startsWith("fuse");
        mount.fileDatesAhead = fileDatesAhead(back[0], options, kernelAheadOfUTC);
        // A later mount on the same point hides the earlier one.
        mounts.removeIf([&](const Mount& earlier) { return earlier.mountPoint == mount.mountPoint; });
        // Appended only after the removal, which would otherwise take out the new entry too. Mount
        // points are therefore unique in the result.
        mounts.append(mount);
    }
    return mounts;
}

QList<Mount> Mounts::all() {
    QList<Mount> mounts = table();
    for (Mount& mount : mounts) mount = withRealFileSystem(mount);
    return mounts;
}

QTimeZone Mounts::fileDateZone(const Mount& mount) {
    // The zone wants seconds: 120 minutes become 7200. Without a known offset, the dates count as
    // the computer's local time.
    return mount.fileDatesAhead ? QTimeZone(*mount.fileDatesAhead * 60) : QTimeZone::systemTimeZone();
}

std::optional<QString> Mounts::device(const Mount& mount) {
    if (!mount.source.startsWith(QLatin1String("/dev/"))) return std::nullopt;
    if (const QString name = DeviceTree().nameOf(deviceNumber(mount)); !name.isEmpty()) return name;
    // btrfs has a number of its own; its source names the device, maybe by a link.
    const QString name = QFileInfo(QFileInfo(mount.source).canonicalFilePath()).fileName();
    // The empty name has to be ruled out first: with it, the path would be that of the folder
    // itself, which exists. It is empty when the source leads nowhere.
    const bool isDisk = !name.isEmpty() && QFile::exists(u"/sys/class/block/"_s + name);
    return isDisk ? std::optional(name) : std::nullopt;
}

std::optional<Mount> Mounts::holding(const QString& path) {
    const QString clean = QDir::cleanPath(path);
    std::optional<Mount> best;
    for (const Mount& mount : table()) {
        const QString& point = mount.mountPoint;
        // The added slash keeps "/media/card" from holding "/media/card2/a". The root needs a case
        // of its own, since "//" starts no clean path.
        const bool holds = point == QLatin1String("/") || clean == point || clean.startsWith(point + u'/');
        // The longest mount point wins: for "/media/a/b/c", "/media/a" beats "/". Udev is asked
        // about the winner only, after the loop.
        if (holds && (!best || point.size() > best->mountPoint.size())) best = mount;
    }
    return best ? std::optional(withRealFileSystem(*best)) : std::nullopt;
}

bool Mounts::isExternal(const QString& mountPoint) {
    // The slashes at the end matter: "/mnt" itself is not external, "/mnt/card" is.
    for (const char* folder : {"/media/", "/run/media/", "/mnt/", "/Volumes/"})
        if (mountPoint.startsWith(QLatin1String(folder))) return true;
    return false;
}

std::optional<QString> Mounts::driveRoot(const QString& path) {
    const auto mount = holding(path);
    if (!mount || !isExternal(mount->mountPoint)) return std::nullopt;
    return mount->mountPoint;
}

bool Mounts::hidesReadErrors(const Mount& mount) {
    // Needs a mount from all() or holding(). Straight from parse(), the file system would still be
    // "fuseblk" and the answer no.
    return mount.isProgram && mount.fileSystem == QLatin1String("exfat") &&
           !mount.source.startsWith(QLatin1String("/dev/loop"));
}

bool Mounts::isConnected(const Mount& mount) {
    const QList<Mount> mounts = table();  // asks no other drive
    const auto isSame = [&](const Mount& other) {
        // The file system is left out of the comparison on purpose: table() may say "fuseblk"
        // where the given mount already has the name from udev.
        return other.mountPoint == mount.mountPoint && other.source == mount.source &&
               other.major == mount.major && other.minor == mount.minor;
    };
    if (std::none_of(mounts.begin(), mounts.end(), isSame)) return false;
    // Major number 0 means that the mount has no block device number of its own, as with btrfs and
    // shares. Then the source decides if it is a path in /dev; for other sources, being in the
    // table is enough.
    if (mount.major != 0) return QFile::exists(u"/sys/dev/block/%1:%2"_s.arg(mount.major).arg(mount.minor));
    return !mount.source.startsWith(QLatin1String("/dev/")) || QFile::exists(mount.source);
}
