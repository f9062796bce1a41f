#include "Platform/Mounts.h"

#include <gtest/gtest.h>

TEST(Mounts, ReadsTheKernelsTable) {
    const auto mounts = Mounts::parse(
        "22 1 8:1 / / rw,relatime shared:1 - ext4 /dev/sda1 rw\n"
        "30 22 8:17 / /media/ann/A\\040Card ro,nosuid shared:2 master:3 - vfat /dev/sdb1 rw\n"
        "31 22 0:50 / /mnt/share rw - cifs //nas/a\\134b rw\n"
        "32 30 8:33 / /media/ann/A\\040Card rw - exfat /dev/sdc1 rw\n"
        "broken line\n");
    ASSERT_EQ(mounts.size(), 3);
    EXPECT_EQ(mounts[1].fileSystem, "smbfs");
    EXPECT_EQ(mounts[1].source, "//nas/a\\b");
    EXPECT_EQ(mounts[2], (Mount{"/media/ann/A Card", "exfat", "/dev/sdc1", 8, 33, false}));
}

TEST(Mounts, AFolderWithoutItsDriveBelongsToTheSystem) {
    EXPECT_EQ(Mounts::holding("/proc/self/status")->fileSystem, "proc");
    EXPECT_EQ(Mounts::driveRoot("/media/nobody/NotMounted/Day1"), std::nullopt);
    EXPECT_TRUE(Mounts::isExternal("/run/media/ann/A001"));
    EXPECT_FALSE(Mounts::isExternal("/"));
    EXPECT_FALSE(Mounts::isExternal("/mnt"));
}
