/*
 * Checks what a volume provider says about mounted volumes: their name, sizes, the identity of the
 * drives behind them, and which ones it leaves out. Tests that mount a TestDrive begin with
 * NEEDS_DISKS; two of them lay FakeDisks over the facts about the devices. They keep one provider
 * while the disks change, so its answers must follow the changes.
 */
#include "Volumes/SystemVolumeProvider.h"

#include <gtest/gtest.h>

#include "Kit/Eventually.h"
#include "Kit/FakeDisks.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"

TEST(SystemVolumeProvider, DescribesADriveAndACard) {
    NEEDS_DISKS();
    SystemVolumeProvider provider;
    for (const QString fileSystem : {"ext4", "exfat"}) {
        TestDrive drive({.name = "A 001", .fileSystem = fileSystem});
        TestFiles::make(drive.path(), {{"DCIM/C001.MOV", 1000}});
        const auto volume = provider.volumeFor(drive.path("DCIM/C001.MOV"));
        ASSERT_TRUE(volume);
        EXPECT_EQ(volume->mountPath, drive.path());
        EXPECT_EQ(volume->name, "A 001");
        EXPECT_EQ(volume->fileSystem, fileSystem);
        EXPECT_EQ("/dev/" + volume->bsdName.value(), drive.partition());
        EXPECT_EQ("/dev/" + volume->physicalDisks.value(0), drive.disk());
        EXPECT_EQ(volume->physicalIdentity, "image:" + drive.image());
        EXPECT_EQ(volume->diskImagePath, drive.image());
        EXPECT_TRUE(volume->isDiskImage && !volume->isInternal && !volume->isReadOnly);
        EXPECT_GT(volume->available, 0u);
        EXPECT_GT(volume->capacity, volume->available);
        EXPECT_TRUE(provider.mountedVolumes().contains(*volume));

        // Plugged in again, it is the same volume, whatever the kernel calls it.
        const auto uuid = volume->uuid;
        ASSERT_TRUE(uuid);
        drive.eject();
        EXPECT_EQ(provider.info(drive.path()), std::nullopt);
        // A second drive connected while the first is away may take its device name, so the first
        // can come back under another one.
        const TestDrive other;
        drive.connect();
        EXPECT_EQ(provider.info(drive.path())->uuid, uuid);
    }
}

TEST(SystemVolumeProvider, ListsTheSystemsDiskButNotItsInnerMounts) {
    const auto volumes = SystemVolumeProvider().mountedVolumes();
    ASSERT_FALSE(volumes.isEmpty());
    EXPECT_TRUE(volumes.first().isRootFileSystem);
    for (const VolumeInfo& volume : volumes) EXPECT_FALSE(volume.mountPath.startsWith("/proc"));
    // Nothing is mounted there, and the root file system, though every path begins with its path,
    // must not be given instead.
    EXPECT_EQ(SystemVolumeProvider().volumeFor("/media/nobody/NotThere/file"), std::nullopt);
}

TEST(SystemVolumeProvider, NamesTheDrivesBehindAVolumeByWhatStaysWithThem) {
    NEEDS_DISKS();
    const TestDrive drive;
    const QString device = drive.partition().section('/', -1);
    FakeDisks disks;
    SystemVolumeProvider provider;
    quint64 medium = 0;
    // Each call describes the partition anew with the next medium number, 1, 2 and so on, so the
    // provider meets changed facts under an unchanged device name.
    const auto identity = [&](const QStringList& physicalDisks) {
        disks.add({.name = device, .physicalDisks = physicalDisks, .medium = ++medium, .isInternal = true});
        return provider.info(drive.path())->physicalIdentity;
    };
    // The table IDs run against the device names: sda has TABLE2 and sdb has TABLE1. In the order
    // of names the result for both would begin with TABLE2, but TABLE1 is expected first.
    disks.add({.name = "sda", .busProtocol = "USB", .diskID = "TABLE2", .serial = "SERIAL"});
    disks.add({.name = "sdb", .diskID = "TABLE1"});
    disks.add({.name = "sdc"});
    disks.add({.name = "sdd"});
    EXPECT_EQ(identity({"sda"}), "disk:TABLE2|serial:SERIAL");
    // After a new start the same two drives may have each other's name.
    EXPECT_EQ(identity({"sda", "sdb"}), "disk:TABLE1+disk:TABLE2|serial:SERIAL");
    // What cannot be told apart is one drive, and never a network share.
    EXPECT_EQ(identity({"sdc"}), "disk:");
    EXPECT_EQ(identity({"sdd"}), "disk:");

    disks.add({.name = "loop7", .imagePath = "/images/a.img"});
    EXPECT_EQ(identity({"loop7"}), "image:/images/a.img");
    // The partition was added as internal, but the disk image behind it decides.
    EXPECT_FALSE(provider.info(drive.path())->isInternal);
}

TEST(SystemVolumeProvider, LeavesOutAVolumeThatDoesNotAnswer) {
    NEEDS_DISKS();
    const TestDrive drive;
    const QString device = drive.partition().section('/', -1);
    FakeDisks disks;
    disks.add({.name = device, .physicalDisks = {"sda"}});
    disks.add({.name = "sda"});
    disks.hang(device);
    // Static, because a message handler is a plain function pointer and its lambda can capture
    // nothing.
    static QStringList warnings;
    const auto handler = qInstallMessageHandler(
        [](QtMsgType, const QMessageLogContext&, const QString& text) { warnings << text; });
    SystemVolumeProvider provider;
    const auto briefly = std::chrono::milliseconds(100);
    EXPECT_EQ(provider.infoWithTimeout(drive.path(), briefly), std::nullopt);
    EXPECT_EQ(provider.infoWithTimeout(drive.path(), briefly), std::nullopt);
    qInstallMessageHandler(handler);
    EXPECT_EQ(warnings, QStringList("Vasterline: volume " + drive.path() + " does not answer, skipped"));
    // Two calls, but one question at most: the second must not leave another one hanging beside
    // the first.
    EXPECT_LE(disks.questions(), 1);

    // Being skipped is not final: once the disk answers, the same provider gives the volume again.
    disks.answer();
    EXPECT_TRUE(eventually(
        [&] { return provider.infoWithTimeout(drive.path(), std::chrono::seconds(2)).has_value(); }));
}
