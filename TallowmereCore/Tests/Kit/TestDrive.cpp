#include "Kit/TestDrive.h"

#include <fcntl.h>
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

#include "Kit/Command.h"
#include "Kit/LoopDevice.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"

namespace {

constexpr quint32 firstSector = 2048;  // partitions begin at 1 MiB, as on real cards

// A master boot record with one partition and a random disk id, as cards have it.
QByteArray partitionTable(qint64 diskSize, quint8 type) {
    QByteArray table(512, '\0');
    qToLittleEndian(QRandomGenerator::system()->generate(), table.data() + 440);
    table[446 + 4] = char(type);
    qToLittleEndian(firstSector, table.data() + 446 + 8);
    qToLittleEndian(quint32(diskSize / 512 - firstSector), table.data() + 446 + 12);
    table[510] = char(0x55);
    table[511] = char(0xaa);
    return table;
}

// The folder's name carries the test process's, so that it is found and removed if the process dies.
QString newMountPoint(const QString& name) {
    return "/media/" + TestFolder::unused(QString()).section(u'/', -2).replace(u'/', QString()) + u'/' + name;
}

}  // namespace

std::optional<QString> TestDrive::missing() {
    if (geteuid() != 0) return QStringLiteral("Connecting disk images needs root");
    if (!QFile::exists(QStringLiteral("/dev/loop-control")))
        return QStringLiteral("There are no loop devices here");
    return std::nullopt;
}

TestDrive::TestDrive(Options given)
    : options(std::move(given)),
      imagePath(TestFolder::unused(QStringLiteral("drive"))),
      mountPoint(newMountPoint(options.name)) {
    const bool isExt4 = options.fileSystem == QLatin1String("ext4");
    TestFiles::write(imagePath, partitionTable(options.size, isExt4 ? 0x83 : 0x07));
    if (!QFile::resize(imagePath, options.size))
        throw std::runtime_error("Can't make " + imagePath.toStdString());
    attach();
    if (isExt4)
        runTool(QStringLiteral("mkfs.ext4"), {"-q", "-m", "0", "-L", options.name, partition()});
    else
        runTool(QStringLiteral("mkfs.exfat"), {"-n", options.name, partition()});
    if (options.connected)
        mount();
    else
        eject();
}

TestDrive::~TestDrive() {
    try {
        eject();
    } catch (const std::exception& error) {
        qWarning("%s", error.what());
    }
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
    QDir().mkpath(mountPoint);
    if (options.fileSystem == QLatin1String("exfat")) {
        runTool(QStringLiteral("mount.exfat-fuse"),
                {"-o", options.readOnly ? "ro" : "rw", partition(), mountPoint});
    } else if (::mount(QFile::encodeName(partition()), QFile::encodeName(mountPoint),
                       options.fileSystem.toLatin1(), options.readOnly ? MS_RDONLY : 0, nullptr) != 0) {
        throw std::runtime_error("Can't mount " + partition().toStdString() + ": " + std::strerror(errno));
    }
}

void TestDrive::eject() {
    if (!isConnected()) return;
    // A plain unmount waits until everything is written.
    if (diskFaults) diskFaults->heal();
    umount2(QFile::encodeName(mountPoint), 0);
    LoopDevice::detach(diskPath);
    diskPath.clear();
    diskFaults.reset();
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
