#include "Platform/LinuxDisks.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <QDir>
#include <cerrno>
#include <cstring>
#include <filesystem>

#include "Platform/DiskWatch.h"
#include "Platform/Mounts.h"
#include "Platform/UDisks.h"
#include "Support/TMError.h"

using namespace std::chrono_literals;

namespace {

using MountPaths = QHash<QString, QStringList>;

// Where each device is mounted.
MountPaths mountPaths() {
    MountPaths paths;
    for (const Mount& mount : Mounts::all())
        if (const auto device = Mounts::device(mount)) paths[*device] << mount.mountPoint;
    return paths;
}

std::optional<DiskInfo> withMount(std::optional<DiskInfo> info, const MountPaths& mounts) {
    if (!info || !mounts.contains(info->name)) return info;
    // Of several places, the one that people use.
    const QStringList paths = mounts[info->name];
    const auto best = std::find_if(paths.begin(), paths.end(), Mounts::isExternal);
    info->mountPath = best != paths.end() ? *best : paths.first();
    return info;
}

// The programs that have something open below a mount point, as far as we may see them. Links are only read,
// not followed, so that a dead drive does not matter.
QStringList usersOf(const QString& mountPoint) {
    namespace fs = std::filesystem;
    const std::string folder = QFile::encodeName(mountPoint + u'/').toStdString();
    const auto isBelow = [&](const fs::path& link) {
        std::error_code ignored;
        return (fs::read_symlink(link, ignored).string() + '/').starts_with(folder);
    };
    QStringList users;
    for (const QString& process : QDir(u"/proc"_s).entryList({u"[0-9]*"_s}, QDir::Dirs)) {
        const fs::path path("/proc/" + process.toStdString());
        bool uses = isBelow(path / "cwd") || isBelow(path / "exe");
        std::error_code error;
        for (fs::directory_iterator file(path / "fd", error), end; !error && file != end;
             file.increment(error))
            uses |= isBelow(file->path());
        QFile name(QString::fromStdString(path / "comm"));
        if (uses && name.open(QIODevice::ReadOnly)) users << QString::fromUtf8(name.readAll().trimmed());
    }
    users.removeDuplicates();
    return users;
}

}  // namespace

LinuxDisks::~LinuxDisks() {
    holdCards(false);
}

QList<DiskInfo> LinuxDisks::all() {
    const auto paths = mountPaths();
    QList<DiskInfo> disks;
    for (const QString& name : overview.names())
        if (const auto info = withMount(overview.describe(name), paths)) disks << *info;
    return disks;
}

std::optional<DiskInfo> LinuxDisks::describe(const QString& name) {
    return withMount(tree.describe(name), mountPaths());
}

quint64 LinuxDisks::medium(const QString& name) {
    return tree.medium(name);
}

QList<QVariantMap> LinuxDisks::properties(const QString& name) {
    return tree.properties(name);
}

std::shared_ptr<void> LinuxDisks::watch(DiskEvents events) {
    return std::make_shared<DiskWatch>(std::make_shared<LinuxDisks>(), std::move(events));
}

// Our udev rule looks for this name among the system's sockets. It vanishes when the process ends, however.
void LinuxDisks::holdCards(bool on) {
    const std::lock_guard guard(lock);
    if (cardSign >= 0) close(cardSign);
    cardSign = on ? socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0) : -1;
    if (cardSign < 0) return;
    constexpr char name[] = "\0vasterline-holds-cards";  // begins with a zero: a name that no file has
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    memcpy(address.sun_path, name, sizeof name - 1);
    bind(cardSign, reinterpret_cast<const sockaddr*>(&address),
         offsetof(sockaddr_un, sun_path) + sizeof name - 1);
}

// A volume itself, or all volumes of a whole disk.
QList<DiskInfo> LinuxDisks::volumes(const QString& name) {
    QList<DiskInfo> volumes = on(name);
    if (const auto info = describe(name)) volumes << *info;
    volumes.removeIf([](const DiskInfo& volume) { return !volume.fileSystem && !volume.mountPath; });
    return volumes;
}

Disks::Failure LinuxDisks::mount(const QString& name, bool readOnly, Limit limit) {
    UDisks udisks(limit);
    const auto found = volumes(name);
    if (found.isEmpty()) return u"%1 has no volume that can be mounted"_s.arg(name);
    for (const DiskInfo& volume : found) {
        if (volume.mountPath && volume.name != name) continue;
        if (const auto failure = udisks.mount(volume.name, readOnly)) return failure;
    }
    return std::nullopt;
}

Disks::Failure LinuxDisks::unmount(const QString& name, Limit limit) {
    UDisks udisks(limit);
    return unmount(name, udisks);
}

Disks::Failure LinuxDisks::unmount(const QString& name, UDisks& udisks) {
    const auto paths = mountPaths();
    for (const DiskInfo& volume : volumes(name)) {
        for (const QString& path : paths.value(volume.name)) {
            const auto failure = udisks.unmount(volume.name);
            if (!failure) continue;
            const QString users = usersOf(path).join(u", "_s);
            return users.isEmpty() ? *failure : u"%1 (%2)"_s.arg(*failure, users);
        }
    }
    return std::nullopt;
}

Disks::Failure LinuxDisks::eject(const QString& mountPath, Limit limit) {
    const auto paths = mountPaths();
    const auto mounted = std::find_if(paths.begin(), paths.end(),
                                      [&](const QStringList& places) { return places.contains(mountPath); });
    const auto info = mounted != paths.end() ? describe(mounted.key()) : std::nullopt;
    if (!info) return u"No drive is mounted at %1"_s.arg(mountPath);
    for (const QString& disk : info->physicalDisks)
        for (const DiskInfo& volume : volumes(disk))
            for (const QString& path : paths.value(volume.name))
                if (!Mounts::isExternal(path)) return u"The drive also holds %1"_s.arg(path);

    UDisks udisks(limit);
    for (const QString& disk : info->physicalDisks) {
        if (const auto failure = unmount(disk, udisks)) return failure;
        for (const DiskInfo& part : on(disk))
            if (!part.fileSystem) udisks.lock(part.name);
        // From here on the drive may be unplugged. That it cannot be switched off as well is no failure.
        udisks.switchOff(disk);
    }
    return std::nullopt;
}

Disks::Failure LinuxDisks::format(const QString& disk, DriveFormat::FileSystem fileSystem,
                                  const QString& volumeName, Limit limit) {
    if (fileSystem != DriveFormat::FileSystem::exfat)
        return u"This system cannot make %1 volumes"_s.arg(rawValue(fileSystem).toUpper());
    UDisks udisks(limit);
    if (const auto failure = unmount(disk, udisks)) return failure;
    return udisks.formatExFAT(disk, volumeName);
}

SMARTStatus LinuxDisks::health(const QString& disk, Limit limit) {
    return UDisks(limit).health(disk);
}

int LinuxDisks::open(const QString& disk, bool write) {
    const QString path = u"/dev/"_s + disk;
    int device =
        ::open(QFile::encodeName(path).constData(), (write ? O_RDWR | O_EXCL : O_RDONLY) | O_CLOEXEC);
    int reason = errno;
    if (device < 0 && (reason == EACCES || reason == EPERM)) device = UDisks(600s).open(disk, write);
    if (device < 0) throw TMError::io(u"open "_s + path, reason);
    return device;
}
