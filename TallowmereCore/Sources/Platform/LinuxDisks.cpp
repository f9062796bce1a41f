#include "Platform/LinuxDisks.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <QDir>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <thread>

#include "Platform/DiskWatch.h"
#include "Platform/DriveReader.h"
#include "Platform/FailedMounts.h"
#include "Platform/Mounts.h"
#include "Support/Paths.h"
#include "Support/TMError.h"

using namespace std::chrono_literals;

namespace {

using MountsOf = QHash<QString, QList<Mount>>;

// Where each device is mounted.
MountsOf mountsByDevice() {
    MountsOf mounts;
    for (const Mount& mount : Mounts::all())
        if (const auto device = Mounts::device(mount)) mounts[*device] << mount;
    return mounts;
}

std::optional<DiskInfo> withMount(std::optional<DiskInfo> info, const MountsOf& mounts) {
    if (!info || !mounts.contains(info->name)) return info;
    // Of several places, the one that people use.
    const QList<Mount> places = mounts[info->name];
    const auto best = std::find_if(places.begin(), places.end(),
                                   [](const Mount& mount) { return Mounts::isExternal(mount.mountPoint); });
    const Mount& mount = best != places.end() ? *best : places.first();
    info->mountPath = mount.mountPoint;
    info->isMountedReadOnly = mount.readOnly;
    return info;
}

// Whole disks that are being erased by this process. What appears on them is nobody else's.
std::mutex formattingLock;
QSet<QString> formatting;  // guarded by the lock

class FormattingMark {
public:
    explicit FormattingMark(const QString& disk) : disk(disk) {
        const std::lock_guard guard(formattingLock);
        formatting << disk;
    }
    ~FormattingMark() {
        const std::lock_guard guard(formattingLock);
        formatting.remove(disk);
    }

private:
    const QString disk;
};

// The programs that have a device open, or something below a mount point, as far as we may see them. Links
// are only read, not followed, so that a dead drive does not matter.
QStringList programsUsing(const QString& path) {
    namespace fs = std::filesystem;
    const std::string folder = QFile::encodeName(path + u'/').toStdString();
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

Disks::Failure say(const LText& text) {
    return text.current();
}

QString withUsers(const QString& reason, const QStringList& users) {
    return users.isEmpty() ? reason : u"%1 (%2)"_s.arg(reason, users.join(u", "_s));
}

}  // namespace

LinuxDisks::~LinuxDisks() {
    holdCards(false);
}

QList<DiskInfo> LinuxDisks::all() {
    QSet<QString> ours;
    {
        const std::lock_guard guard(formattingLock);
        ours = formatting;
    }
    const auto mounts = mountsByDevice();
    QList<DiskInfo> disks;
    for (const QString& name : overview.names()) {
        auto info = withMount(overview.describe(name), mounts);
        if (!info) continue;
        if (ours.contains(info->wholeDisk)) info->leftToUs = false;
        disks << *info;
    }
    return disks;
}

std::optional<DiskInfo> LinuxDisks::describe(const QString& name) {
    return withMount(tree.describe(name), mountsByDevice());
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
    // Begins with a zero: a name that no file has. Each process has its own.
    const QByteArray name = '\0' + QByteArray("vasterline-holds-cards-") + QByteArray::number(getpid());
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    memcpy(address.sun_path, name.constData(), size_t(name.size()));
    bind(cardSign, reinterpret_cast<const sockaddr*>(&address),
         socklen_t(offsetof(sockaddr_un, sun_path) + size_t(name.size())));
}

// A volume itself, or all volumes of a whole disk.
QList<DiskInfo> LinuxDisks::volumes(const QString& name) {
    QList<DiskInfo> volumes = on(name);
    if (const auto info = describe(name)) volumes << *info;
    volumes.removeIf([](const DiskInfo& volume) { return !volume.fileSystem && !volume.mountPath; });
    return volumes;
}

// Where the system itself uses something that lies on these disks. Such a disk is neither ejected nor erased.
std::optional<QString> LinuxDisks::systemPath(const QStringList& disks) {
    const auto mounts = mountsByDevice();
    for (const QString& disk : disks)
        for (const DiskInfo& volume : volumes(disk))
            for (const Mount& mount : mounts.value(volume.name))
                if (!Mounts::isExternal(mount.mountPoint)) return mount.mountPoint;
    return std::nullopt;
}

// Whoever keeps a volume from being unmounted.
QStringList LinuxDisks::usersOf(const QString& mountPoint) {
    QStringList users = programsUsing(mountPoint);
    for (const DiskInfo& disk : all())
        if (disk.imagePath && Paths::liesIn(*disk.imagePath, mountPoint)) users << *disk.imagePath;
    for (const Mount& mount : Mounts::all())
        if (mount.mountPoint != mountPoint && Paths::liesIn(mount.mountPoint, mountPoint))
            users << mount.mountPoint;
    return users;
}

Disks::Failure LinuxDisks::mount(const QString& name, bool readOnly, Limit limit) {
    UDisks udisks(limit);
    const auto found = volumes(name);
    if (found.isEmpty())
        return say(text("Auf „%1“ ist kein lesbares Volume.", "There is no readable volume on “%1”.", name));
    for (const DiskInfo& volume : found) {
        if (volume.mountPath && volume.name != name) continue;
        if (const auto failure = mount(volume, readOnly, udisks)) return failure;
    }
    return std::nullopt;
}

Disks::Failure LinuxDisks::mount(const DiskInfo& volume, bool readOnly, UDisks& udisks) {
    // A volume that was not unmounted cleanly is mended when it is mounted, even read-only.
    const bool hasJournal =
        volume.fileSystem == QLatin1String("ext4") || volume.fileSystem == QLatin1String("ext3");
    return udisks.mount(volume.name, !readOnly ? QString() : hasJournal ? u"ro,noload"_s : u"ro"_s);
}

Disks::Failure LinuxDisks::unmount(const QString& name, Limit limit) {
    UDisks udisks(limit);
    return unmount(name, udisks);
}

Disks::Failure LinuxDisks::unmount(const QString& name, UDisks& udisks) {
    const auto found = volumes(name);
    if (found.isEmpty() && !overview.describe(name))
        return say(text("„%1“ ist nicht angeschlossen.", "“%1” is not connected.", name));
    const auto mounts = mountsByDevice();
    QStringList paths;
    for (const DiskInfo& volume : found)
        for (const Mount& mount : mounts.value(volume.name)) paths << mount.mountPoint;
    DriveReader::sendAway(paths);
    for (const DiskInfo& volume : found) {
        for (const Mount& mount : mounts.value(volume.name)) {
            const auto failure = udisks.unmount(volume.name);
            if (!failure) continue;
            return withUsers(*failure, usersOf(mount.mountPoint));
        }
    }
    return std::nullopt;
}

Disks::Failure LinuxDisks::mountAnew(const QString& name, Limit limit) {
    UDisks udisks(limit);
    udisks.mayAskUser = false;
    if (const auto failure = unmount(name, udisks)) return failure;
    (void)FailedMounts::all();  // which may have to see that it is away
    return udisks.mount(name, {});
}

Disks::Failure LinuxDisks::unmountAndLock(const QString& disk, UDisks& udisks) {
    if (const auto failure = unmount(disk, udisks)) return failure;
    for (const DiskInfo& part : on(disk))
        if (!part.fileSystem) udisks.lock(part.name);
    return std::nullopt;
}

Disks::Failure LinuxDisks::eject(const QString& mountPath, Limit limit, bool switchOff) {
    const auto mounts = mountsByDevice();
    const auto device = std::find_if(mounts.begin(), mounts.end(), [&](const QList<Mount>& places) {
        return std::any_of(places.begin(), places.end(),
                           [&](const Mount& mount) { return mount.mountPoint == mountPath; });
    });
    const auto info = device != mounts.end() ? overview.describe(device.key()) : std::nullopt;
    const QStringList disks = info ? info->physicalDisks : QStringList();
    if (disks.isEmpty())
        return say(text("Unter „%1“ ist kein Laufwerk.", "There is no drive at “%1”.", mountPath));
    if (const auto path = systemPath(disks))
        return say(
            text("Das System benutzt dieses Laufwerk (%1).", "The system uses this drive (%1).", *path));

    UDisks udisks(limit);
    for (const QString& disk : disks) {
        if (const auto failure = unmountAndLock(disk, udisks)) return failure;
        // From here on the drive may be unplugged. What fails now is no failure.
        udisks.release(disk, switchOff);
    }
    return std::nullopt;
}

// The program behind a file system still writes for a moment after the unmount, and others look at what has
// changed.
Disks::Failure LinuxDisks::waitForPrograms(const QString& disk) {
    const auto patience = std::chrono::steady_clock::now() + 15s;
    for (;;) {
        QStringList users;
        for (const QString& partition : tree.partitions(disk)) users << programsUsing(u"/dev/"_s + partition);
        if (users.isEmpty()) return std::nullopt;
        if (std::chrono::steady_clock::now() > patience)
            return withUsers(UDisks::stillInUse().current(), users);
        std::this_thread::sleep_for(20ms);
    }
}

Disks::Failure LinuxDisks::format(const QString& disk, quint64 medium, DriveFormat::FileSystem fileSystem,
                                  const QString& volumeName, Limit limit) {
    if (!canMake(fileSystem))
        return say(text("%1 lässt sich hier nicht anlegen.", "%1 cannot be made here.", label(fileSystem)));
    if (const auto path = systemPath({disk}))
        return say(
            text("Das System benutzt dieses Laufwerk (%1).", "The system uses this drive (%1).", *path));

    // The kernel gives a name to the next disk at once.
    const auto replaced = [&]() -> Failure {
        const quint64 now = tree.medium(disk);
        if (now == medium) return std::nullopt;
        return now == 0 ? say(text("Das Laufwerk ist nicht mehr da.", "The drive is gone."))
                        : say(text("Das Laufwerk wurde inzwischen gewechselt.",
                                   "Another drive has taken its place."));
    };
    if (const auto failure = replaced()) return failure;
    if (tree.isWriteProtected(disk))
        return say(text("Das Laufwerk ist schreibgeschützt.", "The drive is write-protected."));

    const FormattingMark mark(disk);
    const QList<DiskInfo> before = volumes(disk);
    UDisks udisks(limit, replaced);
    Failure failure = unmountAndLock(disk, udisks);
    if (!failure) failure = waitForPrograms(disk);
    // The file systems go first. Else one could still be mounted and copied to after a failure, though the
    // disk no longer knows of it when it is plugged in again.
    bool isErased = false;
    for (const DiskInfo& volume : before) {
        if (!failure) failure = udisks.wipe(volume.name);
        isErased |= !failure;
    }
    if (failure && !isErased) {
        for (const DiskInfo& volume : before)
            if (volume.mountPath && tree.medium(volume.name) == medium)
                mount(volume, volume.isMountedReadOnly, udisks);
        return failure;
    }
    if (!failure) udisks.lock(disk);  // all of it may be one encrypted volume
    if (!failure) failure = udisks.erase(disk);
    if (!failure)
        failure = udisks.makeExFAT(disk, {volumeName, DriveFormat{fileSystem, volumeName}.name({}, 1)});
    if (!failure) return std::nullopt;
    return say(text(
        "Das Laufwerk ist womöglich schon gelöscht. Bitte mit einem anderen Programm fertig formatieren. (%1)",
        "The drive may be erased already. Please finish formatting it with another program. (%1)", *failure));
}

SMARTStatus LinuxDisks::health(const QString& disk, Limit limit) {
    return UDisks(limit).health(disk);
}

int LinuxDisks::open(const QString& disk, bool write) {
    const QString path = u"/dev/"_s + disk;
    const int device =
        ::open(QFile::encodeName(path).constData(), (write ? O_RDWR | O_EXCL : O_RDONLY) | O_CLOEXEC);
    if (device >= 0) return device;
    if (errno != EACCES && errno != EPERM) throw TMError::io(u"open "_s + path, errno);
    return UDisks(600s).open(disk, write);
}
