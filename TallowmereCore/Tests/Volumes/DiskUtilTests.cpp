/*
 * Checks how partition names lead to their disk, and when DiskCache asks the system again or
 * answers from memory. FakeDisks plays the system: it counts the questions and can let a disk
 * hang. The counts add up over a whole test, so each expected number includes the questions before
 * it.
 */
#include "Volumes/DiskUtil.h"

#include <gtest/gtest.h>

#include "Kit/Eventually.h"
#include "Kit/FakeDisks.h"

using namespace std::chrono_literals;

TEST(DiskUtil, NamesTheWholeDisk) {
    // Just the last partition part is cut off, so disk3s1s1 gives disk3s1. It needs a digit before
    // its p or s, which is why disks2 stays whole, and a name with a path is left as it is.
    const QMap<QString, QString> names{
        {"sdb1", "sdb"},        {"sdaa12", "sdaa"},         {"nvme0n1p2", "nvme0n1"},
        {"nvme0n1", "nvme0n1"}, {"mmcblk0p1", "mmcblk0"},   {"loop0p1", "loop0"},
        {"loop10", "loop10"},   {"dm-0", "dm-0"},           {"disk4s1", "disk4"},
        {"disk10s2", "disk10"}, {"disk3s1s1", "disk3s1"},   {"disk4", "disk4"},
        {"disks2", "disks2"},   {"/dev/sdb1", "/dev/sdb1"}, {"/dev/disk4s1", "/dev/disk4s1"}};
    for (auto name = names.begin(); name != names.end(); ++name)
        EXPECT_EQ(DiskUtil::wholeDisk(name.key()), name.value());
}

TEST(DiskUtil, AsksOnceForTheSameMedium) {
    FakeDisks disks;
    disks.add({.name = "sdb1", .medium = 1, .volumeName = "A001"});
    DiskCache cache;
    EXPECT_EQ(cache.info("sdb1")->volumeName, "A001");
    EXPECT_EQ(cache.info("sdb1")->volumeName, "A001");
    EXPECT_EQ(disks.questions(), 1);
    cache.forget("sdb1");
    EXPECT_TRUE(cache.info("sdb1"));
    EXPECT_EQ(disks.questions(), 2);

    // The next card in the same reader must never pass for the last one.
    disks.add({.name = "sdb1", .medium = 2, .volumeName = "A002"});
    // Nobody called forget() here: the changed medium alone must make the cache ask again.
    EXPECT_EQ(cache.info("sdb1")->volumeName, "A002");
    disks.remove("sdb1");
    EXPECT_EQ(cache.info("sdb1"), std::nullopt);
}

TEST(DiskUtil, LeavesADiskAloneThatDoesNotAnswer) {
    FakeDisks disks;
    disks.add({.name = "sdb1", .medium = 1, .volumeName = "A001"});
    disks.add({.name = "sdc1", .medium = 2});
    // With fresh at 0 a known answer is out of date at once, so each call would ask again if the
    // disk were not hanging.
    DiskCache cache({.answer = 50ms, .fresh = 0s});
    EXPECT_TRUE(cache.info("sdb1"));
    disks.hang("sdb1");
    disks.hang("sdc1");
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(cache.info("sdb1")->volumeName, "A001");  // what was known stays
        EXPECT_EQ(cache.info("sdc1"), std::nullopt);
    }
    // One question while all was well, then one for each hanging disk. The later rounds must not
    // add more, or hung questions would pile up.
    EXPECT_EQ(disks.questions(), 3);
    disks.answer();
    // The late answer of a hung question still has to arrive, if not at once.
    EXPECT_TRUE(eventually([&] { return cache.info("sdc1").has_value(); }));
}

TEST(DiskUtil, ForgetsADiskWithItsPartitions) {
    FakeDisks disks;
    for (const char* name : {"sdb", "sdb1", "sdc1"}) disks.add({.name = name});
    DiskCache cache;
    const auto ask = [&] {
        for (const char* name : {"sdb", "sdb1", "sdc1"}) EXPECT_TRUE(cache.info(name));
        return disks.questions();
    };
    EXPECT_EQ(ask(), 3);
    cache.forget("sdb");
    // sdb and its partition sdb1 are asked again, 3 + 2 = 5, while sdc1 still comes from memory.
    EXPECT_EQ(ask(), 5);
}
