#include "Kit/TestDrive.h"

#include <fcntl.h>
#include <linux/fs.h>
#include <sys/ioctl.h>
#include <sys/mount.h>
#include <unistd.h>

#include <QDir>
#include <QFile>
#include <QRandomGenerator>
#include <QStorageInfo>
#include <QtEndian>
#include <cerrno>
#include <cstring>
#include <stdexcept>
#include <thread>

#include "Kit/Command.h"
#include "Kit/LoopDevice.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"
#include "Platform/Mounts.h"

namespace {

// A master boot record with one partition and a random disk id, as cards have it.
QByteArray partitionTable(const TestDrive::Options& options, quint8 type) {
    QByteArray table(512, '\0');
    qToLittleEndian(options.tableID.value_or(QRandomGenerator::system()->generate()), table.data() + 440);
    table[446 + 4] = char(type);
    qToLittleEndian(options.firstSector, table.data() + 446 + 8);
    qToLittleEndian(quint32(options.size / 512) - options.firstSector - options.sectorsBehind,
                    table.data() + 446 + 12);
    table[510] = char(0x55);
    table[511] = char(0xaa);
    return table;
}

struct FileSystem {
    quint8 partitionType;
    QString program;
    QStringList arguments;  // the volume's name follows
};

const FileSystem& fileSystem(const QString& name) {
    static const QMap<QString, FileSystem> all{{"ext4", {0x83, "mkfs.ext4", {"-q", "-m", "0", "-L"}}},
                                               {"exfat", {0x07, "mkfs.exfat", {"-n"}}},
                                               {"vfat", {0x0c, "mkfs.vfat", {"-F", "32", "-n"}}}};
    return *all.constFind(name);
}

// Gives a new file system an id that another one may have as well.
void setVolumeID(const QString& partition, const QString& fileSystem, quint32 id) {
    const QString digits = QString::number(id, 16).rightJustified(8, u'0');
    if (fileSystem == QLatin1String("ext4"))
        runTool(u"tune2fs"_s, {"-U", digits + "-0000-4000-8000-000000000000", partition});
    else if (fileSystem == QLatin1String("exfat"))
        runTool(u"tune.exfat"_s, {"-I", "0x" + digits, partition});
    else
        runTool(u"fatlabel"_s, {"-i", partition, digits});
}

// The folder's name carries the test process's, so that it is found and removed if the process dies.
QString newMountPoint(const QString& name) {
    return "/media/" + TestFolder::unused(QString()).section(u'/', -2).replace(u'/', QString()) + u'/' + name;
}

}  // namespace

std::optional<QString> TestDrive::missing() {
    if (geteuid() != 0) return u"Connecting disk images needs root"_s;
    if (!QFile::exists(u"/dev/loop-control"_s)) return u"There are no loop devices here"_s;
    return std::nullopt;
}

// A plain unmount waits until everything is written, but fails while another program looks at the drive.
static void unmount(const QString& path) {
    for (int attempt = 0; attempt < 100; ++attempt) {
        if (umount2(QFile::encodeName(path), 0) == 0 || errno != EBUSY) break;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
}

TestDrive::TestDrive(Options given)
    : options(std::move(given)),
      imagePath(TestFolder::unused(u"drive"_s)),
      mountPoint(newMountPoint(options.name)) {
    makeFileSystem();
    putInto(options.serial);
    if (options.connected) connect();
}

void TestDrive::makeFileSystem() {
    const FileSystem& format = fileSystem(options.fileSystem);
    QFile::remove(imagePath);
    TestFiles::write(imagePath, partitionTable(options, format.partitionType));
    if (!QFile::resize(imagePath, options.size))
        throw std::runtime_error("Can't make " + imagePath.toStdString());
    attach();
    runTool(format.program, format.arguments + QStringList{options.name, partition()});
    // Some take it from the clock: what several tests make at the same moment would be twins.
    if (options.volumeID || options.fileSystem != u"ext4"_s)
        setVolumeID(partition(), options.fileSystem,
                    options.volumeID.value_or(QRandomGenerator::global()->generate()));
    // udevd looks at a disk when it appears, and at this one while it was still empty. It may never look
    // again, and UDisks2 mounts no file system that udevd does not know.
    eject();
}

void TestDrive::format() {
    const bool wasConnected = isConnected();
    eject();
    options.volumeID.reset();
    if (options.tableID != Options::noTable) options.tableID.reset();
    makeFileSystem();
    if (wasConnected) connect();
}

void TestDrive::putInto(const QString& dock) {
    const QString note = imagePath + ".serial";  // see ShownDisks
    QFile::remove(note);
    if (!dock.isEmpty()) TestFiles::write(note, dock.toUtf8());
}

void TestDrive::freeze(bool isFrozen) {
    const int root = open(QFile::encodeName(mountPoint), O_RDONLY | O_CLOEXEC);
    const int result = ioctl(root, isFrozen ? FIFREEZE : FITHAW, 0);
    const int error = errno;
    close(root);
    if (result != 0)
        throw std::runtime_error("Can't freeze or thaw a drive: " + std::string(std::strerror(error)));
}

void TestDrive::inCamera(const std::function<void(const QString& path)>& use) {
    eject();
    const TemporaryFolder place;
    // Under another name, outside of the folder whose images tests show as disks.
    const QString name = TestFolder::path() + u".camera"_s;
    if (link(QFile::encodeName(imagePath).constData(), QFile::encodeName(name).constData()) != 0)
        throw std::runtime_error("Can't put the card into its camera");
    const QString disk = LoopDevice::attach(name);
    runTool(options.fileSystem == u"exfat" ? u"mount.exfat-fuse"_s : u"mount"_s, {disk + "p1", place.path()});
    use(place.path());
    unmount(place.path());
    LoopDevice::detach(disk);
    QFile::remove(name);
}

TestDrive::~TestDrive() {
    eject();
    putInto({});
    QFile::remove(imagePath);
}

QString TestDrive::disk() const {
    return diskPath;
}

QString TestDrive::partition() const {
    return diskPath + "p1";
}

void TestDrive::connect() {
    if (isConnected()) return;
    attach();
    mount();
}

void TestDrive::attach() {
    if (options.faulty) diskFaults = std::make_unique<DiskFaults>(imagePath);
    diskPath = LoopDevice::attach(diskFaults ? diskFaults->servedImage() : imagePath, options.faulty);
}

void TestDrive::mount() {
    if (options.byDesktop) {
        // UDisks2 needs a moment to learn of it.
        const QStringList command{
            "mount", "--no-user-interaction", "-o", options.readOnly ? "ro" : "rw", "-b", partition()};
        for (int attempt = 0;; ++attempt) {
            try {
                runTool(u"udisksctl"_s, command);
                break;
            } catch (const std::runtime_error&) {
                if (attempt == 100) throw;
                std::this_thread::sleep_for(std::chrono::milliseconds(100));
            }
        }
        for (const Mount& mount : Mounts::all())
            if (mount.source == partition()) mountPoint = mount.mountPoint;
        return;
    }
    QDir().mkpath(mountPoint);
    if (options.fileSystem == QLatin1String("exfat")) {
        runTool(u"mount.exfat-fuse"_s, {"-o", options.readOnly ? "ro" : "rw", partition(), mountPoint});
    } else if (::mount(QFile::encodeName(partition()), QFile::encodeName(mountPoint),
                       options.fileSystem.toLatin1(), options.readOnly ? MS_RDONLY : 0,
                       // Only the test itself writes, nothing in the background.
                       options.fileSystem == QLatin1String("ext4") ? "noinit_itable" : nullptr) != 0) {
        throw std::runtime_error("Can't mount " + partition().toStdString() + ": " + std::strerror(errno));
    }
    if (!diskFaults) return;
    // The system's services look at each drive that appears. What they want to know lies in memory from now
    // on: so they neither meet the faults that are meant for others, nor hang with the drive.
    runTool(u"blkid"_s, {"-p", partition()});
    if (options.fileSystem == QLatin1String("ext4")) runTool(u"dumpe2fs"_s, {"-h", partition()});
}

void TestDrive::eject() {
    if (!isConnected()) return;
    if (diskFaults) diskFaults->heal();
    unmount(mountPoint);
    for (const Mount& mount : Mounts::all())  // the application may have mounted it anew
        if (mount.source == partition()) unmount(mount.mountPoint);
    LoopDevice::detach(diskPath);
    diskPath.clear();
    diskFaults.reset();
    if (options.byDesktop) return;  // it removes its own mount point
    QDir().rmdir(mountPoint);
    QDir().rmdir(mountPoint.section(u'/', 0, -2));
}

void TestDrive::pull() {
    if (!isConnected()) return;
    if (diskFaults) diskFaults->strike(Fault::Vanish, Transfer::Read);
    LoopDevice::cutOff(diskPath);
    eject();
}

DiskFaults& TestDrive::faults() const {
    if (!diskFaults) throw std::logic_error("Only a connected drive with .faulty = true can fail");
    return *diskFaults;
}

void TestDrive::fillUp(qint64 bytesLeft) {
    QFile filler(path(".filler"));
    const qint64 size = QStorageInfo(mountPoint).bytesAvailable() - bytesLeft;
    if (!filler.open(QIODevice::WriteOnly) || posix_fallocate(filler.handle(), 0, size) != 0)
        throw std::runtime_error("Can't fill " + mountPoint.toStdString());
}

bool TestDrive::limitSpeed(qint64 bytesPerSecond) {
    return LoopDevice::limitSpeed(diskPath, bytesPerSecond);
}
