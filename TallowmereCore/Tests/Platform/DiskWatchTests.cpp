/*
 * Follows a DiskWatch on fake disks from its start, through a mount that fails, to the one that
 * succeeds. The callbacks write a common diary, whose order shows that the disks already there are
 * reported before the watch asks what it may mount.
 */
#include "Platform/DiskWatch.h"

#include <gtest/gtest.h>

#include "Kit/Eventually.h"
#include "Kit/FakeDisks.h"

using namespace std::chrono_literals;

TEST(DiskWatch, MountsWhatIsLeftToUsUntilItSucceeds) {
    FakeDisks disks;
    disks.add({.name = "sda1", .volumeName = "System"});
    disks.add({.name = "sdb1", .volumeName = "A001", .leftToUs = true});  // its last holder has died
    disks.add({.name = "sdc1", .volumeName = "B001", .leftToUs = true});
    // The first attempt fails with this reason. The notMounted callback then clears it, so the
    // second attempt can succeed.
    disks.setFailure("sdb1", "busy");
    std::mutex lock;
    QStringList diary;
    const auto note = [&](const QString& entry) {
        // The callbacks may come from another thread than the test's.
        const std::lock_guard guard(lock);
        diary << entry;
    };
    const auto isMounted = [](const char* name) {
        return Disks::current()->describe(name)->mountPath.has_value();
    };
    {
        const DiskWatch watch(Disks::current(),
                              {.appeared = [&](const DiskInfo& disk) { note("appeared " + disk.name); },
                               .begun = [&] { note("begun"); },
                               .mayMount =
                                   [&](const DiskInfo& disk) {
                                       note("asked " + disk.name);
                                       return disk.name == "sdb1";
                                   },
                               .notMounted =
                                   [&](const DiskInfo& disk, const QString& reason) {
                                       note(disk.name + ' ' + reason);
                                       disks.setFailure("sdb1", std::nullopt);
                                   }},
                              1ms);
        EXPECT_TRUE(eventually([&] { return isMounted("sdb1"); }));
        std::this_thread::sleep_for(700ms);  // it is mounted once only, and nobody is asked twice
    }
    // The watch is gone by now, so the diary can be read without its lock. sda1 is not left to us
    // and is never asked about; sdc1 is asked about once and refused.
    EXPECT_EQ(diary, (QStringList{"appeared sda1", "appeared sdb1", "appeared sdc1", "begun", "asked sdb1",
                                  "asked sdc1", "sdb1 busy"}));
    // One failed attempt and one that worked; none for sdc1.
    EXPECT_EQ(disks.actions(), (QStringList{"mount sdb1", "mount sdb1"}));
    EXPECT_FALSE(isMounted("sdc1"));
}
