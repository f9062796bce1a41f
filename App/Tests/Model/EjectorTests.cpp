/*
 * Asks ejectBlocker() why a volume has to stay and sends real requests to fake disks that record
 * what is done. A volume can be held by a card being copied, by an open DriveWriter or by a device
 * test, also through another volume on the same physical disk. A refused request leaves the
 * blocker's sentence as the message and never reaches the disks. Otherwise the disks' answer
 * decides about the message and about a card that was waiting.
 */
#include "Model/Ejector.h"

#include <gtest/gtest.h>

#include "Design/Fmt.h"
#include "Kit/Eventually.h"
#include "Kit/FakeDisks.h"
#include "Kit/TestQueue.h"
#include "Model/BackgroundWork.h"
#include "Platform/DriveWriter.h"

namespace {

class EjectorTests : public testing::Test {
protected:
    EjectorTests() {
        // The body runs after all members are built, so card can be used here although it is
        // declared last.
        disks.add({.name = "sda1", .mountPath = queue.drive.mountPath});
        disks.add({.name = "sdb1", .mountPath = card.mountPath});
    }

    void stage(const CardItemPtr& item, PipelineStage stage) {
        item->change([&](CardState& state) { state.stage = stage; });
    }
    // Returns when nothing is being ejected any more, so that message and disk actions can be read
    // right away.
    void eject(const VolumeInfo& volume) {
        ejector.requestEject(volume);
        ASSERT_TRUE(happens([&] { return ejector.ejecting().isEmpty(); }));
    }

    FakeDisks disks;
    TestQueue queue;
    DriveList drives{queue.controller};
    AppMessage message;
    BackgroundWork work;
    // Replaces the real device test: it lasts until it is cancelled and then has no outcome, so a
    // test decides itself how long the drive is busy.
    DeviceTestModel test{queue.controller, drives, work,
                         [](const DeviceTest::Target&, const CancelToken& cancel, const auto&) {
                             eventually([&] { return cancel.isCancelled(); });
                             return std::optional<DeviceTest::Outcome>();
                         }};
    Ejector ejector{queue.controller, drives, message, test};
    const VolumeInfo card{.mountPath = queue.folder.path("A001"), .name = "A001"};
};

}  // namespace

TEST_F(EjectorTests, NothingIsEjectedThatACopyNeeds) {
    const CardItemPtr item = queue.add({.name = "A001"});
    const VolumeInfo shelf{.mountPath = "/media/SHELF", .name = "SHELF", .uuid = "SHELF"};
    queue.context->projects->mutate(
        queue.project.id, [](Project& project) { project.destinations = {{.volumeUUID = "SHELF"}}; });
    // A card that only waits holds neither itself nor a destination. Both are blocked once it is
    // copying.
    EXPECT_FALSE(ejector.ejectBlocker(card));
    EXPECT_FALSE(ejector.ejectBlocker(shelf));

    stage(item, PipelineStage::copying);
    EXPECT_EQ(ejector.ejectBlocker(card), ui("„A001“ wird gerade kopiert. Erst nach dem Ende auswerfen.",
                                             "“A001” is being copied. Eject it when the copy is finished."));
    EXPECT_TRUE(ejector.ejectBlocker(shelf));
    // The project may have been changed while the card is copied.
    queue.context->projects->setActive(queue.context->projects->newProject("Next").id);
    // SHELF was held as a destination of the active project. It is free once another one is
    // active, although A001 is still being copied, while the queue's drive is held.
    EXPECT_FALSE(ejector.ejectBlocker(shelf));
    EXPECT_TRUE(ejector.ejectBlocker(queue.drive));
    eject(queue.drive);
    EXPECT_EQ(message.text(), ejector.ejectBlocker(queue.drive));
    EXPECT_EQ(disks.actions(), QStringList());
}

TEST_F(EjectorTests, ADriveStaysWhileAFurtherCopyIsWritten) {
    EXPECT_FALSE(ejector.ejectBlocker(queue.drive));
    {
        // The drive is held for as long as this object lives, and only the drive at its path. The
        // end of the block releases it.
        const DriveWriter writer(queue.drive.mountPath);
        EXPECT_TRUE(ejector.ejectBlocker(queue.drive));
        EXPECT_FALSE(ejector.ejectBlocker(card));
    }
    EXPECT_FALSE(ejector.ejectBlocker(queue.drive));
}

TEST_F(EjectorTests, ADriveStaysWhileItIsTested) {
    test.start(DeviceTest::Target(card, DeviceTest::Kind::card, false));
    // The test starts in the background, so the blocker appears a little later.
    ASSERT_TRUE(happens([&] { return ejector.ejectBlocker(card).has_value(); }));
    EXPECT_EQ(ejector.ejectBlocker(card), ui("„A001“ wird gerade getestet. Das dauert nur ein paar Sekunden.",
                                             "“A001” is being tested. This takes only a few seconds."));
    EXPECT_FALSE(ejector.ejectBlocker(queue.drive));
    test.cancel();
    EXPECT_TRUE(happens([&] { return !ejector.ejectBlocker(card); }));
}

TEST_F(EjectorTests, ADriveIsNeededForAsLongAsOneOfItsVolumesIs) {
    queue.drive.physicalDisks = {"sda"};
    queue.volumes->set(queue.drive);
    // The list has to know the queue's drive with its physical disk before another volume can be
    // matched to it.
    drives.refreshVolumes();
    ASSERT_TRUE(happens([&] { return drives.volume(*queue.drive.uuid).has_value(); }));
    // Has its own path and no UUID. The disk "sda" is all that connects it with the queue's drive.
    const VolumeInfo beside{.mountPath = "/media/BESIDE", .name = "BESIDE", .physicalDisks = {"sda"}};
    EXPECT_FALSE(ejector.ejectBlocker(beside));
    stage(queue.add({.name = "A001"}), PipelineStage::copying);
    EXPECT_TRUE(ejector.ejectBlocker(beside));
    EXPECT_EQ(ejector.ejectBlocker(beside), ejector.ejectBlocker(queue.drive));
}

TEST_F(EjectorTests, AWaitingCardLeavesTheQueue) {
    const CardItemPtr item = queue.add({.name = "A001"});
    // The card is taken out of the queue first, and no message is needed for that.
    eject(card);
    EXPECT_EQ(item->state().stage, PipelineStage::cancelled);
    EXPECT_EQ(disks.actions(), QStringList("eject " + card.mountPath));
    EXPECT_FALSE(message.text());
}

TEST_F(EjectorTests, AWaitingCardThatStaysWaitsForTheUser) {
    const CardItemPtr item = queue.add({.name = "A001"});
    // Failures are set by device name, and sdb1 is the one mounted at the card's path.
    disks.setFailure("sdb1", QString("target is busy"));
    eject(card);
    queue.settled(item);
    EXPECT_EQ(item->state().stage, PipelineStage::waiting);
    // The eject failed, so the card is back in the queue, but without a countdown that would start
    // the copy of a card the user wanted to remove.
    EXPECT_TRUE(item->state().countdownStopped);
    EXPECT_FALSE(item->state().countdown);
}

TEST_F(EjectorTests, ARefusalIsAFailureAlsoWithoutWords) {
    const QString sentence =
        ui("„FILM_A“ konnte nicht ausgeworfen werden. Ein Programm benutzt die Platte noch.",
           "“FILM_A” could not be ejected. A program is still using it.");
    const QString busy = ui("Das Laufwerk wird noch benutzt.", "The drive is still in use.") + " (vlc)";
    // The line break at the end does not appear in the message. A text that says the drive is in
    // use gets the sentence about a program, with the text itself below.
    disks.setFailure("sda1", busy + "\n");
    eject(queue.drive);
    EXPECT_EQ(message.text(), sentence + "\n\n" + busy);
    // This failure has another cause, so the message must not claim that a program is using the
    // drive.
    disks.setFailure("sda1", QString("The service UDisks2 is not running."));
    eject(queue.drive);
    EXPECT_EQ(message.text(),
              ui("„FILM_A“ konnte nicht ausgeworfen werden.", "“FILM_A” could not be ejected.") +
                  "\n\nThe service UDisks2 is not running.");
    // A failure without text must not pass for success. It gets the sentence about a program and
    // nothing below it.
    disks.setFailure("sda1", QString());
    eject(queue.drive);
    EXPECT_EQ(message.text(), sentence);
}
