/*
 * Runs the model against fake disks and a test queue, with a function in place of the real device
 * test whose outcome, length and cancelling each test controls. A started test stops the
 * countdowns of the cards; they go on afterwards unless a device had a problem. A copy or another
 * check cancels a running test, which then leaves no outcomes. The function runs beside the test
 * code, so the tests wait with happens or ends before they look at a result.
 */
#include "Model/DeviceTestModel.h"

#include <gtest/gtest.h>

#include "Kit/Eventually.h"
#include "Kit/FakeDisks.h"
#include "Kit/TestQueue.h"
#include "Model/BackgroundWork.h"

namespace {

using DeviceTest::Outcome;
using DeviceTest::Target;

// Two cards and a drive, whose tests find what is said here.
class DeviceTestModelTests : public testing::Test {
protected:
    DeviceTestModelTests() {
        queue.controller.setAutomationOn(true);
        // Long enough that no countdown runs out and starts a copy while a test is under way.
        queue.controller.setCountdownSeconds(1000);
    }

    CardItemPtr insert(const QString& name) {
        const CardItemPtr card = queue.add({.name = name});
        const VolumeInfo volume{
            .mountPath = card->state().mountPath, .name = name, .uuid = name, .bsdName = name};
        // The same volume has to be known to the card, to the queue's volumes and to the disks.
        // The wait makes sure that the drive list has it too, since it need not be there as soon
        // as refreshVolumes returns.
        card->change([&](CardState& state) { state.volume = volume; });
        queue.volumes->set(volume);
        disks.add({.name = name, .volumeName = name, .mountPath = volume.mountPath});
        drives.refreshVolumes();
        EXPECT_TRUE(happens([&] { return drives.volume(name).has_value(); }));
        return card;
    }
    void startCountdown(const CardItemPtr& card) {
        queue.controller.resumeCountdowns({card->id()});
        ASSERT_TRUE(card->state().countdown);
    }
    bool ends() {
        return happens([&] { return !test.isRunning(); });
    }
    // Names the devices that have an outcome, in the order of the model's list and not in the
    // order of testing.
    QStringList tested() const {
        QStringList names;
        for (const TestedDevice& device : test.devices())
            if (device.outcome) names << device.target.volume.name;
        return names;
    }

    FakeDisks disks;
    TestQueue queue;
    DriveList drives{queue.controller};
    BackgroundWork work;
    // Atomic because the test function reads it while the test code changes it.
    std::atomic<bool> isSlow = false;  // a test lasts until it is cancelled
    std::atomic<bool> hasCleanedUp = false;
    QMap<QString, Outcome> outcomes;  // by name; set before a test
    // Comes last because it uses the members above. It is therefore built after them and destroyed
    // before them.
    DeviceTestModel test{queue.controller, drives, work,
                         [this](const Target& target, const CancelToken& cancel,
                                const auto& progress) -> std::optional<Outcome> {
                             // Reported before the wait, so a test can see from the progress that
                             // the function is really running.
                             progress(0.5);
                             while (isSlow && !cancel.isCancelled())
                                 std::this_thread::sleep_for(std::chrono::milliseconds(5));
                             if (cancel.isCancelled()) {
                                 // Stands for the time that cleaning up takes. Whoever does not
                                 // wait for the end will find hasCleanedUp still false.
                                 std::this_thread::sleep_for(std::chrono::milliseconds(50));
                                 hasCleanedUp = true;
                                 return std::nullopt;
                             }
                             // A name that was not set gets a default Outcome, which stands for a
                             // device without a problem.
                             return outcomes.value(target.volume.name);
                         }};
};

TEST_F(DeviceTestModelTests, HoldsCardsBackAfterAProblemOnly) {
    const CardItemPtr second = insert("b"), first = insert("A"), third = insert("a");
    QStringList order;
    for (const TestedDevice& device : test.devices()) order << device.target.volume.name;
    // Inserted as b, A, a. Only the first three are compared because the queue's own drive is in
    // the list as well.
    EXPECT_EQ(order.first(3), QStringList({"A", "a", "b"}));

    startCountdown(first);
    test.start();
    EXPECT_TRUE(test.isBlocked() && work.isRunning());
    EXPECT_FALSE(first->state().countdown);
    ASSERT_TRUE(ends());
    EXPECT_EQ(tested().first(3), order.first(3));
    EXPECT_FALSE(test.holdsCards() || work.isRunning());
    // The countdown that the start had stopped is back at its full 1000 seconds, with nobody
    // having to resume it.
    EXPECT_EQ(first->state().countdown, 1000);

    outcomes["b"] = {.stalled = true};
    test.start();
    ASSERT_TRUE(ends());
    // One stalled device is enough to keep every countdown stopped after the test has ended.
    EXPECT_TRUE(test.holdsCards());
    EXPECT_FALSE(first->state().countdown);

    // One device alone leaves the results of the others, and nobody else waits.
    outcomes.clear();
    // devices()[2] is b, the one that stalled. The hold is lifted as soon as its new test starts,
    // not only when it ends well.
    test.start(test.devices()[2].target);
    EXPECT_FALSE(test.devices()[1].isWaiting);
    EXPECT_FALSE(test.holdsCards());
    ASSERT_TRUE(ends());
    EXPECT_EQ(tested().first(3), order.first(3));
}

// Else its cable would be blamed, and the next card would wait for somebody.
TEST_F(DeviceTestModelTests, PassesOverACardThatWasTakenOutBeforeItsTurn) {
    const CardItemPtr card = insert("A001");
    insert("B001");
    // If the card were tested after all, this outcome would hold the cards back and the test would
    // fail.
    outcomes["B001"] = {.vanished = true};
    startCountdown(card);
    isSlow = true;
    test.start();
    // The first card must be the one under test, so that B001 is still waiting for its turn when
    // it is taken out.
    ASSERT_TRUE(happens([&] { return test.current() == card->state().mountPath; }));
    disks.remove("B001");
    isSlow = false;
    ASSERT_TRUE(ends());
    EXPECT_EQ(tested(), QStringList{"A001"});
    EXPECT_FALSE(test.holdsCards());
    EXPECT_TRUE(card->state().countdown);
}

TEST_F(DeviceTestModelTests, MakesRoomForACopyAndForAnotherCheck) {
    const CardItemPtr card = insert("A001"), late = insert("B001");
    startCountdown(card);
    isSlow = true;
    test.start();
    ASSERT_TRUE(happens([&] { return test.current() == card->state().mountPath && test.progress() > 0; }));
    startCountdown(late);
    // This countdown began during the test. The signal makes the model look at the cards again and
    // stop it too.
    emit queue.controller.changed();
    ASSERT_TRUE(happens([&] { return !late->state().countdown; }));
    {
        // The test is slow and ends only when it is cancelled, so beginning to read is what ends
        // it. The inner block limits the reading: while it lasts, the model is blocked and start
        // does nothing.
        const auto reading = work.beginReading();
        ASSERT_TRUE(ends());
        EXPECT_TRUE(test.isBlocked());
        test.start();
        EXPECT_FALSE(test.isRunning());
    }
    EXPECT_EQ(tested(), QStringList());
    // A cancelled test found no problem, so both countdowns go on, including the one that was
    // stopped late.
    EXPECT_TRUE(card->state().countdown && late->state().countdown);

    test.start();
    queue.controller.startNow(late);
    ASSERT_TRUE(ends());
    // Starting B001 may already have moved the other card on from its countdown into the queue, so
    // both are right.
    EXPECT_TRUE(card->state().countdown || card->state().queued);
    // The test is over, but now the copy blocks the next one.
    EXPECT_TRUE(test.isBlocked());
}

TEST_F(DeviceTestModelTests, LeavesNothingOnADriveWhenTheProgramEnds) {
    insert("A001");
    isSlow = true;
    test.start();
    ASSERT_TRUE(happens([&] { return test.current().has_value(); }));
    // The function sets hasCleanedUp 50 ms after it was cancelled, so stop has to wait for it to
    // return. Otherwise the program could end with the device test still at work.
    test.stop();
    EXPECT_TRUE(hasCleanedUp);
}

TEST_F(DeviceTestModelTests, WritesOnlyToDestinationsThatAreNoCards) {
    insert("A001");
    const auto store = queue.context->projects;
    store->mutate(store->active()->id, [&](Project& project) {
        // Both volumes are destinations of the project, but A001 is also a card in the queue, and
        // a card must not be written to.
        project.destinations = {ProjectDestination{.volumeUUID = "A001"},
                                ProjectDestination{.volumeUUID = *queue.drive.uuid}};
    });
    QStringList written;
    for (const TestedDevice& device : test.devices())
        if (device.target.mayWrite) written << device.target.volume.name;
    EXPECT_EQ(written, QStringList(queue.drive.name));
}

TEST_F(DeviceTestModelTests, AResultHoldsWhileTheDeviceStaysConnected) {
    const QString calm = insert("A001")->state().mountPath, loose = insert("B001")->state().mountPath;
    outcomes["B001"] = {.vanished = true};
    test.start();
    ASSERT_TRUE(ends());
    ASSERT_EQ(tested().first(2), QStringList({"A001", "B001"}));

    disks.remove("A001");
    disks.remove("B001");
    // A good result goes with its device. The bad one of B001 is not yet lost, as its volume has
    // not been forgotten.
    ASSERT_TRUE(happens([&] { return !tested().contains("A001"); }));
    EXPECT_TRUE(test.lost().isEmpty());
    queue.volumes->remove(loose);
    // Only now is B001 gone for the drive list too, and its outcome moves to lost so that the
    // problem can still be seen. A001 had no problem and leaves nothing there.
    drives.forget(loose);
    ASSERT_EQ(test.lost().size(), 1);
    EXPECT_EQ(test.lost()[0].target.volume.name, "B001");

    // A device at the same mount path ends the entry in lost, even if it has another name.
    disks.add({.name = "other", .mountPath = loose});
    EXPECT_TRUE(happens([&] { return test.lost().isEmpty(); }));
}

}  // namespace
