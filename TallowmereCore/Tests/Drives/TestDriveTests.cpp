#include "Kit/TestDrive.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <QFile>

#include "Kit/Command.h"
#include "Kit/Eventually.h"
#include "Kit/LoopDevice.h"
#include "Kit/TestFiles.h"
#include "Platform/Mounts.h"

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

    const int file = open(QFile::encodeName(drive.path("DCIM/LOST.MOV")), O_WRONLY | O_CREAT, 0644);
    ASSERT_GE(file, 0);
    drive.pull();
    EXPECT_FALSE(QFile::exists(drive.path()));
    const QByteArray bytes = TestFiles::content(4096);
    EXPECT_TRUE(write(file, bytes.data(), size_t(bytes.size())) < 0 || fsync(file) != 0);
    close(file);

    drive.connect();
    auto after = TestFiles::listing(drive.path());
    after.remove("DCIM/LOST.MOV");
    EXPECT_EQ(after, before);
}

INSTANTIATE_TEST_SUITE_P(FileSystems, TestDriveTests, testing::Values("ext4", "exfat"),
                         [](const auto& info) { return std::string(info.param); });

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
    EXPECT_TRUE(eventually([&] { return !QFile::exists(card.path()); }));
}

TEST(TestDrive, EveryFormatIsRecognised) {
    NEEDS_DISKS();
    for (const char* format : {"ext4", "exfat", "vfat"}) {
        const TestDrive card({.name = "C003", .fileSystem = format, .connected = false});
        const QString disk = LoopDevice::attach(card.image());
        EXPECT_EQ(runTool("blkid", {"-p", "-o", "value", "-s", "TYPE", disk + "p1"}).trimmed(), format);
        LoopDevice::detach(disk);
    }
}
