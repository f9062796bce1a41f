#include "Platform/LinuxDisks.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <linux/blkpg.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <QDBusVariant>
#include <QFile>
#include <QtEndian>
#include <atomic>
#include <condition_variable>
#include <thread>

#include "Kit/Command.h"
#include "Kit/Eventually.h"
#include "Kit/LoopDevice.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Platform/Buses.h"
#include "Platform/Mounts.h"
#include "Volumes/Shell.h"

using namespace std::chrono_literals;

namespace {

constexpr auto patience = 100s;  // UDisks2 lags behind when many disks come and go

// What a watch tells of one device, in words.
class Diary {
public:
    explicit Diary(const QString& device) : device(device) {}

    DiskEvents events() {
        return {.appeared = [this](const DiskInfo& disk) { note("appeared", disk); },
                .changed = [this](const DiskInfo& disk) { note("changed", disk); },
                .gone = [this](const DiskInfo& disk) { note("gone", disk); }};
    }

    void note(const QString& event, const DiskInfo& disk) {
        const std::lock_guard guard(lock);
        if (disk.name != device) return;
        entries << event + ' ' + disk.mountPath.value_or("-");
        changed.notify_all();
    }

    bool waitFor(const QString& entry) {
        std::unique_lock guard(lock);
        return changed.wait_for(guard, patience, [&] { return entries.contains(entry); });
    }

private:
    const QString device;
    std::mutex lock;
    std::condition_variable changed;
    QStringList entries;
};

// Loop devices only get the partitions that somebody adds. For real disks, the kernel reads the table itself.
class PartitionReader {
public:
    PartitionReader(const QString& disk, const QString& image)
        : thread([this, disk, image] {
              const int device = open(QFile::encodeName("/dev/" + disk), O_RDONLY | O_CLOEXEC);
              QFile table(image);
              if (!table.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) return;
              for (; !isOver; std::this_thread::sleep_for(1ms)) {
                  table.seek(2 * 512);
                  char entry[128];  // the first of a GPT
                  if (table.read(entry, sizeof entry) != qint64(sizeof entry)) continue;
                  const auto first = qFromLittleEndian<qint64>(entry + 32);
                  const auto last = qFromLittleEndian<qint64>(entry + 40);
                  if (last == 0) continue;
                  blkpg_partition partition{first * 512, (last - first + 1) * 512, 1, {}, {}};
                  blkpg_ioctl_arg add{BLKPG_ADD_PARTITION, 0, sizeof partition, &partition};
                  ioctl(device, BLKPG, &add);
              }
              close(device);
          }) {}
    ~PartitionReader() {
        isOver = true;
        thread.join();
    }

private:
    std::atomic<bool> isOver = false;
    std::thread thread;
};

QString nameOf(const QString& path) {
    return path.section('/', -1);
}

}  // namespace

TEST(LinuxDisks, MountsUnmountsAndEjects) {
    NEEDS_DISKS();
    const TestDrive card({.name = "A001", .fileSystem = "exfat", .connected = false});
    const QString disk = nameOf(LoopDevice::attach(card.image()));
    const QString volume = disk + "p1";
    Diary diary(volume);
    LinuxDisks disks;
    const auto watch = disks.watch(diary.events());
    EXPECT_TRUE(diary.waitFor("appeared -"));
    runTool("udevadm", {"settle"});

    // How users get at a device who may not open it themselves.
    const int device = UDisks(patience).open(disk, false);
    char sector[512] = {};
    EXPECT_EQ(read(device, sector, sizeof sector), qsizetype(sizeof sector));
    EXPECT_EQ(sector[510], 0x55);
    close(device);

    ASSERT_EQ(disks.mount(volume, false, patience).value_or(""), "");
    QString path = disks.describe(volume)->mountPath.value_or("");
    EXPECT_TRUE(diary.waitFor("changed " + path));
    EXPECT_TRUE(Mounts::driveRoot(path));
    EXPECT_TRUE(disks.mount(volume, true, patience));  // it is writable, and stays so
    EXPECT_LT(UDisks(patience).open(disk, true), 0);
    TestFiles::write(path + "/C001.MOV", "film");
    QFile clip(path + "/C001.MOV");
    ASSERT_TRUE(clip.open(QIODevice::ReadOnly));
    const QString refusal = disks.unmount(volume, patience).value_or("");
    EXPECT_TRUE(refusal.contains("PlatformTests")) << refusal.toStdString();
    clip.close();
    EXPECT_EQ(disks.unmount(disk, patience).value_or(""), "");
    EXPECT_TRUE(diary.waitFor("changed -"));

    EXPECT_EQ(disks.mount(disk, true, patience).value_or(""), "");
    path = disks.describe(volume)->mountPath.value_or("");
    EXPECT_EQ(TestFiles::read(path + "/C001.MOV"), "film");
    EXPECT_TRUE(Mounts::holding(path)->readOnly);

    EXPECT_EQ(disks.eject(path, patience).value_or(""), "");
    EXPECT_TRUE(diary.waitFor("gone -"));
    EXPECT_TRUE(disks.eject(path, patience));
    EXPECT_TRUE(disks.eject("/", patience));
}

TEST(LinuxDisks, FormatsADrive) {
    NEEDS_DISKS();
    const TestDrive card({.name = "OLD", .size = 256 << 20, .connected = false});
    const QString disk = nameOf(LoopDevice::attach(card.image()));
    runTool("udevadm", {"settle"});
    LinuxDisks disks;
    EXPECT_TRUE(disks.format(disk, DriveFormat::FileSystem::apfs, "NEW", patience));
    EXPECT_EQ(disks.on(disk).value(0).volumeName, "OLD");
    // As the kernel does when the old table is erased. Somebody may be looking at the partition.
    EXPECT_TRUE(eventually([&] {
        return Shell::run("/usr/bin/partx", {"-d", "/dev/" + disk}, std::nullopt, 60).status == 0;
    }));
    {
        const PartitionReader kernel(disk, card.image());
        Disks::Failure failure = "not tried";
        for (int i = 0; i < 5 && failure; ++i)  // UDisks2 has less patience
            failure = disks.format(disk, DriveFormat::FileSystem::exfat, "SERIE_A", patience);
        EXPECT_EQ(failure.value_or(""), "");
    }
    const auto parts = disks.on(disk);
    ASSERT_EQ(parts.size(), 1);
    EXPECT_EQ(parts[0].fileSystem, "exfat");
    EXPECT_EQ(parts[0].volumeName, "SERIE_A");
    EXPECT_GT(parts[0].size, 250u << 20);
    EXPECT_TRUE(parts[0].mountPath);
    EXPECT_TRUE(disks.describe(disk)->diskID);
    EXPECT_EQ(disks.unmount(disk, patience), std::nullopt);
    LoopDevice::detach("/dev/" + disk);
}

TEST(LinuxDisks, DecidesHowCardsAreMountedWhileItHoldsThem) {
    NEEDS_DISKS();
    if (!QFile::exists("/run/udev/control")) GTEST_SKIP() << "udevd is not running";
    // The rule of the package, for disk images instead of USB. Desktops mount what has this mark of UDisks2.
    QByteArray rule = TestFiles::read(u"" TEST_BIN_DIR "/../lib/udev/rules.d/81-vasterline-cards.rules"_s);
    const QByteArray usb = "SUBSYSTEMS==\"usb|firewire\"";
    ASSERT_TRUE(rule.contains(usb));
    const QString installed = "/run/udev/rules.d/82-vasterline-test.rules";
    const auto cleanUp = qScopeGuard([&] { QFile::remove(installed); });
    TestFiles::write(installed,
                     "KERNEL==\"loop*\", ENV{UDISKS_AUTO}=\"1\"\n" + rule.replace(usb, "KERNEL==\"loop*\""));
    std::this_thread::sleep_for(4s);  // udevd looks for new rules at most every 3 s

    const QString name = u"H%1"_s.arg(getpid());
    const TestDrive card({.name = name, .fileSystem = "exfat", .connected = false});
    LinuxDisks disks;
    std::atomic<int> questions = 0;
    std::atomic<bool> answer = true;
    const auto watch = disks.watch({.mayMount = [&](const DiskInfo& disk) {
        if (disk.volumeName != name) return false;
        ++questions;
        return answer.load();
    }});
    const auto plugIn = [&] {
        const QString disk = LoopDevice::attach(card.image());
        runTool("udevadm", {"settle"});
        return disk;
    };
    const auto volume = [&](const QString& disk) {
        return disks.describe(nameOf(disk) + "p1").value_or(DiskInfo());
    };

    const auto desktopMounts = [&](const QString& disk) {
        auto question = QDBusMessage::createMethodCall(
            "org.freedesktop.UDisks2", "/org/freedesktop/UDisks2/block_devices/" + nameOf(disk) + "p1",
            "org.freedesktop.DBus.Properties", "Get");
        question << "org.freedesktop.UDisks2.Block"
                 << "HintAuto";
        return SystemBus::call(question, patience).arguments().value(0).value<QDBusVariant>().variant() ==
               true;
    };

    QString disk = plugIn();
    EXPECT_TRUE(eventually([&] { return desktopMounts(disk); }, patience));
    EXPECT_FALSE(volume(disk).leftToUs);
    LoopDevice::detach(disk);

    disks.holdCards(true);
    disk = plugIn();
    EXPECT_TRUE(eventually([&] { return volume(disk).leftToUs; }, patience));
    EXPECT_TRUE(eventually([&] { return volume(disk).mountPath.has_value(); }, patience));
    EXPECT_FALSE(desktopMounts(disk));
    EXPECT_EQ(questions, 1);
    LoopDevice::detach(disk);

    answer = false;
    disk = plugIn();
    EXPECT_TRUE(eventually([&] { return questions == 2; }, patience));
    EXPECT_FALSE(volume(disk).mountPath);
    LoopDevice::detach(disk);
}
