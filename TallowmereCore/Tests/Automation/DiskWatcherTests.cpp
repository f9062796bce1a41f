/*
 * Checks how disks that appear are told apart from drives, mounted read-only, and reported. The
 * tests put disks into a fake system, and the fixture writes down every event of the watcher as a
 * short text such as "mounted sdb1 read-only", which the tests then wait for. Disks added before
 * the start are reported as a list of their own, later ones one by one. The calls that change how
 * a card is mounted lead to further events, so each test waits for one before it goes on.
 */
#include "Automation/DiskWatcher.h"

#include <gtest/gtest.h>

#include "Kit/Eventually.h"
#include "Kit/FakeDisks.h"

namespace {

constexpr quint64 GB = 1'000'000'000;

// Passes for a card in every respect, so a test changes only what it is about. The whole disk is
// the name without its last character, sdb for sdb1, so the names need a partition of one digit.
// All cards share one volume id; the medium tells apart two that come under the same name.
DiskInfo card(const QString& name, quint64 medium = 1) {
    return {.name = name,
            .wholeDisk = name.chopped(1),
            .medium = medium,
            .size = 64 * GB,
            .isRemovable = true,
            .busProtocol = u"USB"_s,
            .fileSystem = u"exfat"_s,
            .volumeName = u"A001"_s,
            .volumeUUID = u"CARD"_s};
}

// What a watcher tells, in words.
class DiskWatcherTest : public testing::Test {
protected:
    FakeDisks disks;
    DiskWatcher watcher;

    void start() {
        const auto note = [this](const QString& event) {
            // Takes the word by value, as the inner function is called long after note has
            // returned.
            return [this, event](const DiskInfo& disk) {
                add(event + u' ' + disk.name + (disk.isMountedReadOnly ? u" read-only"_s : QString()));
            };
        };
        watcher.start(
            {.begun =
                 [this](const QList<DiskInfo>& mounted) {
                     for (const DiskInfo& disk : mounted) add(u"before "_s + disk.name);
                 },
             .mounted = note(u"mounted"_s),
             .unmounted = note(u"unmounted"_s),
             .gone = note(u"gone"_s),
             .heldBack = [this](const DiskInfo& disk,
                                const QString& why) { add(u"held back "_s + disk.name + u": "_s + why); }});
    }

    // Events can come from another thread than the one that asks for them, hence the lock here and
    // in count.
    void add(const QString& entry) {
        const std::lock_guard guard(lock);
        entries << entry;
    }
    qsizetype count(const QString& entry) {
        const std::lock_guard guard(lock);
        return entries.count(entry);
    }
    // Entries are never removed, so this is true at once for an event that was seen before. A test
    // that waits for a repeated event has to count.
    bool tells(const QString& entry) {
        return eventually([&] { return count(entry) > 0; });
    }

private:
    std::mutex lock;
    QStringList entries;
};

TEST(DiskWatcher, KnowsWhatLooksLikeACard) {
    // Each case changes a fresh card. Both limits are inclusive: 4000 GB is still a card and one
    // byte more is not, and without a removable medium the same goes for 1100 GB. A built-in disk
    // is none, except in a Secure Digital slot.
    const struct {
        const char* what;
        std::function<void(DiskInfo&)> change;
        bool isCard;
    } cases[] = {
        {"a card in a reader", [](DiskInfo&) {}, true},
        {"capitals", [](DiskInfo& disk) { disk.fileSystem = u"ExFAT"_s; }, true},
        {"ext4", [](DiskInfo& disk) { disk.fileSystem = u"ext4"_s; }, false},
        {"nothing on it", [](DiskInfo& disk) { disk.fileSystem.reset(); }, false},
        {"an image", [](DiskInfo& disk) { disk.busProtocol = u"Disk Image"_s; }, false},
        {"a large card", [](DiskInfo& disk) { disk.size = 4000 * GB; }, true},
        {"too large", [](DiskInfo& disk) { disk.size = 4000 * GB + 1; }, false},
        {"an SSD", [](DiskInfo& disk) { disk.isRemovable = false, disk.size = 1100 * GB; }, true},
        {"a drive", [](DiskInfo& disk) { disk.isRemovable = false, disk.size = 1100 * GB + 1; }, false},
        {"built in", [](DiskInfo& disk) { disk.isRemovable = false, disk.isInternal = true; }, false},
        {"the computer's slot",
         [](DiskInfo& disk) {
             disk.isRemovable = false, disk.isInternal = true, disk.busProtocol = u"Secure Digital"_s;
         },
         true},
    };
    for (const auto& [what, change, isCard] : cases) {
        DiskInfo disk = card(u"sdb1"_s);
        change(disk);
        EXPECT_EQ(DiskWatcher::looksLikeCard(disk), isCard) << what;
    }
}

TEST_F(DiskWatcherTest, MountsCardsReadOnly) {
    DiskInfo before = card(u"sda1"_s);
    before.mountPath = u"/media/OLD"_s;
    disks.add(before);
    start();
    EXPECT_TRUE(tells(u"before sda1"_s));
    EXPECT_TRUE(watcher.wasMountedBeforeStart(before));

    disks.offer(card(u"sdb1"_s));
    EXPECT_TRUE(tells(u"mounted sdb1 read-only"_s));
    // It was no card after all. With a switch that protects it, it comes back read-only, and stays so.
    watcher.remountWritable(card(u"sdb1"_s));
    EXPECT_TRUE(tells(u"mounted sdb1"_s));
    watcher.remountWritable(card(u"sdb1"_s));
    // The second call must not take the volume away again, so there is one unmount after two
    // calls.
    EXPECT_EQ(disks.actions().count(u"unmount sdb1"_s), 1);

    // This is the id of every card here, so sdc1 is protected as well and is mounted writable.
    watcher.setProtectedVolumes({u"CARD"_s});
    disks.offer(card(u"sdc1"_s));
    EXPECT_TRUE(tells(u"mounted sdc1"_s));
    watcher.setProtectedVolumes({});
    // The protection was lifted first, so only this switch can explain why sdd1 is writable.
    watcher.setEnabledReadOnlyMount(false);
    disks.offer(card(u"sdd1"_s));
    EXPECT_TRUE(tells(u"mounted sdd1"_s));
    EXPECT_EQ(disks.actions().last(), u"mount sdd1"_s);
    EXPECT_EQ(count(u"mounted sda1"_s), 0);
}

TEST_F(DiskWatcherTest, HoldsACardBackUntilTheUserWantsIt) {
    start();
    disks.setFailure(u"sdb1"_s, u"damaged"_s);
    disks.offer(card(u"sdb1"_s));
    EXPECT_TRUE(tells(u"held back sdb1: damaged"_s));

    // The failure has to go first, or mounting it normally would meet it again.
    disks.setFailure(u"sdb1"_s, std::nullopt);
    watcher.mountNormally(u"sdb1"_s);
    EXPECT_TRUE(tells(u"mounted sdb1"_s));
    EXPECT_TRUE(watcher.isLeftWritable(card(u"sdb1"_s)));

    // The next card gets the same name.
    disks.remove(u"sdb1"_s);
    EXPECT_TRUE(tells(u"gone sdb1"_s));
    // Name and volume id are those of the card before, and only the medium is new. The user's
    // choice was for the old card, so this one is mounted read-only again.
    disks.offer(card(u"sdb1"_s, 2));
    EXPECT_TRUE(tells(u"mounted sdb1 read-only"_s));
    EXPECT_FALSE(watcher.isLeftWritable(card(u"sdb1"_s, 2)));
}

TEST_F(DiskWatcherTest, LeavesACardWritableThatIsInUse) {
    start();
    DiskInfo disk = card(u"sdb1"_s);
    disk.mountPath = u"/media/A001"_s;
    disks.add(disk);
    EXPECT_TRUE(tells(u"mounted sdb1"_s));
    disks.setFailure(u"sdb1"_s, u"busy"_s);
    watcher.remountReadOnly(disk);
    // The first of the two is from the card's arrival. The second shows that the watcher has
    // reported the card again, still writable, after it could not be unmounted.
    EXPECT_TRUE(eventually([&] { return count(u"mounted sdb1"_s) == 2; }));
    EXPECT_TRUE(watcher.isLeftWritable(disk));

    disks.setFailure(u"sdb1"_s, std::nullopt);
    // Having been left writable doesn't bar the card from a further attempt.
    watcher.remountReadOnly(disk);
    EXPECT_TRUE(tells(u"mounted sdb1 read-only"_s));
}

}  // namespace
