#include "Kit/LoopDevice.h"

#include <fcntl.h>
#include <linux/blkpg.h>
#include <linux/loop.h>
#include <sys/ioctl.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <unistd.h>

#include <QDir>
#include <QFile>
#include <QRandomGenerator>
#include <cerrno>
#include <cstring>
#include <mutex>
#include <stdexcept>
#include <thread>

#include "Kit/Command.h"
#include "Kit/TestFolder.h"
#include "Platform/Mounts.h"
#include "Support/Paths.h"

namespace {

std::mutex lock;
QStringList ours;  // guarded by the lock

constexpr auto shortly = std::chrono::milliseconds(10);

[[noreturn]] void fail(const QString& what) {
    throw std::runtime_error((what + ": " + QString::fromLocal8Bit(std::strerror(errno))).toStdString());
}

class File {
public:
    File(const QString& path, int flags) : fd(open(QFile::encodeName(path), flags | O_CLOEXEC)) {}
    ~File() {
        if (fd >= 0) close(fd);
    }
    File(const File&) = delete;
    File& operator=(const File&) = delete;
    const int fd;
};

QString sysFolder(const QString& disk) {
    return "/sys/block/" + disk.section(u'/', -1);
}

QList<int> partitions(const QString& disk) {
    QList<int> numbers;
    const QString prefix = disk.section(u'/', -1) + u'p';
    for (const QString& name : QDir(sysFolder(disk)).entryList({prefix + u'*'}, QDir::Dirs))
        numbers.append(name.mid(prefix.size()).toInt());
    return numbers;
}

bool changePartition(int disk, int operation, int number, qint64 start = 0, qint64 length = 0) {
    blkpg_partition partition{};
    partition.pno = number;
    partition.start = start;
    partition.length = length;
    blkpg_ioctl_arg argument{};
    argument.op = operation;
    argument.datalen = sizeof partition;
    argument.data = &partition;
    return ioctl(disk, BLKPG, &argument) == 0;
}

// The kernel keeps the partitions of a loop device when its image goes. A service that looks at each new
// device may hold one for a moment.
void removePartitions(const QString& disk) {
    const File device(disk, O_RDONLY);
    for (int attempt = 0; attempt < 30; ++attempt) {
        bool busy = false;
        for (const int number : partitions(disk))
            busy |= !changePartition(device.fd, BLKPG_DEL_PARTITION, number) && errno == EBUSY;
        if (!busy) return;
        std::this_thread::sleep_for(shortly);
    }
}

// Each disk gets a number that nobody has had: udev and UDisks2 are a moment behind, and would take the next
// image under the same name for the last one.
constexpr int firstNumber = 1000;

// What still used a device when its image went may have ended by now.
void removeUnused() {
    const File control(u"/dev/loop-control"_s, O_RDWR);
    for (const QString& name : QDir(u"/sys/block"_s).entryList({u"loop*"_s}, QDir::Dirs)) {
        const int number = name.mid(qsizetype(strlen("loop"))).toInt();
        if (number >= firstNumber && !QFile::exists(u"/sys/block/%1/loop/backing_file"_s.arg(name)))
            ioctl(control.fd, LOOP_CTL_REMOVE, number);
    }
}

}  // namespace

QString LoopDevice::attach(const QString& image, bool direct) {
    const File file(image, O_RDWR);
    if (file.fd < 0) fail(image);
    const File control(u"/dev/loop-control"_s, O_RDWR);
    if (control.fd < 0) fail(u"/dev/loop-control"_s);

    loop_config config{};
    config.fd = unsigned(file.fd);
    config.info.lo_flags = direct ? LO_FLAGS_DIRECT_IO : 0;
    qstrncpy(reinterpret_cast<char*>(config.info.lo_file_name), QFile::encodeName(image), LO_NAME_SIZE);
    for (int attempt = 0; attempt < 100; ++attempt) {
        const int number = QRandomGenerator::system()->bounded(firstNumber, 1 << 20);
        ioctl(control.fd, LOOP_CTL_ADD, number);
        const QString disk = u"/dev/loop%1"_s.arg(number);
        if (!QFile::exists(disk))
            mknod(QFile::encodeName(disk), S_IFBLK | 0660, makedev(7, unsigned(number)));
        const File device(disk, O_RDWR);
        if (ioctl(device.fd, LOOP_CONFIGURE, &config) != 0) continue;  // another process has removed it
        runTool(u"partx"_s, {u"-a"_s, disk});
        if (Paths::liesIn(image, TestFolder::path())) {
            const std::lock_guard guard(lock);
            ours << disk.section(u'/', -1);
        }
        return disk;
    }
    fail(u"No new loop device"_s);
}

void LoopDevice::cutOff(const QString& disk) {
    const File device(disk, O_RDONLY);
    for (const int number : partitions(disk)) {
        // A file system that the kernel itself drives learns of the loss at once, as it does from real
        // drives.
        constexpr unsigned long shutDown = _IOR('X', 125, __u32);
        const QString partition = u"%1p%2"_s.arg(disk).arg(number);
        for (const Mount& mount : Mounts::all()) {
            __u32 withoutFlushing = 2;
            if (mount.source == partition && mount.fileSystem == QLatin1String("ext4"))
                ioctl(File(mount.mountPoint, O_RDONLY).fd, shutDown, &withoutFlushing);
        }
        // What lies beyond the end of a partition can't be read or written.
        QFile start(sysFolder(disk) + u"/%1/start"_s.arg(partition.section(u'/', -1)));
        if (!start.open(QIODevice::ReadOnly)) continue;
        if (!changePartition(device.fd, BLKPG_RESIZE_PARTITION, number,
                             start.readAll().trimmed().toLongLong() * 512, 512))
            fail(partition);
        ioctl(File(partition, O_RDONLY).fd, BLKFLSBUF, 0);
    }
}

bool LoopDevice::limitSpeed(const QString& disk, qint64 bytesPerSecond) {
    QFile number(sysFolder(disk) + "/dev");
    if (!number.open(QIODevice::ReadOnly)) return false;
    const QByteArray rule = number.readAll().trimmed() + ' ' + QByteArray::number(bytesPerSecond);
    // The first version of control groups limits a disk for everyone, the programs behind FUSE included.
    for (const char* direction : {"read", "write"}) {
        QFile limit(u"/sys/fs/cgroup/blkio/blkio.throttle.%1_bps_device"_s.arg(direction));
        if (!limit.open(QIODevice::WriteOnly | QIODevice::Unbuffered) || limit.write(rule) != rule.size())
            return false;
    }
    return true;
}

void LoopDevice::detach(const QString& disk) {
    for (const Mount& mount : Mounts::all())
        if (mount.source == disk || mount.source.startsWith(disk + u'p'))
            umount2(QFile::encodeName(mount.mountPoint), MNT_DETACH);
    limitSpeed(disk, 0);
    removePartitions(disk);
    if (ioctl(File(disk, O_RDONLY).fd, LOOP_CLR_FD, 0) != 0 && errno != ENXIO)
        qWarning("%s stays connected: %s", qPrintable(disk), std::strerror(errno));
    const std::lock_guard guard(lock);
    ours.removeAll(disk.section(u'/', -1));
}

QStringList LoopDevice::attached() {
    const std::lock_guard guard(lock);
    return ours;
}

void LoopDevice::detachAll(const QString& folder) {
    for (const QString& name : QDir(u"/sys/block"_s).entryList({u"loop*"_s}, QDir::Dirs)) {
        QFile image(u"/sys/block/%1/loop/backing_file"_s.arg(name));
        if (image.open(QIODevice::ReadOnly) && image.readAll().startsWith(QFile::encodeName(folder) + '/'))
            detach("/dev/" + name);
    }
    removeUnused();
}
