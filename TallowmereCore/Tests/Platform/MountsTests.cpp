/*
 * Feeds lines in the format of the kernel's mountinfo to Mounts::parse and checks the mounts that
 * come out, then what other functions conclude from such a mount: the time zone of its file dates
 * and whether it hides read errors. The last test needs no table of its own and asks about paths
 * of the running system instead.
 */
#include "Platform/Mounts.h"

#include <gtest/gtest.h>

TEST(Mounts, ReadsTheKernelsTable) {
    // Five lines give three mounts. The exfat card is mounted later at the same path as the vfat
    // one and hides it, and the broken line is skipped. Octal escapes are decoded: \040 is a space
    // and \134 a backslash.
    const auto mounts = Mounts::parse(
        "22 1 8:1 / / rw,relatime shared:1 - ext4 /dev/sda1 rw\n"
        "30 22 8:17 / /media/ann/A\\040Card ro,nosuid shared:2 master:3 - vfat /dev/sdb1 rw\n"
        "31 22 0:50 / /mnt/share rw - cifs //nas/a\\134b rw\n"
        "32 30 8:33 / /media/ann/A\\040Card rw - exfat /dev/sdc1 rw\n"
        "broken line\n");
    ASSERT_EQ(mounts.size(), 3);
    EXPECT_EQ(mounts[1].fileSystem, "smbfs");
    EXPECT_EQ(mounts[1].source, "//nas/a\\b");
    EXPECT_EQ(mounts[2], (Mount{"/media/ann/A Card", "exfat", "/dev/sdc1", 8, 33, false, false, 0}));
}

TEST(Mounts, TellInWhichTimeZoneFileDatesAreShown) {
    const QTimeZone own = QTimeZone::systemTimeZone();
    const struct {
        const char* mount;
        QTimeZone zone;
    } cases[] = {
        {"exfat /dev/sdb1 rw,iocharset=utf8", QTimeZone::utc()},
        {"exfat /dev/sdb1 rw,time_offset=120", QTimeZone(7200)},
        {"exfat /dev/sdb1 rw,sys_tz", QTimeZone(-3600)},
        {"vfat /dev/sdb1 rw,codepage=437", QTimeZone(-3600)},  // the kernel's own
        {"vfat /dev/sdb1 rw,tz=UTC", QTimeZone::utc()},
        {"vfat /dev/sdb1 rw,time_offset=-330", QTimeZone(-19800)},
        {"fuseblk /dev/sdb1 rw", own},
        {"fuse.exfat /dev/sdb1 rw", own},
        {"ext4 /dev/sdb1 rw", own},
    };
    const QDateTime noon({2026, 7, 1}, {12, 0}, Qt::UTC);
    for (const auto& test : cases) {
        // The -60 takes the place of the kernel's own time zone, in minutes, and so appears above
        // as -3600 seconds. A time_offset in the options is in minutes too: 120 gives 7200
        // seconds.
        const auto mounts =
            Mounts::parse(QByteArray("30 22 8:17 / /media/A rw shared:2 - ") + test.mount, -60);
        ASSERT_EQ(mounts.size(), 1);
        EXPECT_EQ(Mounts::fileDateZone(mounts[0]).offsetFromUtc(noon), test.zone.offsetFromUtc(noon))
            << test.mount;
    }
}

TEST(Mounts, KnowWhereAFailedReadPassesForBytes) {
    const std::pair<const char*, bool> cases[] = {
        {"fuse.exfat /dev/sdb1 rw", true},
        {"fuse.exfat /dev/loop7p1 rw", false},
        {"exfat /dev/sdb1 rw", false},
        {"fuse.ntfs /dev/sdb1 rw", false},
    };
    // value(0) gives an empty Mount if the line could not be parsed, so a parsing error fails the
    // check instead of crashing the test.
    for (const auto& [mount, hides] : cases)
        EXPECT_EQ(Mounts::hidesReadErrors(
                      Mounts::parse(QByteArray("30 22 8:17 / /media/A rw shared:2 - ") + mount).value(0)),
                  hides)
            << mount;
}

TEST(Mounts, AFolderWithoutItsDriveBelongsToTheSystem) {
    EXPECT_EQ(Mounts::holding("/proc/self/status")->fileSystem, "proc");
    EXPECT_EQ(Mounts::driveRoot("/media/nobody/NotMounted/Day1"), std::nullopt);
    EXPECT_TRUE(Mounts::isExternal("/run/media/ann/A001"));
    EXPECT_FALSE(Mounts::isExternal("/"));
    EXPECT_FALSE(Mounts::isExternal("/mnt"));
}
