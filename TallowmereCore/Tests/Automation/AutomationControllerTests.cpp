/*
 * Exercises the automation controller from the outside. Cards go into a queue, prepared and copied
 * under the control of the tests, which then look at stages, messages, countdowns and the traffic
 * light. A card is usually added, started with startNow, fed with progress through tell and ended
 * through finish, whose result settles its final stage. The tests with fake disks go one step
 * earlier and let volumes appear and vanish, so that the controller itself must tell a card from a
 * drive. Much of the work runs on other threads, so expectations about later states are wrapped in
 * happens, and negative ones give it a time to run out.
 */
#include "Automation/AutomationController.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <future>

#include "Automation/ChangedFiles.h"
#include "Automation/QueueThreads.h"
#include "Cards/ShootDay.h"
#include "Engine/JobRecorder.h"
#include "Kit/Eventually.h"
#include "Kit/FakeDisks.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestQueue.h"
#include "Support/IssueCode.h"
#include "Support/Program.h"

namespace {

using namespace std::chrono_literals;
using Stage = PipelineStage;

// Has to match the wording of the controller, since the tests compare it with the message of a
// waiting card.
const LText waitingForACopy = text("Startet, sobald die laufende Kopie fertig ist.",
                                   "Starts as soon as the running copy has finished.");

// Also used the other way round: LeavesACopyAloneThatTheUserStoppedAfterADropOut takes any other
// message after a drop-out as the promise that the copy will go on by itself.
const LText waitsForTheUser =
    text("Die Kopie geht nicht mehr von selbst weiter. Sie wartet auf „Kopie fortsetzen“.",
         "The copy no longer goes on by itself. It waits for “Resume copy”.");

// Of a card with one clip, on this drive and on one that is away.
CardRecord safeRecord(const TestQueue& queue, const std::optional<QString>& drive) {
    CardRecord record{.projectID = queue.project.id, .fingerprint = u"f"_s, .status = CardStatus::verified};
    record.secondReadDone = true;
    record.files = {{u"clip"_s, 1000}};
    // Two different physical identities make this two drives. AWAY is not connected unless a test
    // sets up a volume with that id, so a look at the backups normally finds the first drive at
    // most.
    record.copies = {{.volumeUUID = drive, .volumeName = u"FILM_A"_s, .physicalIdentity = u"1"_s},
                     {.volumeUUID = u"AWAY"_s, .volumeName = u"FILM_B"_s, .physicalIdentity = u"2"_s}};
    // Guards the starting point: a test that expects a lost or damaged copy proves nothing if the
    // record was never safe. It is an EXPECT because ASSERT can only be used in functions that
    // return void.
    EXPECT_TRUE(record.safeToFormat());
    return record;
}

// Of 64 GB, half full.
VolumeInfo cardAt(const TestDrive& place) {
    // The id CARD is what the fake disks name as their volumeUUID, which ties a disk to this
    // volume. Capacity less available gives 32'000'000'000 used bytes, the number that
    // ACardLeftOutStaysSoAfterARestart compares with.
    return {.mountPath = place.path(),
            .name = "UNTITLED",
            .uuid = "CARD",
            .fileSystem = "exfat",
            .capacity = 64'000'000'000,
            .available = 32'000'000'000};
}

// The cards are added in the reverse of the order in which they must be copied: A001, then B001,
// then the audio card S001. With the settings untouched, one card copies at a time.
TEST(AutomationController, CopiesOneCardAfterTheOther) {
    TestQueue queue;
    const auto sound = queue.add({.name = u"S001"_s, .kind = CardKind::audio});
    const auto second = queue.add({.name = u"B001"_s, .letter = u"B"_s});
    const auto first = queue.add({.name = u"A001"_s});
    EXPECT_TRUE(first->state().countdownStopped);  // the automation is off
    queue.controller.startAll();
    EXPECT_TRUE(happens([&] { return queue.isCopying(first); }));
    EXPECT_TRUE(second->state().queued && sound->state().queued);
    EXPECT_EQ(second->state().message, waitingForACopy);

    // While its clips are analysed, the next card is copied.
    queue.tell(first, {.stage = Stage::analysing});
    // Only the copying itself takes up the slot. The first card is still running here, but its
    // stage has moved on, so B001 starts while S001 goes on waiting.
    EXPECT_TRUE(happens([&] { return queue.isCopying(second); }));
    EXPECT_FALSE(queue.isCopying(sound));

    // The end of a run is its result, whatever it tells before and after.
    queue.tell(first, {.stage = Stage::done});
    // A stage of done that is merely told does not end the run. The card still counts as running,
    // so the remove below must leave all three cards in the list until finish delivers the result.
    EXPECT_TRUE(first->state().isRunning());
    queue.controller.remove(first);
    EXPECT_EQ(queue.controller.items().size(), 3);
    queue.finish(first, CardStatus::verified);
    EXPECT_EQ(first->state().stage, Stage::done);

    // The flag has to be true to stop a running copy; with false the call changes nothing here.
    // For a card that only waits, false is enough, as further down.
    queue.controller.cancel(second, false);
    EXPECT_TRUE(second->state().isRunning());
    queue.controller.cancel(second, true);
    // A partial copy ends in the stage done, just as a verified one does. Only the failed status
    // at the end of this test leads to the stage failed.
    queue.finish(second, CardStatus::partial);
    EXPECT_EQ(second->state().stage, Stage::done);
    EXPECT_TRUE(happens([&] { return queue.isCopying(sound); }));

    // More at once count at once.
    const auto last = queue.add({.name = u"C001"_s});
    // S001 holds the only slot, so the card is merely queued. Raising the limit to 2 must start it
    // without another call of startNow.
    queue.controller.startNow(last);
    EXPECT_FALSE(queue.isCopying(last));
    GlobalSettings settings;
    settings.setParallelCards(2);
    queue.controller.setGlobal(settings);
    EXPECT_TRUE(happens([&] { return queue.isCopying(last); }));

    // No card goes to a drive that was excluded while it waited.
    const auto next = queue.add({.name = u"D001"_s});
    queue.controller.startNow(next);
    settings.neverDestination = {u"DRIVE"_s};
    queue.controller.setGlobal(settings);
    // Planned once when it was added and once more because the excluded drives changed. The new
    // plan must not cost the card its place, so it is still queued afterwards.
    EXPECT_TRUE(happens([&] { return queue.preparations(next) == 2; }));
    EXPECT_TRUE(next->state().queued);
    queue.controller.cancel(next, false);
    queue.finish(last, CardStatus::verified);
    queue.finish(sound, CardStatus::failed);
    EXPECT_EQ(sound->state().stage, Stage::failed);
    // Both copies have ended and the waiting card was cancelled, so nothing may still be marked as
    // in use.
    EXPECT_FALSE(queue.controller.devicesInUse());
}

// Three cards may run at once here, so that room is the only thing that holds one back. The sums
// work out for 1000 bytes in a card whose size is not given.
TEST(AutomationController, StartsACardOnlyWhereItFits) {
    TestQueue queue;
    GlobalSettings settings;
    settings.setParallelCards(3);
    queue.context->setGlobal(settings);
    const auto free = [&](quint64 bytes) {
        queue.drive.available = bytes;
        queue.volumes->set(queue.drive);
    };
    // 2199 less 200 leaves 1999 bytes to hand out. A001 takes 1000 of them, which leaves 999: too
    // little for the 5000 of B001, plenty for the single byte of C001.
    free(2199);  // of which 200 stay free
    const auto a = queue.add({.name = u"A001"_s}), huge = queue.add({.name = u"B001"_s, .bytes = 5000}),
               tiny = queue.add({.name = u"C001"_s, .bytes = 1}), b = queue.add({.name = u"D001"_s});
    for (const auto& card : {a, huge, tiny, b}) queue.controller.startNow(card);
    EXPECT_TRUE(happens([&] { return queue.isCopying(a); }));
    // None overtakes another.
    EXPECT_FALSE(happens([&] { return queue.isCopying(huge) || queue.isCopying(tiny); }, 1s));
    // One byte would fit, yet C001 stands behind B001 and has to wait. Otherwise a large card
    // could be passed by small ones again and again.
    EXPECT_EQ(tiny->state().message, waitingForACopy);
    // With B001 out of the way, C001 starts and leaves 998 bytes. D001 needs 1000 and must wait.
    queue.controller.cancel(huge, false);
    EXPECT_TRUE(happens([&] { return queue.isCopying(tiny); }));
    EXPECT_FALSE(happens([&] { return queue.isCopying(b); }, 1s));

    // What is copied already needs no room.
    CopyProgress progress;
    // Two bytes are enough to tip the balance: A001 still needs 998 and C001 1, which leaves 1999
    // - 999 = 1000, exactly what D001 takes. The available bytes of the drive stay at 2199
    // throughout.
    progress.bytesDone = 2;
    queue.tell(a, {.stage = Stage::copying, .progress = progress});
    queue.controller.startNow(queue.add({.name = u"E001"_s}));
    EXPECT_TRUE(happens([&] { return queue.isCopying(b); }));
    // The newest card comes first in the list, so this is E001, added two lines above. Nothing is
    // left for it.
    EXPECT_FALSE(queue.isCopying(queue.controller.items().first()));
    // Makes room for E001 as well, so that the loop can bring all four remaining cards to an end.
    free(10'000);
    for (const auto& card : {a, tiny, b, queue.controller.items().first()})
        queue.finish(card, CardStatus::verified);
}

// B001 was planned when there was room.
LText fillDrive(TestQueue& queue) {
    // With 200 bytes kept free, 300 are left: too few for a card of 1000 bytes, enough for the 10
    // bytes of C001 in the next test.
    queue.drive.available = 500;
    queue.volumes->set(queue.drive);
    const Issue full(Severity::error, "space", text("Zu wenig Platz", "Not enough space"));
    // Changes what the next preparation of B001 finds. The plan it already has stays as it is, so
    // the new message can only show up once the controller has planned the card again.
    queue.set({.name = u"B001"_s, .problem = full});
    return full.message;
}

// A plan made while the drive had room may be out of date when the card's turn comes. The
// controller has to notice this, plan again and, if that fails, go on with the next card.
TEST(AutomationController, ACardIsPlannedAgainWhenOthersHaveFilledTheDrives) {
    TestQueue queue;
    const auto first = queue.add({.name = u"A001"_s}), second = queue.add({.name = u"B001"_s}),
               third = queue.add({.name = u"C001"_s, .bytes = 10});
    for (const auto& card : {first, second, third}) queue.controller.startNow(card);
    EXPECT_TRUE(happens([&] { return queue.isCopying(first); }));
    const LText full = fillDrive(queue);
    queue.finish(first, CardStatus::verified);
    EXPECT_TRUE(happens([&] { return second->state().message == full; }));
    EXPECT_EQ(second->state().stage, Stage::failed);
    EXPECT_TRUE(happens([&] { return queue.isCopying(third); }));  // fits, and keeps its turn

    // Most of it lies there already.
    queue.set({.name = u"B001"_s});
    // The failed card gets a fresh plan, this time without a problem, and queues behind C001.
    // Waiting for it to settle keeps this preparation out of the count taken below.
    queue.controller.prepare(second);
    queue.settled(second);
    queue.controller.startNow(second);
    const int before = queue.preparations(second);
    queue.finish(third, CardStatus::verified);
    EXPECT_TRUE(happens([&] { return queue.isCopying(second); }));
    // The drive still shows 500 free bytes, too few by the size of the card alone. So it is
    // planned once more when its turn comes, and as that plan finds no problem, it is copied.
    EXPECT_EQ(queue.preparations(second), before + 1);
    queue.finish(second, CardStatus::verified);
}

// Before it is read, nobody knows which drives have room for it.
TEST(AutomationController, ACardWithoutRoomIsPlannedOnceMore) {
    TestQueue queue;
    const Issue full(Severity::error, "space", text("Zu wenig Platz", "Not enough space"));
    const auto card = queue.add({.name = u"A001"_s, .problem = full});
    EXPECT_TRUE(happens([&] { return card->state().stage == Stage::failed; }));
    // One repetition and no more: the second attempt fails in the same way, and planning on and on
    // would keep the card from ever settling.
    EXPECT_EQ(queue.preparations(card), 2);
}

// A drive that is in the plan but no longer connected must not count as a place with room. If it
// did, the card would start on its old plan, and the message about the full drive would never
// appear.
TEST(AutomationController, ADriveThatHasGoneHasNoRoom) {
    TestQueue queue;
    const auto first = queue.add({.name = u"A001"_s}), second = queue.add({.name = u"B001"_s});
    // The copy of the drive keeps its old amount of free space, but it is never handed to the
    // volumes. Only the plan of the card still knows it.
    second->change([&](CardState& card) {
        VolumeInfo gone = queue.drive;
        gone.uuid = u"GONE"_s;
        gone.mountPath = queue.folder.path(u"gone"_s);
        card.prepared->destinations << MountedDestination{.volume = gone};
    });
    queue.controller.startNow(first);
    queue.controller.startNow(second);
    EXPECT_TRUE(happens([&] { return queue.isCopying(first); }));
    const LText full = fillDrive(queue);
    queue.finish(first, CardStatus::verified);
    EXPECT_TRUE(happens([&] { return second->state().message == full; }));
}

// It would be filled up with half a card, although two others have room.
TEST(AutomationController, AWaitingCardIsPlannedAgainWithoutAFullDrive) {
    TestQueue queue;
    const auto first = queue.add({.name = u"A001"_s}), second = queue.add({.name = u"B001"_s});
    // The two extra drives are copied before fillDrive runs, so they keep their room while the
    // first drive drops to 500 bytes. The plan of B001 then holds one full drive and two good
    // ones.
    for (const auto& name : {u"FILM_B"_s, u"FILM_C"_s}) {
        VolumeInfo other = queue.drive;
        other.uuid = name;
        other.mountPath = queue.folder.path(name);
        queue.volumes->set(other);
        second->change(
            [&](CardState& card) { card.prepared->destinations << MountedDestination{.volume = other}; });
    }
    queue.controller.startNow(first);
    queue.controller.startNow(second);
    EXPECT_TRUE(happens([&] { return queue.isCopying(first); }));
    fillDrive(queue);
    const int before = queue.preparations(second);
    queue.finish(first, CardStatus::verified);
    // B001 has been set to fail on its next preparation. The failed stage is therefore the proof
    // that it was planned again rather than started with the old list of drives.
    EXPECT_TRUE(happens([&] { return second->state().stage == Stage::failed; }));
    EXPECT_EQ(queue.preparations(second), before + 1);
}

TEST(AutomationController, CountsDownUnlessTheUserIsBusyWithTheCard) {
    TestQueue queue;
    queue.controller.setAutomationOn(true);
    // Short enough for the countdown to run out within the test. Later parts use 1000 seconds, so
    // that a countdown stays where it is while it is looked at.
    queue.controller.setCountdownSeconds(1);
    const auto card = queue.add({.name = u"A001"_s});
    EXPECT_EQ(card->state().countdown, 1);
    EXPECT_EQ(queue.controller.worstStatus(), TrafficLight::countdown);
    EXPECT_TRUE(happens([&] { return queue.isCopying(card); }));

    queue.controller.setCountdownSeconds(1000);
    const auto edited = queue.add({.name = u"B001"_s});
    EXPECT_TRUE(edited->state().countdown);
    // A change by the user prepares the card again, which would normally start a countdown. It
    // must stay stopped, or the copy could begin while somebody is still correcting the plan.
    queue.controller.change(edited, [](PlanOverrides& overrides) { overrides.letter = u"C"_s; });
    queue.settled(edited);
    EXPECT_EQ(queue.overrides(edited).letter, u"C"_s);
    EXPECT_FALSE(edited->state().countdown);
    EXPECT_TRUE(edited->state().countdownStopped);
    const auto corrected = queue.add({.name = u"B002"_s});
    queue.controller.change(corrected, [](PlanOverrides& overrides) { overrides.letter = u"C"_s; });
    // The change has not been worked in yet when the start is asked for. Both must survive: the
    // card ends up queued, and its plan has the new letter.
    queue.controller.startNow(corrected);  // in the same breath
    EXPECT_TRUE(happens([&] { return corrected->state().queued; }));
    EXPECT_EQ(queue.overrides(corrected).letter, u"C"_s);
    queue.controller.cancel(corrected, false);

    const auto held = queue.add({.name = u"D001"_s});
    // Returns just the cards whose countdown it has stopped. The first card is copying, B001 had
    // been stopped by its change and B002 was cancelled, which leaves D001.
    EXPECT_EQ(queue.controller.holdCountdowns(), QList<QUuid>{held->id()});
    EXPECT_FALSE(held->state().countdown);
    // An id that no card has is passed over. The others begin again at the full 1000 seconds, even
    // B001, which holdCountdowns had not returned.
    queue.controller.resumeCountdowns({held->id(), edited->id(), QUuid::createUuid()});
    EXPECT_EQ(held->state().countdown, 1000);
    EXPECT_EQ(edited->state().countdown, 1000);
    queue.controller.cancel(held, false);
    EXPECT_EQ(held->state().stage, Stage::cancelled);
    EXPECT_FALSE(held->state().countdown);
    queue.controller.setAutomationOn(false);
    EXPECT_FALSE(edited->state().countdown);
    queue.finish(card, CardStatus::verified);
}

// Roll names are reserved within one project, folders across projects. Two cards waiting in the
// first project therefore reserve no roll for a card of the second, but still two folders.
TEST(AutomationController, KeepsCardsApart) {
    TestQueue queue;
    const auto first = queue.add({.name = u"A001"_s}), second = queue.add({.name = u"A002"_s});
    EXPECT_EQ(queue.overrides(second).reservedRolls, QList<QString>{u"A001"_s});
    queue.context->projects->add(Project(u"Another"_s), true);
    const auto other = queue.add({.name = u"A003"_s});
    EXPECT_EQ(queue.overrides(other).reservedRolls, QList<QString>());
    EXPECT_EQ(queue.overrides(other).reservedFolders->size(), 2);
    queue.controller.cancel(first, false);
    // Removing a card that was not copied leaves it in the list as cancelled. It does not simply
    // disappear.
    queue.controller.remove(second);
    EXPECT_EQ(second->state().stage, Stage::cancelled);  // nobody may think that it was copied
    EXPECT_TRUE(queue.controller.item(second->id()));
    const auto last = queue.add({.name = u"A004"_s});
    // A001 and A002 belong to the first project, so A003 is the only roll that a new card in the
    // second one has to avoid.
    EXPECT_EQ(queue.overrides(last).reservedRolls, QList<QString>{u"A003"_s});
}

// A card that failed for want of a drive has to recover without being added again, and a queued
// card must follow a change of drives without losing its turn.
TEST(AutomationController, PreparesAgainWhatCouldNotBeCopied) {
    TestQueue queue;
    queue.controller.setAutomationOn(true);
    queue.controller.setCountdownSeconds(1000);
    QList<Issue> told;
    queue.controller.onBlocked = [&](const CardItemPtr&, const QList<Issue>& issues) { told = issues; };
    const Issue noDrive(Severity::error, "no-destination", text("Keine Platte", "No drive"));
    const auto card = queue.add({.name = u"A001"_s, .problem = noDrive});
    EXPECT_EQ(card->state().stage, Stage::failed);
    EXPECT_EQ(card->state().message, noDrive.message);
    EXPECT_EQ(told, QList<Issue>{noDrive});
    EXPECT_EQ(queue.controller.worstStatus(), TrafficLight::error);

    queue.set({.name = u"A001"_s});
    // The reason for the failure is gone, but nothing has told the controller yet. This call makes
    // it plan the blocked card again, and the countdown shows that the card is ready.
    queue.controller.chooseDestinations();
    EXPECT_TRUE(happens([&] { return card->state().countdown.has_value(); }));

    // Its drive comes back at another place: the card keeps its turn, but is planned anew.
    const auto running = queue.add({.name = u"B001"_s});
    // Takes the only slot, so that the card started next stays in the queue while its destinations
    // change.
    queue.controller.startNow(running);
    queue.controller.startNow(card);
    queue.context->projects->mutate(queue.project.id, [&](Project& project) {
        project.destinations << ProjectDestination{.volumeUUID = u"NEW"_s};
    });
    VolumeInfo back = queue.drive;
    back.uuid = u"NEW"_s;
    back.mountPath = queue.folder.path(u"new"_s);
    queue.volumes->set(back);
    // Taken just before the call, because the changes above may already have led to a preparation.
    // Only a later one shows that the queued card was planned again.
    const int before = queue.preparations(card);
    queue.controller.chooseDestinations();
    EXPECT_TRUE(happens([&] { return queue.preparations(card) > before; }));
    queue.settled(card);
    EXPECT_TRUE(card->state().queued);
    queue.finish(running, CardStatus::verified);
    queue.finish(card, CardStatus::verified);
}

TEST(AutomationController, PlansWithADriveThatWokeUpLate) {
    FakeDisks disks;
    TestQueue queue;
    VolumeInfo slow;
    slow.mountPath = u"/media/FILM_B"_s;
    slow.uuid = u"SLOW"_s;
    queue.context->projects->mutate(queue.project.id, [&](Project& project) {
        project.destinations << ProjectDestination{.volumeUUID = *slow.uuid, .name = u"FILM_B"_s};
    });
    // The disk is reported as mounted while the volumes know nothing of it yet. To the controller
    // this is a drive that exists but does not answer.
    disks.add({.name = u"sdb1"_s, .volumeUUID = slow.uuid, .mountPath = slow.mountPath});
    queue.controller.start(true);
    std::optional<LText> waiting;
    // The message stands only while the card is in the stage detected, and it is over by the time
    // add returns. It has to be caught from the signal as it passes.
    QObject::connect(&queue.controller, &Observable::changed, &queue.controller, [&] {
        for (const CardItemPtr& card : queue.controller.items())
            if (card->state().stage == Stage::detected && card->state().message)
                waiting = card->state().message;
    });
    const auto card = queue.add({.name = u"A001"_s});  // not for ever
    EXPECT_EQ(waiting.value_or(LText()).en, "Waiting for FILM_B: the drive does not answer yet.");
    EXPECT_TRUE(happens([&] { return queue.controller.destinationNote().has_value(); }));
    EXPECT_EQ(queue.preparations(card), 1);
    // The drive answers at last. The controller must find this out by itself, since no call asks
    // it to, then plan the card a second time and take back its note.
    queue.volumes->set(slow);
    EXPECT_TRUE(happens([&] { return queue.preparations(card) == 2; }));
    EXPECT_FALSE(queue.controller.destinationNote());
    queue.settled(card);
}

// No card could be copied with both.
TEST(AutomationController, ASecondVolumeOfTheSameDriveIsNoSecondDrive) {
    TestQueue queue;
    const auto drives = [&] {
        return queue.context->projects->project(queue.project.id)->destinations.size();
    };
    // The name also serves as the volume id, so every call yields a different volume. Only the
    // identity says whether two of them lie on the same drive.
    const auto connect = [&](const QString& name, const QString& identity) {
        const VolumeInfo volume{.mountPath = queue.folder.path(name),
                                .name = name,
                                .uuid = name,
                                .physicalIdentity = identity,
                                .isDiskImage = true,
                                .capacity = 1'000'000'000'000,
                                .available = 1'000'000'000'000};
        queue.volumes->set(volume);
        return volume;
    };
    queue.context->setTreatDiskImagesAsSeparateDevices(true);
    const qsizetype before = drives();
    queue.controller.useAsDestination(connect(u"BACKUP1"_s, u"ONE"_s));
    EXPECT_TRUE(happens([&] { return drives() == before + 1; }));
    queue.controller.useAsDestination(connect(u"BACKUP2"_s, u"ONE"_s));
    // BACKUP2 shares the identity ONE with BACKUP1 and is refused. The note is what the user gets
    // to see, and the number of destinations does not change.
    EXPECT_TRUE(happens([&] { return queue.controller.destinationNote().has_value(); }));
    EXPECT_EQ(drives(), before + 1);
    queue.controller.useAsDestination(connect(u"OTHER"_s, u"TWO"_s));
    EXPECT_TRUE(happens([&] { return drives() == before + 2; }));
    EXPECT_FALSE(queue.controller.destinationNote());

    // Somebody has formatted it: what it was never comes back.
    queue.volumes->remove(queue.folder.path(u"OTHER"_s));
    // It has the identity of OTHER, which is no longer connected. It must replace that entry
    // instead of joining it, so the project stays at two more drives than at the start.
    queue.controller.useAsDestination(connect(u"FORMATTED"_s, u"TWO"_s));
    EXPECT_TRUE(happens([&] {
        return queue.context->projects->project(queue.project.id)->destinations.last().name == u"FORMATTED"_s;
    }));
    EXPECT_EQ(drives(), before + 2);
}

// Cameras record to SSDs that look like backup drives.
TEST(AutomationController, ACamerasDriveWaitsForAClick) {
    NEEDS_DISKS();
    FakeDisks disks;
    TestQueue queue;
    const AutomationController& controller = queue.controller;
    TestDrive early({.name = "EARLY"}), late({.name = "LATE"}), reader({.name = "READER"});
    // Describes the volume first and reports the disk afterwards. In the other order the
    // controller could meet a mounted disk whose volume does not answer, which is a different
    // case.
    const auto connect = [&](const TestDrive& drive, const QString& name, quint64 capacity) {
        TestFiles::write(drive.path("A001_C001.braw"), "film");
        const VolumeInfo volume{.mountPath = drive.path(),
                                .name = name,
                                .uuid = name,
                                .fileSystem = "exfat",
                                .physicalIdentity = name,
                                .capacity = capacity,
                                .available = capacity / 2};
        queue.volumes->set(volume);
        disks.add({.name = name, .volumeUUID = name, .mountPath = volume.mountPath});
        return volume;
    };
    const auto drivesOfProject = [&] {
        return queue.context->projects->project(queue.project.id)->destinations.size();
    };
    const VolumeInfo first = connect(early, u"EARLY"_s, 2'000'000'000'000);
    // It took backups while another one was away: that protects nothing.
    queue.context->projects->mutate(queue.project.id, [](Project& project) {
        project.formerDestinations = {{ProjectDestination{.volumeUUID = u"EARLY"_s}}};
    });
    // At 256 GB this one is taken for a card and becomes an item by itself. The other two hold the
    // same clip but have 2 TB, so they are only noted as holding clips.
    connect(reader, u"READER"_s, 256'000'000'000);
    queue.controller.start(true);
    // A card that was there before us is seen by its clips alone.
    ASSERT_TRUE(happens([&] { return controller.items().size() == 1; }));
    EXPECT_TRUE(controller.items().first()->state().foundAtLaunch);
    const VolumeInfo second = connect(late, u"LATE"_s, 2'000'000'000'000);
    for (const VolumeInfo& drive : {first, second})
        EXPECT_TRUE(happens([&] { return controller.standings().holdsClips(drive); }));
    // The drives must neither be copied nor become destinations without a click. Still, all three
    // appear among the cards of today, so that nobody overlooks their clips.
    EXPECT_EQ(controller.items().size(), 1);
    EXPECT_EQ(drivesOfProject(), 0);
    EXPECT_EQ(controller.cards().today().size(), 3);

    // A click settles what the drive is: it becomes a destination, and its clips are no longer
    // held up as something to copy.
    queue.controller.useAsDestination(second);
    EXPECT_TRUE(
        happens([&] { return drivesOfProject() == 1 && !controller.standings().holdsClips(second); }));
    queue.controller.addManually(first.mountPath);
    ASSERT_TRUE(happens([&] { return controller.items().size() == 2; }));
    // The newest card comes first, so this is the one just added by hand. Leaving it out counts as
    // an answer, and the drive stops asking about its clips.
    queue.controller.cancel(controller.items().first(), false);
    EXPECT_FALSE(controller.standings().holdsClips(first));
    disks.remove(u"EARLY"_s);
    // The same drive with the same amount of data comes back. The answer given before still holds,
    // so it must not ask again within the second that is allowed here.
    connect(early, u"EARLY"_s, 2'000'000'000'000);
    EXPECT_FALSE(happens([&] { return controller.standings().holdsClips(first); }, 1s));
    disks.remove(u"EARLY"_s);
    // Half of the capacity is reported as available, so two bytes more of capacity mean
    // 1'000'000'000'001 used bytes instead of 1'000'000'000'000. That single byte is enough to
    // make the earlier answer void.
    connect(early, u"EARLY"_s, 2'000'000'000'002);  // with one more clip
    EXPECT_TRUE(happens([&] { return controller.standings().holdsClips(first); }));
}

// Our copies on it hide nothing of what a camera records there, however often it comes.
TEST(AutomationController, ACameraGoesOnOnADriveWithCopies) {
    NEEDS_DISKS();
    FakeDisks disks;
    TestQueue queue;
    const TestDrive ssd({.name = "SSD"});
    queue.volumes->set({.mountPath = ssd.path(),
                        .name = "SSD",
                        .uuid = "SSD",
                        .fileSystem = "ext4",
                        .physicalIdentity = "SSD",
                        .capacity = 1'000'000'000'000,
                        .available = 900'000'000'000});
    // The drive is a destination from the start, with an empty list of camera files. Any camera
    // clip found on it later is therefore news.
    queue.context->projects->mutate(queue.project.id, [](Project& project) {
        project.destinations = {{.volumeUUID = u"SSD"_s, .cameraFiles = QList<QString>()}};
    });
    TestFiles::write(ssd.path("Film/A001/C0001.MP4"), "film");
    // The manifest names this program as the tool and a transfer as the process. This marks the
    // folder as one of our copies, as opposed to the clips written to the top of the drive below.
    TestFiles::write(ssd.path("Film/A001/ascmhl/0001_A001.mhl"),
                     u"<hashlist><creatorinfo><tool>%1</tool></creatorinfo><processinfo>"
                     "<process>transfer</process></processinfo></hashlist>"_s.arg(Program::name())
                         .toUtf8());
    queue.controller.start(true);
    quint64 medium = 0;
    for (const char* clip : {"A002_C001.braw", "A002_C002.braw"}) {
        TestFiles::write(ssd.path(clip), "film");
        // A new medium number each time makes it a fresh insertion of the same volume. The second
        // round matters most, since a drive that has been dealt with once could easily be skipped.
        disks.add({.name = "sdb1", .medium = ++medium, .volumeUUID = "SSD", .mountPath = ssd.path()});
        EXPECT_TRUE(happens([&] {
            return std::ranges::any_of(queue.context->history->seen.cards(),
                                       [&](const CardSight& sight) { return sight.files.contains(clip); });
        })) << clip;
        disks.remove("sdb1");
    }
}

// An earlier version has thrown the drive out of its project for it.
TEST(AutomationController, AnExportedFilmIsNoClipThatNobodyHasCopied) {
    NEEDS_DISKS();
    FakeDisks disks;
    TestQueue queue;
    const TestDrive drive({.name = "FILM_A"});
    queue.volumes->set({.mountPath = drive.path(), .name = "FILM_A", .uuid = "FILM_A"});
    queue.context->history->upsert(
        {.projectID = queue.project.id, .copies = {{.volumeUUID = "FILM_A", .pathInVolume = "Film/A001"}}});
    // The dailies are four bytes long, the same size as see gives to every file. The sight and the
    // file on the drive thus agree in name and size.
    TestFiles::make(drive.path(), {{"Film/A001/C0001.MP4"}, {"Dailies_260301.mov", 4}});
    SeenCards& seen = queue.context->history->seen;
    const auto see = [&](const QString& uuid, const QStringList& files) {
        CardSight sight{
            .volumeUUID = uuid, .name = uuid, .seenAt = currentDate(), .isRead = true, .isDrive = true};
        for (const QString& file : files) sight.files[file] = 4;
        seen.see(sight);
        return sight.id;
    };
    const QUuid film = see("FILM_A", {"Dailies_260301.mov"});
    // These must outlive the clean-up: other files on the same drive, and the same file name on a
    // volume that is not connected. Only the sight that consists of nothing but the exported film
    // may go.
    const QSet<QUuid> staying{see("FILM_A", {"Teaser_1080.mov", "Capture0001.mov"}),
                              see("FILM_A", {"CONTENTS/CLIPS001/AA0001/AA000101.MXF"}),
                              see("OTHER", {"Dailies_260301.mov"})};
    EXPECT_EQ(seen.cards().size(), 4);
    queue.controller.start(true);
    disks.add({.name = "sdb1", .medium = 1, .volumeUUID = "FILM_A", .mountPath = drive.path()});
    EXPECT_TRUE(happens([&] { return !seen.card(film); }));
    for (const QUuid& id : staying) EXPECT_TRUE(seen.card(id));
}

// On a drive, it is in nobody's way. In a card reader, it may come from a recorder.
TEST(AutomationController, SomebodysMusicIsNotCopiedWithoutAClick) {
    NEEDS_DISKS();
    FakeDisks disks;
    TestQueue queue;
    const TestDrive music({.name = "MUSIC"}), recorder({.name = "RECORDER"});
    // Both volumes get the same files, sizes and file system. Whether the volume is removable is
    // the one difference that matters, so it alone explains the two outcomes.
    const auto connect = [&](const TestDrive& drive, const QString& name, bool isRemovable) {
        TestFiles::write(drive.path("Folder/01.mp3"), "sound");
        TestFiles::write(drive.path("Folder/cover.jpg"), "photo");
        VolumeInfo volume{.mountPath = drive.path(),
                          .name = name,
                          .uuid = name,
                          .fileSystem = "exfat",
                          .physicalIdentity = name,
                          .capacity = 500'000'000'000,
                          .available = 200'000'000'000};
        volume.isRemovable = isRemovable;
        queue.volumes->set(volume);
        disks.add({.name = name, .volumeUUID = name, .mountPath = volume.mountPath});
        return volume;
    };
    queue.controller.start(true);
    const VolumeInfo drive = connect(music, u"MUSIC"_s, false), card = connect(recorder, u"RECORDER"_s, true);
    // The fixed drive becomes a destination without a click in spite of the music on it. The
    // removable one is noted as holding clips, and neither of them is put into the list of cards
    // to copy.
    EXPECT_TRUE(happens(
        [&] { return queue.context->projects->project(queue.project.id)->destinations.size() == 1; }));
    EXPECT_TRUE(happens([&] { return queue.controller.standings().holdsClips(card); }));
    EXPECT_FALSE(queue.controller.standings().holdsClips(drive));
    EXPECT_TRUE(queue.controller.items().isEmpty());
}

TEST(AutomationController, AsksNobodyToStartACopyThatGoesOnByItself) {
    NEEDS_DISKS();
    FakeDisks disks;
    TestQueue queue;
    const TestDrive place({.name = "UNTITLED"});
    TestFiles::write(place.path("A001_C001.braw"), "film");
    queue.volumes->set(cardAt(place));
    disks.add({.name = "CARD", .volumeUUID = "CARD", .mountPath = place.path()});
    // A record with the status copying is what an interrupted run leaves behind. It lets the
    // controller see that this card has a copy to go on with.
    queue.context->history->upsert(
        {.projectID = queue.project.id, .cardVolumeUUID = "CARD", .status = CardStatus::copying});
    std::optional<bool> asks;
    // The optional tells a callback that never came from one that reported false. A plain bool
    // would let the test pass without any card having been found.
    queue.controller.onDetected = [&](const CardItemPtr& card) { asks = card->state().foundAtLaunch; };
    queue.controller.start(true);
    EXPECT_TRUE(happens([&] { return asks.has_value(); }));
    EXPECT_EQ(asks, false);
    // Lets the preparation come to its end before the card's folder and the fake disks are
    // destroyed.
    queue.settled(queue.controller.items().first());
}

// As before the restart. With one more clip on it, it waits for somebody.
TEST(AutomationController, ACardLeftOutStaysSoAfterARestart) {
    NEEDS_DISKS();
    for (const bool hasMore : {false, true}) {
        FakeDisks disks;
        TestQueue queue;
        const TestDrive place({.name = "UNTITLED"});
        TestFiles::write(place.path("A001_C001.braw"), "film");
        queue.volumes->set(cardAt(place));
        disks.add({.name = "CARD", .volumeUUID = "CARD", .mountPath = place.path()});
        // Stands for what was saved before the restart. cardAt has 32'000'000'000 bytes in use, so
        // the same number means an unchanged card, while 31'000'000'000 means that something was
        // recorded since.
        queue.context->history->seen.see({.volumeUUID = "CARD",
                                          .name = "UNTITLED",
                                          .day = ShootDay::today(),
                                          .seenAt = currentDate(),
                                          .fate = CardFate::leftOut,
                                          .isRead = true,
                                          .files = {{"clip", 1000}},
                                          .usedBytes = hasMore ? 31'000'000'000 : 32'000'000'000});
        queue.controller.start(true);
        ASSERT_TRUE(happens([&] { return queue.controller.items().size() == 1; }));
        queue.settled(queue.controller.items().first());
        const auto cards = queue.controller.cards().today();
        ASSERT_FALSE(cards.isEmpty());
        // Unchanged, the card is still left out. With more on it, the old decision no longer
        // covers everything, and the card is open again.
        EXPECT_EQ(cards.first().standing.situation == CardSituation::leftOut, !hasMore);
        if (hasMore) continue;
        // One click copies it after all, though this process has never planned it.
        const CardItemPtr card = queue.controller.items().first();
        queue.controller.prepare(card);
        queue.controller.startNow(card);
        EXPECT_TRUE(happens([&] { return queue.isCopying(card); }));
        queue.finish(card, CardStatus::verified);
    }
}

// It goes for a moment, which is no reason to call it lost.
TEST(AutomationController, MountsACardReadOnlyWithoutAnAlarm) {
    NEEDS_DISKS();
    FakeDisks disks;
    TestQueue queue;
    const TestDrive place({.name = "UNTITLED"});
    TestFiles::write(place.path("DCIM/100MEDIA/DJI_0001.MP4"), "film");
    queue.volumes->set(cardAt(place));
    queue.controller.start(true);
    QList<TrafficLight> lights;
    // Keeps the light of every change, because a false alarm could be over before a single look at
    // the end would notice it.
    QObject::connect(&queue.controller, &Observable::changed, &queue.controller,
                     [&] { lights << queue.controller.worstStatus(); });
    disks.add({.name = "sdb1", .volumeUUID = "CARD", .mountPath = place.path()});
    EXPECT_TRUE(happens([&] { return disks.actions().contains("mount read-only sdb1"); }));
    // The result is ignored on purpose. This merely gives an alarm one second to show up; the
    // expectations on the collected lights decide.
    happens([&] { return queue.controller.worstStatus() == TrafficLight::error; }, 1s);
    EXPECT_FALSE(lights.isEmpty());
    EXPECT_FALSE(lights.contains(TrafficLight::error));
    // The counterpart: a card that is really pulled without having been copied must raise the
    // alarm that the remount did not.
    disks.remove("sdb1");
    EXPECT_TRUE(happens([&] { return queue.controller.worstStatus() == TrafficLight::error; }));
}

// Until it is read, it passes for the drive. No folder at its top says that it is a camera's.
TEST(AutomationController, MountsACardWithTheIDOfABackupDriveReadOnly) {
    NEEDS_DISKS();
    FakeDisks disks;
    TestQueue queue;
    const TestDrive place({.name = "UNTITLED"});
    TestFiles::write(place.path("A001_C001.braw"), "film");
    VolumeInfo card = cardAt(place);
    // Moves the id over to sharedUUID and leaves uuid empty. This is how the volume looks when its
    // id belongs to a known drive as well, so the id alone cannot say which of the two it is.
    card.sharedUUID = std::exchange(card.uuid, std::nullopt);
    queue.volumes->set(card);
    queue.controller.start(true);
    disks.add({.name = "sdb1",
               .size = card.capacity,
               .fileSystem = card.fileSystem,
               .volumeUUID = card.sharedUUID,
               .mountPath = place.path()});
    EXPECT_TRUE(happens([&] { return disks.actions().contains("mount read-only sdb1"); }));
}

// It comes twice: as the desktop mounts it, and read-only.
TEST(AutomationController, ACardPulledFromItsCopyComesBack) {
    NEEDS_DISKS();
    for (const bool isBackAtOnce : {false, true}) {
        FakeDisks disks;
        TestQueue queue;
        const TestDrive place({.name = "UNTITLED"});
        TestFiles::write(place.path("DCIM/100MEDIA/DJI_0001.MP4"), "film");
        VolumeInfo volume = cardAt(place);
        // Plays one insertion in full: writable at first, then reported as a disk, then read-only
        // once the controller has asked for that. The count is taken beforehand, since the second
        // insertion needs a request of its own.
        const auto insert = [&](quint64 medium) {
            volume.isReadOnly = false;
            queue.volumes->set(volume);
            const qsizetype before = disks.actions().count("mount read-only sdb1");
            disks.add({.name = "sdb1",
                       .medium = medium,
                       .volumeName = place.path().mid(QString("/media/").size()),
                       .volumeUUID = "CARD",
                       .mountPath = place.path()});
            // Waits for five seconds at most and demands nothing. Whether the card was recognised
            // is decided by the number of items in the end.
            happens([&] { return disks.actions().count("mount read-only sdb1") > before; }, 5s);
            volume.isReadOnly = true;
            queue.volumes->set(volume);
        };
        const auto items = [&] { return queue.controller.items().size(); };
        queue.controller.start(true);
        insert(1);
        ASSERT_TRUE(happens([&] { return items() == 1; }, 10s));
        const CardItemPtr card = queue.settled(queue.controller.items().first());
        queue.controller.startNow(card);
        ASSERT_TRUE(happens([&] { return queue.isCopying(card); }));
        disks.remove("sdb1");
        // In one round the card returns while its old copy is still running, in the other only
        // after that copy has failed.
        if (isBackAtOnce) insert(2);
        // A plain pause: the condition is never true, so the full second passes and the controller
        // can deal with the removal before the copy ends.
        happens([&] { return false; }, 1s);
        queue.finish(card, CardStatus::failed);
        if (!isBackAtOnce) insert(2);
        // The returned card gets an item of its own next to the failed one. The old item is not
        // brought back to life.
        EXPECT_TRUE(happens([&] { return items() == 2; }, 10s)) << isBackAtOnce;
    }
}

// Cards of one batch have one id, and often one name.
TEST(AutomationController, OffersNoCopyOfAPulledCardWhenItsTwinIsThere) {
    NEEDS_DISKS();
    FakeDisks disks;
    TestQueue queue;
    // The process id keeps runs that happen at the same time out of each other's folders. The
    // guard below removes the folder even when an ASSERT leaves the test early.
    const QString place = u"/media/test-%1/UNTITLED"_s.arg(QCoreApplication::applicationPid());
    TestFiles::write(place + "/A001_C001.braw", "film");
    const auto end = qScopeGuard([&] { QDir(place + "/..").removeRecursively(); });
    queue.volumes->set({.mountPath = place,
                        .name = "UNTITLED",
                        .uuid = "CARD",
                        .fileSystem = "exfat",
                        .physicalIdentity = "CARD",
                        .capacity = 256'000'000'000,
                        .available = 128'000'000'000});
    queue.controller.start(true);
    const auto insert = [&](quint64 medium) {
        disks.add({.name = "sdb1", .medium = medium, .volumeUUID = "CARD", .mountPath = place});
        // The medium number doubles as the number of cards expected so far: the first insertion
        // must lead to one item, the second to two.
        return happens([&] { return queue.controller.items().size() == qsizetype(medium); });
    };
    ASSERT_TRUE(insert(1));
    const CardItemPtr first = queue.settled(queue.controller.items().first());
    queue.controller.cancel(first, false);
    EXPECT_EQ(queue.controller.leftOut(*first->state().sight), first);
    disks.remove("sdb1");
    ASSERT_TRUE(insert(2));
    // The second medium has the same id and name and sits at the same path. Offering the first
    // card now would copy the wrong one, so the same question that found it before must find
    // nothing.
    EXPECT_FALSE(queue.controller.leftOut(*first->state().sight));
}

TEST(AutomationController, TakesADriveInThePlaceOfACardThatHasGone) {
    NEEDS_DISKS();
    FakeDisks disks;
    TestQueue queue;
    const TestDrive place({.name = "UNTITLED"});
    VolumeInfo volume{.mountPath = place.path(),
                      .name = "UNTITLED",
                      .uuid = "CARD",
                      .fileSystem = "exfat",
                      .physicalIdentity = "CARD",
                      .capacity = 256'000'000'000,
                      .available = 128'000'000'000};
    TestFiles::write(place.path("A001_C001.braw"), "film");
    queue.volumes->set(volume);
    queue.controller.start(true);
    disks.add({.name = "sdb1", .medium = 1, .volumeUUID = "CARD", .mountPath = volume.mountPath});
    ASSERT_TRUE(happens([&] { return queue.controller.items().size() == 1; }));
    const Issue full(Severity::error, "space", text("Voll", "Full"));
    const auto waiting = queue.add({.name = u"B001"_s, .problem = full});
    const int before = queue.preparations(waiting);
    disks.remove("sdb1");
    // Nobody calls the controller here. A disk that goes is reason enough to plan a blocked card
    // again.
    EXPECT_TRUE(happens([&] { return queue.preparations(waiting) > before; }));  // it may have room now

    QFile::remove(place.path("A001_C001.braw"));
    // Same mount path, but another id, a larger capacity and no clip. The controller must not
    // carry over what it knew about this path, and has to accept the volume as a destination.
    volume.uuid = volume.physicalIdentity = u"DRIVE_2"_s;
    volume.capacity = 4'000'000'000'000;
    queue.volumes->set(volume);
    disks.add({.name = "sdc1", .medium = 2, .volumeUUID = volume.uuid, .mountPath = volume.mountPath});
    EXPECT_TRUE(happens([&] {
        const auto drives = queue.context->projects->project(queue.project.id)->destinations;
        return drives.size() == 1 && drives.first().volumeUUID == volume.uuid;
    }));
}

// Retrying is offered only after a copy that stopped part of the way. It goes into the folder that
// already exists and adds what is missing, and the offer ends once the card is verified.
TEST(AutomationController, GoesOnWhereACopyStopped) {
    TestQueue queue;
    const auto card = queue.add({.name = u"A001"_s});
    EXPECT_FALSE(queue.controller.canRetry(card));
    queue.controller.startNow(card);
    queue.finish(card, CardStatus::partial);
    EXPECT_TRUE(queue.controller.canRetry(card));
    queue.controller.retry(card);
    EXPECT_TRUE(happens([&] { return queue.isCopying(card); }));
    EXPECT_EQ(queue.overrides(card).existingFolder, ExistingFolderChoice::addMissing);
    queue.finish(card, CardStatus::verified);
    EXPECT_FALSE(queue.controller.canRetry(card));
}

TEST(AutomationController, ForgetsToGoOnWhenTheUserCancels) {
    TestQueue queue;
    const auto card = queue.add({.name = u"A001"_s});
    queue.controller.startNow(card);
    queue.finish(card, CardStatus::partial);
    queue.set({.name = u"A001"_s, .problem = Issue(Severity::error, "space", text("Voll", "Full"))});
    // The retry fails in its preparation for lack of room, so the wish to go on is still pending
    // when the user cancels. If it survived, the next prepare would queue the card without being
    // asked.
    queue.controller.retry(card);
    EXPECT_EQ(queue.settled(card)->state().stage, Stage::failed);
    queue.controller.cancel(card, false);
    queue.set({.name = u"A001"_s});
    queue.controller.prepare(card);
    EXPECT_EQ(queue.settled(card)->state().stage, Stage::waiting);
    EXPECT_FALSE(card->state().queued);
}

// Both copies end with the same status and the same issue. The only difference is that the user
// had stopped the first, so that one has to wait for a click while the other goes on by itself.
TEST(AutomationController, GoesOnByItselfOnceWhenADriveDroppedOut) {
    TestQueue queue;
    const Issue away(Severity::error, "dest-offline", text("Weg", "Away"));
    const auto stopped = queue.add({.name = u"A001"_s}), dropped = queue.add({.name = u"B001"_s});
    queue.controller.startNow(stopped);
    queue.tell(stopped, {.stage = Stage::copying});
    queue.controller.cancel(stopped, true);
    queue.finish(stopped, CardStatus::partial, {away});
    queue.controller.startNow(dropped);
    // It came back at another place.
    queue.volumes->remove(queue.drive.mountPath);
    // The same drive under a new path. The old plan points to a folder that no longer exists
    // there, so the card has to be planned again before it can go on.
    queue.drive.mountPath += u'1';
    queue.volumes->set(queue.drive);
    queue.finish(dropped, CardStatus::partial, {away});
    EXPECT_TRUE(happens([&] { return queue.isCopying(dropped); }));
    queue.finish(dropped, CardStatus::verified);
    // The second preparation belongs to the automatic continuation. The stopped card has just its
    // first one, which shows that nobody tried to go on with it.
    EXPECT_EQ(queue.preparations(dropped), 2);
    EXPECT_EQ(queue.preparations(stopped), 1);
    EXPECT_EQ(stopped->state().message, waitsForTheUser);
}

// A full drive is also reported as offline, but with its own reason. Waiting for its return would
// be pointless, so there is no new attempt and no promise of one, only the offer to retry.
TEST(AutomationController, AFullDriveWasNeverAway) {
    TestQueue queue;
    const auto card = queue.add({.name = u"A001"_s});
    queue.controller.startNow(card);
    JobState job;
    job.destinations = {
        {.volumeName = queue.drive.name, .offline = true, .offlineReason = DestinationState::full.current()}};
    queue.finish(card, CardStatus::partial,
                 {JobRecorder::droppedOut(queue.drive.name, DestinationState::full)}, job);
    EXPECT_FALSE(happens([&] { return queue.isCopying(card); }, 1s));
    EXPECT_EQ(card->state().message, std::nullopt);
    EXPECT_TRUE(queue.controller.canRetry(card));
}

TEST(AutomationController, LeavesACopyAloneThatTheUserStoppedAfterADropOut) {
    TestQueue queue;
    const Issue away(Severity::error, "dest-offline", text("Weg", "Away"));
    const auto card = queue.add({.name = u"A001"_s});
    queue.controller.startNow(card);
    queue.finish(card, CardStatus::partial, {away});
    const auto isPromised = [&] { return card->state().message && card->state().message != waitsForTheUser; };
    ASSERT_TRUE(happens(isPromised));
    // The user is faster, and then has enough.
    queue.controller.retry(card);
    // The user's retry has overtaken the one that was promised. Stopping it must also end the
    // promise, or the copy would start again against the user's wish.
    ASSERT_TRUE(happens([&] { return queue.isCopying(card); }));
    queue.controller.cancel(card, true);
    queue.finish(card, CardStatus::partial, {away});
    EXPECT_FALSE(happens([&] { return queue.isCopying(card); }, 1s));
    // One preparation from adding the card and one from the retry. A third would mean that the
    // automatic continuation had run after all.
    EXPECT_EQ(queue.preparations(card), 2);
}

TEST(AutomationController, SaysWhenACopyNoLongerGoesOnByItself) {
    TestQueue queue;
    const Issue away(Severity::error, "dest-offline", text("Weg", "Away"));
    const auto card = queue.add({.name = u"A001"_s});
    queue.controller.startNow(card);
    // The controller goes on by itself after the first and the second drop-out. After the third it
    // gives up and says so; without a limit, a loose cable could keep it trying for ever.
    for (int attempt = 1; attempt <= 3; ++attempt) {
        ASSERT_TRUE(happens([&] { return queue.isCopying(card); })) << attempt;
        queue.finish(card, CardStatus::partial, {away});
    }
    EXPECT_EQ(card->state().message, waitsForTheUser);
    EXPECT_FALSE(happens([&] { return queue.isCopying(card); }, 1s));
    EXPECT_TRUE(queue.controller.canRetry(card));
}

// A retry must continue the record of the attempt before it, or one card would end up with two
// records. The wish for a fresh copy is dropped as well, since it would throw away what has been
// copied so far.
TEST(AutomationController, GoesOnWithTheRecordOfItsFirstAttempt) {
    TestQueue queue;
    const CardRecord before = safeRecord(queue, queue.drive.uuid);
    const auto card = queue.add({.name = u"A001"_s, .previous = before});
    card->change([](CardState& state) { state.overrides.freshCopy = true; });
    queue.controller.copyAnyway(card);
    queue.finish(card, CardStatus::partial);
    const QUuid first = card->state().result->record.id;
    queue.controller.retry(card);
    ASSERT_TRUE(happens([&] { return queue.isCopying(card); }));
    EXPECT_EQ(queue.overrides(card).recordID, first);
    EXPECT_FALSE(queue.overrides(card).freshCopy);
    queue.finish(card, CardStatus::verified);
}

// Turning the automation off and on again must restore exactly the countdowns that the switch
// itself took away. Those that the user stopped, directly or through a change, stay stopped.
TEST(AutomationController, TheSwitchGivesBackTheCountdownsThatItStopped) {
    TestQueue queue;
    queue.controller.setAutomationOn(true);
    queue.controller.setCountdownSeconds(1000);
    const auto card = queue.add({.name = u"A001"_s}), held = queue.add({.name = u"B001"_s}),
               edited = queue.add({.name = u"C001"_s});
    queue.controller.stopCountdown(held);
    queue.controller.setAutomationOn(false);
    EXPECT_FALSE(card->state().countdown);
    queue.controller.change(edited, [](PlanOverrides& overrides) { overrides.letter = u"D"_s; });
    queue.settled(edited);
    // Nor does one wait for good that came meanwhile, or whose countdown something else held back.
    const auto late = queue.add({.name = u"E001"_s});
    EXPECT_FALSE(late->state().countdown);
    // A new preparation while the automation is off must not make the card lose its claim to a
    // countdown. It came without one, yet it gets the full 1000 seconds once the switch is on.
    queue.controller.prepare(late);
    queue.settled(late);
    queue.controller.setAutomationOn(true);
    EXPECT_EQ(card->state().countdown, 1000);
    EXPECT_EQ(late->state().countdown, 1000);
    EXPECT_FALSE(held->state().countdown);
    EXPECT_FALSE(edited->state().countdown);
    const QList<QUuid> tested = queue.controller.holdCountdowns();
    queue.controller.setAutomationOn(false);
    // The automation was turned off while the countdown was held, so resuming must not start it.
    // The claim is kept, though, and turning the switch on again brings the countdown back.
    queue.controller.resumeCountdowns(tested);
    EXPECT_FALSE(late->state().countdown);
    queue.controller.setAutomationOn(true);
    EXPECT_EQ(late->state().countdown, 1000);
}

TEST(AutomationController, WhatWasSaidOnTheWayIsOverAtTheEnd) {
    TestQueue queue;
    const auto card = queue.add({.name = u"A001"_s});
    queue.controller.startNow(card);
    queue.tell(card, {.stage = PipelineStage::analysing});
    ASSERT_TRUE(happens([&] { return card->state().stage == PipelineStage::analysing; }));
    queue.controller.skipAnalysis(card);
    // Skipping the analysis leaves a message on the running card. It describes something in
    // progress and would be wrong on a finished card, so the end of the run has to clear it.
    EXPECT_TRUE(card->state().message);
    queue.tell(card, {.stage = PipelineStage::done});
    queue.finish(card, CardStatus::verified);
    EXPECT_FALSE(card->state().message);
}

// The list of files can be long, so it is dropped as soon as a card is no longer in work. Whoever
// needs it again has to prepare the card first, which is what retry does here.
TEST(AutomationController, KeepsNoFilesOfFinishedCards) {
    TestQueue queue;
    const auto card = queue.add({.name = u"A001"_s});
    queue.controller.startNow(card);
    queue.finish(card, CardStatus::partial);
    EXPECT_TRUE(happens([&] { return card->state().prepared->scan.files.isEmpty(); }));
    queue.controller.retry(card);
    ASSERT_TRUE(happens([&] { return queue.isCopying(card); }));
    EXPECT_EQ(card->state().prepared->scan.files.size(), 1);
    queue.finish(card, CardStatus::verified);

    // Nor of one that was left out, or has left its reader without a copy.
    const auto leftOut = queue.add({.name = u"B001"_s});
    queue.controller.cancel(leftOut, false);
    EXPECT_TRUE(leftOut->state().prepared->scan.files.isEmpty());
    queue.controller.prepare(leftOut);
    EXPECT_EQ(queue.settled(leftOut)->state().prepared->scan.files.size(), 1);
}

TEST(AutomationController, ManyDisksAtOnceKeepNoCardWaiting) {
    TestQueue queue;
    std::promise<void> busy;
    // Holds up the prepare queue until the promise is kept, so that all fifty calls below pile up
    // behind it. The lambda refers to a local promise and therefore has to finish before the test
    // ends.
    QueueThreads::prepare().async([&] { busy.get_future().wait(); });
    const int before = queue.volumes->listings;
    for (int disk = 0; disk < 50; ++disk) queue.controller.chooseDestinations();
    busy.set_value();
    // Returns once the work queued before it is done, which makes the count below final.
    QueueThreads::prepare().sync([] {});
    const int once = queue.volumes->listings - before;
    EXPECT_GT(once, 0);
    // Fifty requests may lead to a few listings of the volumes, but not to one each. At least one
    // is needed, or the changes would go unnoticed.
    EXPECT_LT(once, 10);

    // What comes later is still seen.
    queue.controller.chooseDestinations();
    QueueThreads::prepare().sync([] {});
    EXPECT_GT(queue.volumes->listings, before + once);
}

TEST(AutomationController, LeavesAStartedCardInItsProject) {
    TestQueue queue;
    const Issue away(Severity::error, "dest-offline", text("Weg", "Away"));
    const auto dropped = queue.add({.name = u"A001"_s}), queued = queue.add({.name = u"B001"_s});
    queue.controller.startNow(dropped);
    queue.controller.startNow(queued);

    // Meanwhile the next production is set up, with a drive of its own.
    VolumeInfo drive = queue.drive;
    drive.uuid = u"NEXT"_s;
    drive.mountPath = queue.folder.path(u"next"_s);
    queue.volumes->set(drive);
    Project next(u"Next"_s);
    next.destinations = {{.volumeUUID = *drive.uuid}};
    // The new project becomes the current one, which would decide for cards added from now on. A
    // card that was already started has to stay with the project it was started in.
    queue.context->projects->add(next, true);
    queue.controller.chooseDestinations();
    // The second preparation makes the check below meaningful: the card was planned again while
    // the other project was current, and kept its own all the same.
    ASSERT_TRUE(happens([&] { return queue.preparations(queued) == 2; }));
    EXPECT_EQ(queue.settled(queued)->state().prepared->projectID, queue.project.id);

    queue.finish(dropped, CardStatus::partial, {away});
    queue.finish(queued, CardStatus::verified);
    // The same for a copy that goes on by itself after a drop-out, where the new plan is made
    // later still.
    ASSERT_TRUE(happens([&] { return queue.isCopying(dropped); }));
    EXPECT_EQ(dropped->state().prepared->projectID, queue.project.id);
    queue.finish(dropped, CardStatus::verified);
}

// Safe is the strongest promise the light can give, so anything open takes it away: a running
// copy, a warning nobody has acknowledged, or a card that waits or was left out.
TEST(AutomationController, SaysSafeOnlyWhenEveryCardIs) {
    TestQueue queue;
    EXPECT_EQ(queue.controller.worstStatus(), TrafficLight::idle);
    const auto card = queue.add({.name = u"A001"_s});
    queue.controller.startNow(card);
    EXPECT_EQ(queue.controller.worstStatus(), TrafficLight::running);
    const Issue slow(Severity::warning, "slow-disk", text("Langsam", "Slow"), std::nullopt, true);
    queue.finish(card, CardStatus::verified, {slow});
    EXPECT_EQ(queue.controller.worstStatus(), TrafficLight::warning);
    // Acknowledging is stored in the history under the id of the record and of the issue. The card
    // itself is not touched, yet the light must follow.
    queue.context->history->acknowledge(card->state().result->record.id, slow.id, u"Ada"_s, currentDate());
    EXPECT_EQ(queue.controller.worstStatus(), TrafficLight::safe);

    const auto other = queue.add({.name = u"B001"_s});
    EXPECT_EQ(queue.controller.worstStatus(), TrafficLight::idle);
    queue.controller.cancel(other, false);  // nobody has a copy of what is on it
    EXPECT_EQ(queue.controller.worstStatus(), TrafficLight::idle);
}

TEST(AutomationController, HearsOfDamageToTheBackupOfAWaitingCard) {
    TestQueue queue;
    CardRecord before = safeRecord(queue, queue.drive.uuid);
    queue.context->history->upsert(before);
    const auto card = queue.add({.name = u"A001"_s, .previous = before});
    ASSERT_TRUE(happens([&] { return card->state().backup.has_value(); }));
    EXPECT_FALSE(card->state().backup->dataMissing());
    before.copies.first().damagedAt = currentDate();
    // The id is unchanged, so this replaces the record saved above. The card was added with the
    // earlier one and learns of the damage only through the check that follows.
    queue.context->history->upsert(before);
    queue.controller.recheckBackups(0);
    EXPECT_TRUE(happens([&] { return card->state().backup->dataMissing(); }));
}

TEST(AutomationController, ALostCopyDoesNotComeBackBecauseItsDriveLeaves) {
    TestQueue queue;
    FakeDisks disks;
    disks.add({.name = u"sdb1"_s, .volumeUUID = queue.drive.uuid, .mountPath = queue.drive.mountPath});
    CardRecord record = safeRecord(queue, queue.drive.uuid);  // whose files were deleted
    record.copies[1].pathInVolume = QString();
    queue.context->history->upsert(record);
    const auto isMissing = [&] { return queue.controller.recordChecks().value(record.id).dataMissing(); };
    queue.controller.recheckBackups(0);
    ASSERT_TRUE(happens(isMissing));
    // Only the other one is connected.
    queue.volumes->remove(queue.drive.mountPath);
    const QString other = queue.folder.path(u"other"_s);
    TestFiles::make(other, {{u"clip"_s, 1000}});
    queue.volumes->set({.mountPath = other, .name = u"FILM_B"_s, .uuid = u"AWAY"_s});
    queue.controller.recheckBackups(0);
    // Waits until the complete copy has been seen, which proves that the new check is in. Without
    // this, the last expectation could pass on the old result.
    ASSERT_TRUE(happens(
        [&] { return !queue.controller.recordChecks().value(record.id).completeVolumes().isEmpty(); }));
    EXPECT_TRUE(isMissing());
}

// Once the drive has left, nobody could see it any more.
TEST(AutomationController, SeesThatACopyIsGoneWhateverItsCardWaitsFor) {
    TestQueue queue;
    FakeDisks disks;
    disks.add({.name = u"sdb1"_s, .volumeUUID = queue.drive.uuid, .mountPath = queue.drive.mountPath});
    // The second record is copied before the first gets its new id and project, so the two are
    // separate entries. One belongs to another project and one carries a warning; neither may keep
    // the check from running.
    CardRecord another = safeRecord(queue, queue.drive.uuid), unread = another;
    another.id = QUuid::createUuid();
    another.projectID = QUuid::createUuid();
    unread.issues << Issue(Severity::warning, "slow-disk", text("a", "b"), std::nullopt, true);
    for (CardRecord* record : {&another, &unread}) {
        record->copies[1].pathInVolume = QString();  // its files were deleted
        queue.context->history->upsert(*record);
    }
    queue.controller.recheckBackups(0);
    for (const CardRecord& record : {another, unread})
        EXPECT_TRUE(
            happens([&] { return queue.context->history->record(record.id)->driveCount() == 1; }, 10s));
}

// It may have to read a whole drive.
TEST(AutomationController, ACopyDoesNotWaitForALookAtChangedFiles) {
    TestQueue queue;
    CardRecord record = safeRecord(queue, queue.drive.uuid);
    // One tebibyte, set through resize so that a file system with sparse files needs hardly any
    // space for it. Reading it takes far longer than the test, so a look that ends early must have
    // been stopped.
    constexpr qint64 size = 1LL << 40;
    const QString clip = queue.drive.mountPath + u"/clip"_s;
    TestFiles::write(clip, {});
    ASSERT_TRUE(QFile::resize(clip, size));
    record.files[u"clip"_s] = size;
    record.fileHashes[u"clip"_s] = u"another"_s;
    record.fileDates = u"1 "_s;
    record.copies.first().pathInVolume = QString();
    queue.context->history->upsert(record);

    const auto stopped = std::make_shared<CancelToken>();
    stopped->cancel();
    // The token is cancelled beforehand, so that the question does not start a long look of its
    // own. A result of false is read as a sign that another look is under way.
    const auto isLooking = [&] { return !ChangedFiles::findInBackground(queue.context, stopped); };
    const auto staysSo = [&] {
        std::this_thread::sleep_for(300ms);
        return isLooking();
    };
    // The question itself may have been in the way of the look that it asks for.
    ASSERT_TRUE(happens([&] {
        queue.controller.recheckBackups(0);
        return isLooking() && staysSo();
    }));
    const auto card = queue.add({.name = u"A002"_s});
    queue.controller.startNow(card);
    ASSERT_TRUE(happens([&] { return queue.isCopying(card); }));
    // Asked for while a card is copying. The look at the changed files has to give way instead of
    // reading on from the drive that the copy writes to.
    queue.controller.recheckBackups(15);
    EXPECT_TRUE(happens([&] { return !isLooking(); }, 10s));
    queue.finish(card, CardStatus::verified);
}

// A long history takes long: what is in a reader, and what was copied last, does not wait for it.
TEST(AutomationController, LooksAtTheCardsInTheReadersFirst) {
    TestQueue queue;
    FakeDisks disks;
    disks.add({.name = u"sdb1"_s, .volumeUUID = queue.drive.uuid, .mountPath = queue.drive.mountPath});
    QList<CardRecord> records;
    QMap<QString, quint64> files;  // none of which is there
    // 300 records with 3000 files each make 900'000 files to look for. That takes long enough for
    // the order of the checks to be seen from outside.
    for (int file = 0; file < 3000; ++file) files[u"clip%1"_s.arg(file)] = 1000;
    for (int card = 0; card < 300; ++card) {
        CardRecord record = safeRecord(queue, queue.drive.uuid);
        record.files = files;
        // Record 0 is 300 days old and record 299 one day, so the first in the list is the oldest.
        // The card in the reader belongs to it, which puts it last by age and first by urgency.
        record.createdAt = currentDate() - std::chrono::hours(24 * (300 - card));
        record.copies[0].pathInVolume = u"R%1"_s.arg(card);
        queue.context->history->upsert(record);
        records << record;
    }
    const CardRecord& oldest = records.first();
    const auto card = queue.add({.name = u"A001"_s, .previous = oldest});
    // Kept as a reference, because the expectations below watch the same map grow. A copy would
    // stay at its first state.
    const auto& checks = queue.controller.recordChecks();
    ASSERT_TRUE(happens([&] { return card->state().backup.has_value(); }));
    EXPECT_TRUE(card->state().backup->dataMissing());
    EXPECT_EQ(checks.value(oldest.id), card->state().backup) << "the row of the record says the same";
    // The check of the card is there while others are still missing, so it did not wait for the
    // whole history. The same comparison below shows this for the newest record.
    EXPECT_LT(checks.size(), records.size());
    ASSERT_TRUE(happens([&] { return checks.contains(records.last().id); }));
    EXPECT_LT(checks.size(), records.size());
    EXPECT_TRUE(happens([&] { return checks.size() == records.size(); }, 60s));
}

TEST(AutomationController, RemembersWhatNobodyCouldRead) {
    FakeDisks disks;
    TestQueue queue;
    // What the day close would say, also after a restart.
    const auto unread = [&] {
        QStringList names;
        // Reads the file from disk each time instead of asking the controller, so it sees what has
        // really been saved and what a restart would find.
        for (const CardSight& sight : SeenCards(queue.folder.path(u"seen-cards.json"_s)).cards())
            if (!sight.isRead)
                names << sight.name + (sight.fate == CardFate::inserted ? QString() : u" (gone)"_s);
        return names;
    };
    queue.controller.start(false);
    DiskInfo slow{.name = u"sdc1"_s,
                  .medium = 1,
                  .volumeName = u"SLOW"_s,
                  .volumeUUID = u"SLOW"_s,
                  .mountPath = u"/media/SLOW"_s};
    // The disk is mounted but no volume answers for it, so it is noted as unread. Pulling it must
    // not delete the entry, since nobody knows what was on it.
    disks.add(slow);
    EXPECT_TRUE(happens([&] { return unread() == QStringList{u"SLOW"_s}; }));
    disks.remove(u"sdc1"_s);
    EXPECT_TRUE(happens([&] { return unread() == QStringList{u"SLOW (gone)"_s}; }));

    // One that can't be mounted is pulled too.
    disks.setFailure(u"sdd1"_s, u"damaged"_s);
    // This one is offered without a mount path and fails when it is mounted. It is held back while
    // it is inserted and stays on the list of unread cards after it was pulled.
    disks.offer({.name = u"sdd1"_s,
                 .medium = 2,
                 .size = 1000,
                 .isRemovable = true,
                 .fileSystem = u"exfat"_s,
                 .volumeName = u"BAD"_s});
    EXPECT_TRUE(happens([&] { return queue.controller.heldBack().contains(u"sdd1"_s); }));
    disks.remove(u"sdd1"_s);
    EXPECT_TRUE(happens([&] { return queue.controller.heldBack().isEmpty(); }));
    EXPECT_TRUE(happens([&] { return unread() == QStringList({u"SLOW (gone)"_s, u"BAD (gone)"_s}); }));
    EXPECT_EQ(queue.controller.cards().today().size(), 2);

    // Another reader can read it.
    queue.volumes->set({.mountPath = u"/media/SLOW"_s, .name = u"SLOW"_s, .isTimeMachine = true});
    slow.medium = 3;
    disks.add(slow);
    EXPECT_TRUE(happens([&] { return unread() == QStringList{u"BAD (gone)"_s}; }));

    // It is known as a drive. Its dead mount stays for a moment after it was pulled, on another disk as it
    // seems.
    disks.remove(u"sdc1"_s);
    queue.volumes->remove(u"/media/SLOW"_s);
    // The leftover mount has no volume id and another medium number; the path is all that links it
    // to the drive. It may cause a note while it lasts, but must not add another unread card.
    disks.add({.name = u"sdc1"_s, .medium = 4, .mountPath = u"/media/SLOW"_s});
    EXPECT_TRUE(happens([&] { return queue.controller.destinationNote().has_value(); }));
    disks.remove(u"sdc1"_s);
    EXPECT_TRUE(happens([&] { return !queue.controller.destinationNote(); }));
    EXPECT_EQ(unread(), QStringList{u"BAD (gone)"_s});
}

TEST(AutomationController, SaysThatACardIsEmpty) {
    TestQueue queue;
    const auto card = queue.add({.name = u"A001"_s, .bytes = 0});
    // Starting an empty card is refused on the spot with a message. It stays in the stage waiting
    // and out of the queue, and the light does not turn to safe, as nothing was copied.
    queue.controller.startNow(card);
    EXPECT_EQ(card->state().message.value().en, "The card is empty, there is nothing to copy.");
    EXPECT_EQ(card->state().stage, Stage::waiting);
    EXPECT_FALSE(card->state().queued);
    EXPECT_EQ(queue.controller.worstStatus(), TrafficLight::idle);
}

TEST(AutomationController, CopiesAKnownCardOnlyWhenAsked) {
    TestQueue queue;
    queue.controller.setAutomationOn(true);
    // With no seconds to wait, a new card would be copied at once. That this one stays in the
    // stage waiting is therefore due to its earlier record alone.
    queue.controller.setCountdownSeconds(0);
    const CardRecord before = safeRecord(queue, u"OLD"_s);  // that drive was erased since
    // The connected drive has the hardware identity of the old copy but another volume id than
    // OLD. The copy can no longer be on it, so the check reports missing data even though the
    // record still says safe.
    queue.drive.physicalIdentity = before.copies.first().physicalIdentity;
    queue.volumes->set(queue.drive);
    const auto card = queue.add({.name = u"A001"_s, .previous = before});
    EXPECT_EQ(card->state().stage, Stage::waiting);
    EXPECT_TRUE(happens([&] { return card->state().backup.has_value(); }));
    EXPECT_TRUE(card->state().backup->dataMissing());
    EXPECT_EQ(queue.controller.worstStatus(), TrafficLight::warning);
    queue.controller.copyAnyway(card);
    queue.finish(card, CardStatus::verified);
}

}  // namespace
