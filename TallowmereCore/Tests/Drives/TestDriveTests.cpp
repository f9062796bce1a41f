/*
 * Tests the test drives themselves, as other tests rely on them to behave like real ones. They are
 * ejected, pulled during a write and connected again, and their files have to survive it. Further
 * tests give two drives the same volume ID, mount one through the desktop, and ask blkid whether
 * each image has the file system it claims.
 */
#include "Kit/TestDrive.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <QFile>

#include "Kit/Command.h"
#include "Kit/Eventually.h"
#include "Kit/LoopDevice.h"
#include "Kit/TestFiles.h"
#include "Kit/UsbDisks.h"
#include "Platform/Mounts.h"
#include "Volumes/SystemVolumeProvider.h"

class TestDriveTests : public testing::TestWithParam<const char*> {};

TEST_P(TestDriveTests, KeepsItsFilesWhenItIsPulledAndConnectedAgain) {
    NEEDS_DISKS();
    TestDrive drive({.name = "A001", .fileSystem = GetParam()});
    EXPECT_EQ(Mounts::driveRoot(drive.path("DCIM")), drive.path());
    TestFiles::make(drive.path(), {{"DCIM/A001C001.MOV", 5'000'000}});
    const auto before = TestFiles::listing(drive.path());
    drive.eject();
    EXPECT_FALSE(QFile::exists(drive.path()));
    drive.connect();

    // Opened before the drive is pulled, so that the write below goes to a disk that is gone.
    const int file = open(QFile::encodeName(drive.path("DCIM/LOST.MOV")), O_WRONLY | O_CREAT, 0644);
    ASSERT_GE(file, 0);
    drive.pull();
    EXPECT_FALSE(QFile::exists(drive.path()));
    const QByteArray bytes = TestFiles::content(4096);
    // The write may succeed because it only reaches the cache. The error then comes from fsync, so
    // either of them will do.
    EXPECT_TRUE(write(file, bytes.data(), size_t(bytes.size())) < 0 || fsync(file) != 0);
    close(file);

    drive.connect();
    auto after = TestFiles::listing(drive.path());
    // Whether this file survived the pull is left open, and removing a missing key does no harm.
    after.remove("DCIM/LOST.MOV");
    EXPECT_EQ(after, before);
}

INSTANTIATE_TEST_SUITE_P(FileSystems, TestDriveTests, testing::Values("ext4", "exfat"),
                         [](const auto& info) { return std::string(info.param); });

TEST(TestDrive, CanHaveATwin) {
    NEEDS_DISKS();
    const UsbDisks usb;
    SystemVolumeProvider volumes;
    for (const char* format : {"ext4", "exfat"}) {
        const TestDrive::Options options{
            .name = "FILM", .fileSystem = format, .volumeID = 0x1a2b3c4d, .tableID = 0xa, .serial = "DOCK"};
        TestDrive::Options another = options;
        // Only the number of the partition table differs. It has to tell the twins apart, as the
        // UUID is the same: 0xa becomes 0000000A in the identity, and 0xb becomes 0000000B.
        another.tableID = 0xb;
        const TestDrive drive(options), twin(another);
        const auto one = volumes.info(drive.path()), other = volumes.info(twin.path());
        ASSERT_TRUE(one && other);
        EXPECT_TRUE(one->uuid && one->uuid == other->uuid);
        EXPECT_EQ(one->physicalIdentity, "disk:0000000A|serial:DOCK");
        EXPECT_EQ(other->physicalIdentity, "disk:0000000B|serial:DOCK");

        // Without a partition table, the UUID takes the place of its number.
        another.tableID = TestDrive::Options::noTable;
        const TestDrive plain(another);
        EXPECT_EQ(volumes.info(plain.path())->physicalIdentity, "disk:" + *one->uuid + "|serial:DOCK");
    }
}

TEST(TestDrive, ComesAndGoesThroughTheDesktop) {
    NEEDS_DISKS();
    TestDrive card({.name = "B002", .fileSystem = "exfat", .byDesktop = true});
    EXPECT_TRUE(card.path().startsWith("/media/")) << card.path().toStdString();
    EXPECT_EQ(Mounts::driveRoot(card.path()), card.path());
    TestFiles::write(card.path("CLIP.MOV"), "film");
    card.eject();
    card.connect();
    EXPECT_TRUE(QFile::exists(card.path("CLIP.MOV")));
    card.pull();
    // The desktop removes the folder a little later, so this has to wait.
    EXPECT_TRUE(eventually([&] { return !QFile::exists(card.path()); }));
}

TEST(TestDrive, EveryFormatIsRecognised) {
    NEEDS_DISKS();
    for (const char* format : {"ext4", "exfat", "vfat"}) {
        // Left unconnected, so that the image can be attached by hand and probed without being
        // mounted.
        const TestDrive card({.name = "C003", .fileSystem = format, .connected = false});
        const QString disk = LoopDevice::attach(card.image());
        EXPECT_EQ(runTool("blkid", {"-p", "-o", "value", "-s", "TYPE", disk + "p1"}).trimmed(), format);
        LoopDevice::detach(disk);
    }
}
