/*
 * Changes the volumes and disks that the system seems to have and looks at how the drive list
 * follows: when a drive is dropped, which ones are offered and how many cards still fit.
 * Refreshing is asynchronous, so refresh() waits until its own change has arrived. The list
 * tolerates a missing drive for a number of refreshes, which is why the count of refresh() calls
 * matters in the tests.
 */
#include "Model/DriveList.h"

#include <gtest/gtest.h>

#include "Kit/Eventually.h"
#include "Kit/FakeDisks.h"
#include "Kit/TestQueue.h"
#include "Model/CardRecords.h"

namespace {

class DriveListTests : public testing::Test {
protected:
    DriveListTests() {
        queue.context->setTreatDiskImagesAsSeparateDevices(true);
        QObject::connect(&drives, &Observable::changed, [this] { ++changes; });
    }

    VolumeInfo drive(const QString& name, quint64 available = 100) {
        const VolumeInfo volume{.mountPath = queue.folder.path(name),
                                .name = name,
                                .uuid = name,
                                .bsdName = "loop-" + name,
                                .isDiskImage = true,
                                .available = available};
        queue.volumes->set(volume);
        return volume;
    }
    // Two drives always take part, so that the end of a refresh can be seen.
    void refresh() {
        // A value the list cannot have yet. Once it shows up there, the volumes read in this round
        // have been taken over, and the tests may look at the other drives.
        queue.drive.available += 1;
        queue.volumes->set(queue.drive);
        drives.refreshVolumes();
        ASSERT_TRUE(happens([&] {
            const auto found = drives.volume(*queue.drive.uuid);
            return found && found->available == queue.drive.available;
        }));
    }

    // Declared before the queue and the list, so it is there before they are built and outlives
    // them.
    const FakeDisks disks;
    TestQueue queue;
    DriveList drives{queue.controller};
    int changes = 0;
};

}  // namespace

TEST_F(DriveListTests, KeepsADriveThatIsMissingForAMoment) {
    const VolumeInfo one = drive("ONE");
    refresh();
    queue.volumes->remove(one.mountPath);
    // Two rounds without the drive are tolerated. The third, further down, removes it from the
    // volumes and the backup candidates together.
    refresh();
    refresh();
    EXPECT_TRUE(drives.volume("ONE"));
    EXPECT_TRUE(drives.backupCandidates().contains("ONE"));
    refresh();
    EXPECT_FALSE(drives.volume("ONE"));
    EXPECT_FALSE(drives.backupCandidates().contains("ONE"));
}

TEST_F(DriveListTests, KeepsADriveThatIsTooBusyToAnswer) {
    const VolumeInfo one = drive("ONE");
    refresh();
    queue.volumes->remove(one.mountPath);
    FakeDisks mounted;
    mounted.add({.name = "loop-ONE", .volumeUUID = "ONE", .mountPath = one.mountPath});
    // One round more than a missing drive survives. It stays because the disks still show it
    // mounted at the same path, and it is listed as busy instead.
    for (int i = 0; i < 4; ++i) refresh();
    EXPECT_EQ(drives.busyDrives(), QSet<QString>{one.mountPath});
    EXPECT_TRUE(drives.volume("ONE"));
}

TEST_F(DriveListTests, NoticesAnotherCardInTheSameReader) {
    VolumeInfo card = drive("CARD");
    refresh();
    // The mount path stays the same and only the UUID changes. The old card goes with the first
    // refresh, without the patience shown to a missing drive.
    card.uuid = "OTHER";
    queue.volumes->set(card);
    refresh();
    EXPECT_FALSE(drives.volume("CARD"));
    EXPECT_TRUE(drives.cardInserted({.cardVolumeUUID = "OTHER"}));
    EXPECT_FALSE(drives.cardInserted({}));
}

TEST_F(DriveListTests, AnEjectedDriveIsGoneAtOnce) {
    const VolumeInfo one = drive("ONE");
    refresh();
    // Not waited for: its result can arrive after forget() and must not bring ONE back.
    drives.refreshVolumes();  // still lists it
    queue.volumes->remove(one.mountPath);
    drives.forget(one.mountPath);
    EXPECT_FALSE(drives.volume("ONE"));
    refresh();
    EXPECT_FALSE(drives.volume("ONE"));
}

TEST_F(DriveListTests, OffersDrivesThatNobodyUses) {
    drive("ONE");
    drive("TWO");
    drive("A001");
    refresh();
    EXPECT_EQ(drives.otherDrives().size(), 3);
    // Of the three, A001 now drops out as a queued card and TWO as a destination, which leaves
    // ONE.
    queue.add({.name = "A001"});
    queue.context->projects->mutate(queue.project.id,
                                    [](Project& project) { project.destinations = {{.volumeUUID = "TWO"}}; });
    ASSERT_EQ(drives.otherDrives().size(), 1);
    EXPECT_EQ(drives.otherDrives().first().name, "ONE");
    // It may be a slow card.
    const CardSight unread{.volumeUUID = "ONE", .name = "ONE"};
    queue.context->history->seen.see(unread);
    EXPECT_TRUE(drives.otherDrives().isEmpty());
    // Whoever knows better does not have to wait until it is read.
    queue.context->history->seen.leaveOut(unread.id, CardRecords::today());
    EXPECT_EQ(drives.otherDrives().size(), 1);
}

TEST_F(DriveListTests, EstimatesHowManyCardsFit) {
    constexpr quint64 GB = 1'000'000'000;
    const VolumeInfo volume{.available = 30 * GB};
    EXPECT_EQ(drives.cardsLeft(volume), std::nullopt);
    // The empty card does not count: 2 and 4 GB average 3 GB, and 30 GB hold 10 of them. With the
    // zero the average would be 2 GB and the answer 15. Without any cards, as above, there is no
    // estimate at all.
    for (const quint64 size : {0, 2, 4})
        queue.context->history->upsert({.projectID = queue.project.id, .totalBytes = size * GB});
    EXPECT_EQ(drives.cardsLeft(volume), 10);
}
