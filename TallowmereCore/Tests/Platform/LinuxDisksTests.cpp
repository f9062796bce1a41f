/*
 * Drives LinuxDisks against the real UDisks2 and udev with disk images on loop devices. The tests
 * mount, unmount, eject and format, and check above all what must be refused and that a refusal
 * leaves the disk as it was. These operations return no value on success and otherwise the reason,
 * so a bare EXPECT_TRUE on a result expects a refusal. Events come from a watch, which the Diary
 * records so that a test can wait for them. Such tests need the rights to attach disks and skip
 * without them.
 */
#include "Platform/LinuxDisks.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <QDBusVariant>
#include <QFile>
#include <atomic>
#include <condition_variable>
#include <thread>

#include "Kit/Command.h"
#include "Kit/Eventually.h"
#include "Kit/LoopDevice.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Platform/Buses.h"
#include "Platform/Mounts.h"
#include "Support/TMError.h"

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

    // Events of other disks are dropped, as more may come and go meanwhile. An entry is the event
    // and the mount path, or "-" for a disk that is not mounted, such as "appeared -".
    void note(const QString& event, const DiskInfo& disk) {
        const std::lock_guard guard(lock);
        if (disk.name != device) return;
        entries << event + ' ' + disk.mountPath.value_or("-");
        changed.notify_all();
    }

    // Looks through everything noted so far, so an event that came before the call counts too. The
    // result is false once patience runs out.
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

QString nameOf(const QString& path) {
    return path.section('/', -1);
}

}  // namespace

TEST(LinuxDisks, MountsUnmountsAndEjects) {
    NEEDS_DISKS();
    // Only the image is made here. The test attaches it itself, so that it knows the name of the
    // device.
    const TestDrive card({.name = "A001", .fileSystem = "exfat", .connected = false});
    const QString disk = nameOf(LoopDevice::attach(card.image()));
    const QString volume = disk + "p1";
    // Declared before the watch and so destroyed after it: the callbacks hold a pointer to the
    // diary.
    Diary diary(volume);
    LinuxDisks disks;
    const auto watch = disks.watch(diary.events());
    EXPECT_TRUE(diary.waitFor("appeared -"));
    runTool("udevadm", {"settle"});

    // How users get at a device who may not open it themselves.
    const int device = UDisks(patience).open(disk, false);
    char sector[512] = {};
    EXPECT_EQ(read(device, sector, sizeof sector), qsizetype(sizeof sector));
    // The first sector of a partitioned disk ends with the bytes 55 AA, at 510 and 511.
    EXPECT_EQ(sector[510], 0x55);
    close(device);

    // With value_or a failure prints the reason.
    ASSERT_EQ(disks.mount(volume, false, patience).value_or(""), "");
    QString path = disks.describe(volume)->mountPath.value_or("");
    EXPECT_TRUE(diary.waitFor("changed " + path));
    EXPECT_TRUE(Mounts::driveRoot(path));
    EXPECT_TRUE(disks.mount(volume, true, patience));  // it is writable, and stays so
    // A mounted disk must not be opened for writing behind the file system's back.
    EXPECT_THROW(UDisks(patience).open(disk, true), TMError);
    TestFiles::write(path + "/C001.MOV", "film");
    QFile clip(path + "/C001.MOV");
    ASSERT_TRUE(clip.open(QIODevice::ReadOnly));
    // The open clip keeps the drive busy, and the reason must name the program that holds it,
    // which is this one.
    const QString refusal = disks.unmount(volume, patience).value_or("");
    EXPECT_TRUE(refusal.contains("PlatformTests")) << refusal.toStdString();
    EXPECT_TRUE(
        refusal.startsWith(text("Das Laufwerk wird noch benutzt.", "The drive is still in use.").current()));
    clip.close();
    // So does a disk image that lies on the drive.
    TestFiles::write(path + "/inner.img", QByteArray(1 << 20, '\0'));
    const QString inner = runTool("losetup", {"--find", "--show", path + "/inner.img"}).trimmed();
    // No program holds this file; the kernel does, for the loop device. So the reason names the
    // image instead.
    EXPECT_TRUE(disks.unmount(volume, patience).value_or("").contains("/inner.img"));
    runTool("losetup", {"--detach", inner});
    // The path alone is not enough: with an id given, another volume at the same place does not
    // count as this one.
    EXPECT_TRUE(disks.isMounted(path, disks.describe(volume)->volumeUUID));
    EXPECT_FALSE(disks.isMounted(path, "2B5C8A4E-0000-4000-8000-000000000000"));

    // Given the whole disk, this unmounts the volume on it.
    EXPECT_EQ(disks.unmount(disk, patience).value_or(""), "");
    EXPECT_FALSE(disks.isMounted(path, std::nullopt));
    EXPECT_TRUE(disks.unmount("sdzz9", patience));
    EXPECT_TRUE(diary.waitFor("changed -"));

    // Mounting works by the whole disk as well, this time read-only. The path is asked for again,
    // as it may differ.
    EXPECT_EQ(disks.mount(disk, true, patience).value_or(""), "");
    path = disks.describe(volume)->mountPath.value_or("");
    EXPECT_EQ(TestFiles::read(path + "/C001.MOV"), "film");
    EXPECT_TRUE(Mounts::holding(path)->readOnly);

    EXPECT_EQ(disks.eject(path, patience).value_or(""), "");
    EXPECT_TRUE(diary.waitFor("gone -"));
    // The path leads to no drive any more, so a second eject has to give a reason. So does the
    // drive that the system runs from.
    EXPECT_TRUE(disks.eject(path, patience));
    EXPECT_TRUE(disks.eject("/", patience));
}

TEST(LinuxDisks, FormatsADrive) {
    NEEDS_DISKS();
    const TestDrive card({.name = "OLD", .size = 256 << 20, .connected = false});
    const QString disk = nameOf(LoopDevice::attach(card.image()));
    runTool("udevadm", {"settle"});
    LinuxDisks disks;
    // Formatting takes this number along with the name, so that it can tell whether the disk is
    // still the one that was checked.
    const quint64 medium = disks.medium(disk);
    const auto format = [&](quint64 checked, DriveFormat::FileSystem fileSystem, const QString& name) {
        return disks.format(disk, checked, fileSystem, name, patience);
    };
    // A file system that can't be made here is refused before anything happens to the disk.
    EXPECT_TRUE(format(medium, DriveFormat::FileSystem::apfs, "NEW"));
    // Another disk has taken the name since it was checked. It stays as it was.
    ASSERT_EQ(disks.mount(disk, true, patience).value_or(""), "");
    EXPECT_TRUE(format(medium - 1, DriveFormat::FileSystem::exfat, "NEW"));
    // So does one that is write-protected.
    runTool("blockdev", {"--setro", "/dev/" + disk});
    EXPECT_TRUE(format(medium, DriveFormat::FileSystem::exfat, "NEW"));
    runTool("blockdev", {"--setrw", "/dev/" + disk});
    // After three refusals the volume still has its name and is still mounted, read-only as
    // before.
    const DiskInfo old = disks.on(disk).value(0);
    EXPECT_EQ(old.volumeName, "OLD");
    EXPECT_TRUE(old.mountPath && old.isMountedReadOnly);
    // Whoever looks at the disk for a moment keeps nobody from formatting it.
    std::thread viewer([file = open(("/dev/" + old.name).toUtf8().constData(), O_RDONLY | O_CLOEXEC)] {
        // The capture opens the file before the thread starts, so the disk is in use when
        // formatting begins and is let go 1.5 s later.
        std::this_thread::sleep_for(1500ms);
        close(file);
    });
    // Also joins if an assertion leaves the test early; destroying a thread that was not joined
    // would end the whole program.
    const auto hasLooked = qScopeGuard([&] { viewer.join(); });
    // The volume gets a plainer name where this one is refused, which is only known once the disk is empty.
    for (const auto& [name, expected] :
         {std::pair(u"SERIE_A"_s, u"SERIE_A"_s), std::pair(u"🎬🎬🎬🎬🎬🎬🎬🎬🎬🎬🎬"_s, u"___________"_s)}) {
        // The second name has eleven characters, but each takes two UTF-16 units. That makes 22,
        // where an exFAT label has room for 11. Every character becomes one underscore.
        EXPECT_EQ(format(medium, DriveFormat::FileSystem::exfat, name).value_or("").toStdString(), "");
        EXPECT_EQ(disks.on(disk).value(0).volumeName, expected);
    }
    const auto parts = disks.on(disk);
    ASSERT_EQ(parts.size(), 1);
    EXPECT_EQ(parts[0].fileSystem, "exfat");
    EXPECT_EQ(parts[0].partitionType, "ebd0a0a2-b9e5-4433-87c0-68b6b72699c7");
    // Nearly all of the 256 MiB; the rest goes to the partition tables and alignment.
    EXPECT_GT(parts[0].size, 250u << 20);
    EXPECT_TRUE(parts[0].mountPath);
    EXPECT_TRUE(disks.describe(disk)->diskID);
    EXPECT_EQ(disks.unmount(disk, patience), std::nullopt);
    LoopDevice::detach("/dev/" + disk);
}

TEST(LinuxDisks, LeavesADiskAloneThatTheSystemUses) {
    NEEDS_DISKS();
    const TestDrive drive;
    TestFiles::write(drive.path("C001.MOV"), "film");
    const TemporaryFolder inner;  // such a place as no drive is mounted at for people
    // The same file system now appears in a second place, which an eject must not take away.
    runTool("mount", {"--bind", drive.path(), inner.path()});
    // Declared last and so run first: the second mount is gone before its folder and the drive are
    // removed.
    const auto unmount = qScopeGuard([&] { runTool("umount", {inner.path()}); });
    LinuxDisks disks;
    const QString disk = nameOf(drive.disk());
    const auto eject = disks.eject(drive.path(), patience);
    const auto format =
        disks.format(disk, disks.medium(disk), DriveFormat::FileSystem::exfat, "NEW", patience);
    // The reason names the place that is in the way. Formatting must stop at the same point with
    // the same words.
    EXPECT_TRUE(eject.value_or("").contains(inner.path()));
    EXPECT_EQ(format, eject);
    // Read through the drive's first path, so this also shows that the eject has not unmounted it
    // halfway.
    EXPECT_EQ(TestFiles::read(drive.path("C001.MOV")), "film");
}

TEST(LinuxDisks, MountsReadOnlyWithoutWriting) {
    NEEDS_DISKS();
    const TemporaryFolder folder;
    const QString pulled = folder.path("pulled.img");
    {
        const TestDrive drive;
        TestFiles::write(drive.path("C001.MOV"), "film");
        // Brings the film into the image before it is copied from the mounted drive.
        runTool("sync", {"-f", drive.path()});
        ASSERT_TRUE(QFile::copy(drive.image(), pulled));  // its journal waits to be played back
    }
    const QByteArray before = TestFiles::read(pulled);
    const QString disk = nameOf(LoopDevice::attach(pulled));
    runTool("udevadm", {"settle"});
    LinuxDisks disks;
    // A file system such as ext4 plays its journal back even when mounted read-only, and writes to
    // the device in doing so, unless it is told not to.
    EXPECT_EQ(disks.mount(disk, true, patience).value_or(""), "");
    EXPECT_TRUE(disks.on(disk).value(0).isMountedReadOnly);
    EXPECT_EQ(disks.unmount(disk, patience).value_or(""), "");
    // Detached before the comparison, so that the image is read after the device has let go of it.
    LoopDevice::detach("/dev/" + disk);
    // Not EXPECT_EQ, which would print both images on a failure.
    EXPECT_TRUE(TestFiles::read(pulled) == before);
}

TEST(LinuxDisks, DecidesHowCardsAreMountedWhileItHoldsThem) {
    NEEDS_DISKS();
    if (!QFile::exists("/run/udev/control")) GTEST_SKIP() << "udevd is not running";
    // The rule of the package, for disk images instead of USB. Desktops mount what has this mark of UDisks2.
    QByteArray rule = TestFiles::read(u"" TEST_BIN_DIR "/../lib/udev/rules.d/81-vasterline-cards.rules"_s);
    const QByteArray usb = "SUBSYSTEMS==\"usb|firewire\"";
    // Without this check, a rule that is worded differently would pass through the replacement
    // unchanged and never apply to loop devices.
    ASSERT_TRUE(rule.contains(usb));
    // Other programs here may hold cards at the same time.
    const QByteArray sign = "vasterline-holds-cards";
    ASSERT_TRUE(rule.contains(sign));
    rule.replace(sign, sign + '-' + QByteArray::number(getpid()));
    // udev applies rules in the order of their file names, so this one runs after the 81 of the
    // package. Files below /run do not outlast a restart.
    const QString installed = "/run/udev/rules.d/82-vasterline-test.rules";
    const auto cleanUp = qScopeGuard([&] { QFile::remove(installed); });
    // The mark for desktops is set first, so that the rule after it can take it back while cards
    // are held.
    TestFiles::write(installed,
                     "KERNEL==\"loop*\", ENV{UDISKS_AUTO}=\"1\"\n" + rule.replace(usb, "KERNEL==\"loop*\""));
    std::this_thread::sleep_for(4s);  // udevd looks for new rules at most every 3 s

    const QString name = u"H%1"_s.arg(getpid());
    const TestDrive card({.name = name, .fileSystem = "exfat", .connected = false});
    LinuxDisks disks;
    // Atomic, as the watch may ask from another thread while the test reads and changes them.
    std::atomic<int> questions = 0;
    std::atomic<bool> answer = true;
    const auto watch = disks.watch({.mayMount = [&](const DiskInfo& disk) {
        // Cards of other tests are refused without being counted.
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

    // Asks UDisks2 itself for HintAuto, the property by which desktops decide whether to mount a
    // disk on their own.
    const auto desktopMounts = [&](const QString& disk) {
        auto question = QDBusMessage::createMethodCall(
            "org.freedesktop.UDisks2", "/org/freedesktop/UDisks2/block_devices/" + nameOf(disk) + "p1",
            "org.freedesktop.DBus.Properties", "Get");
        question << "org.freedesktop.UDisks2.Block"
                 << "HintAuto";
        return SystemBus::call(question, patience).arguments().value(0).value<QDBusVariant>().variant() ==
               true;
    };

    // Nobody holds cards yet: the desktop is to mount this one, and it is not left to us.
    QString disk = plugIn();
    EXPECT_TRUE(eventually([&] { return desktopMounts(disk); }, patience));
    EXPECT_FALSE(volume(disk).leftToUs);
    LoopDevice::detach(disk);

    // Holding applies to cards plugged in from now on, so the image is attached again.
    disks.holdCards(true);
    disk = plugIn();
    EXPECT_TRUE(eventually([&] { return volume(disk).leftToUs; }, patience));
    EXPECT_TRUE(eventually([&] { return volume(disk).mountPath.has_value(); }, patience));
    EXPECT_FALSE(desktopMounts(disk));
    // One question for one card, though its mount is a further change to it.
    EXPECT_EQ(questions, 1);
    LoopDevice::detach(disk);

    // The second card is held as well, but the answer is no. It brings the count to 2 and stays
    // unmounted.
    answer = false;
    disk = plugIn();
    EXPECT_TRUE(eventually([&] { return questions == 2; }, patience));
    EXPECT_FALSE(volume(disk).mountPath);
    LoopDevice::detach(disk);
}
