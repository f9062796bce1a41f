/*
 * Runs the automation controller against test drives that are connected, ejected, pulled or made
 * to fail, and checks what becomes of each card and its record. The tests put cards and drives in
 * place, start a queue and then wait with happens() or comesTo() for the state to follow, because
 * the queue works on meanwhile. Three tests replace the copying by imagined(), which holds a card
 * in the analysing stage until isOver is set.
 */
#include <gtest/gtest.h>

#include <unistd.h>

#include <QFile>

#include "Automation/AutomationController.h"
#include "Kit/Cameras.h"
#include "Kit/Eventually.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestProduction.h"
#include "Kit/UsbDisks.h"
#include "Platform/Disks.h"
#include "Reports/DayClose.h"
#include "Scan/FileScanner.h"
#include "Support/Paths.h"

// Cards and drives come and go on a running queue, which copies to them in earnest.
namespace {

using namespace std::chrono_literals;
using Stage = PipelineStage;

// Members are destroyed in reverse order, so the queue goes before the production and the disks.
// The tests with imagined copies have a queue of their own inside the test body, which is gone
// before isOver and outcome are.
class CardQueue : public testing::Test {
protected:
    UsbDisks disks;
    TestProduction film;
    AutomationController queue{film.context, {.launch = 0s, .pause = 1s}};

    void SetUp() override {
        NEEDS_DISKS();
        ejectCards(true);
        // This applies to the fixture's queue. Tests that create another one start its cards with
        // startNow().
        queue.setCountdownSeconds(0);
    }

    // Reads all settings, changes one and writes them back, so the others are kept. SetUp turns
    // ejecting on; the two tests about a second copy turn it off again.
    void ejectCards(bool afterTheCopy) {
        GlobalSettings settings = film.context->global();
        settings.ejectCards = afterTheCopy;
        film.context->setGlobal(settings);
    }

    // Whether the card is ready to go to all these drives.
    static bool takesDrives(AutomationController& queue, const CardItemPtr& card,
                            const QList<const TestDrive*>& drives) {
        // The drive must be mounted at this moment, as the volume is dereferenced unchecked.
        for (const TestDrive* drive : drives)
            queue.useAsDestination(*queue.context()->volumes->volumeFor(drive->path()));
        // Being ready is not enough: with two drives, a card may be ready while its plan still
        // names one of them. Hence the count.
        return happens([&] {
            return card->state().readyToStart() &&
                   card->state().prepared->destinations.size() == drives.size();
        });
    }

    // Adds the last digits of the process number, without leading zeros: "A" becomes "A207" in
    // process 41207 and "A5" in process 41005. Test runs at the same time thus rarely share a card
    // name.
    static QString name(const char* card) {
        return QString::fromLatin1(card) + QString::number(getpid() % 1000);
    }

    // The newest card with this name, once it is there.
    CardItemPtr card(const QString& volume) {
        CardItemPtr found;
        happens([&] {
            // New items stand at the front of the list, so the first match is the newest card, and
            // later matches must not replace it.
            for (const CardItemPtr& item : queue.items())
                if (!found && item->state().volume && item->state().volume->name == volume) found = item;
            return found != nullptr;
        });
        // Callers use the pointer at once, so a missing card ends the test here. GoogleTest's
        // ASSERT macros cannot be used in a function that returns a value. What the queue holds
        // back goes into the message, as it may explain the absence.
        if (!found)
            throw std::runtime_error("The card does not come: " +
                                     queue.heldBack().values().join(u' ').toStdString());
        return found;
    }

    // Waits for exactly this stage, and on failure reports where the card is instead, with its
    // message. It returns false as well, so that a test can stop with ASSERT_TRUE; helpers that
    // ignore the result merely record the failure and go on.
    static bool comesTo(const CardItemPtr& card, Stage stage) {
        const bool hasCome = happens([&] { return card->state().stage == stage; });
        if (!hasCome)
            ADD_FAILURE() << card->state().logName().toStdString() << " is "
                          << rawValue(card->state().stage).toStdString() << ": "
                          << card->state().message.value_or(LText()).en.toStdString();
        return hasCome;
    }

    // Empty when the record has no objection to formatting the card. Comparing with "" rather than
    // testing a flag makes a failing test print the reason.
    static std::string whyNotSafe(const CardItemPtr& card) {
        // Keeps a card that has not been copied from looking safe.
        if (!card->state().result) return "no result";
        return card->state().result->record.notSafeReason().value_or(LText()).en.toStdString();
    }

    // Copies that only take place in the queue's mind, until `isOver`.
    auto imagined() {
        // Captures the fixture, not a copy of it, so a test can change isOver and outcome while
        // the queue is running.
        return [this](CardPipeline& pipeline, const PreparedCard& card, const PipelineOptions&) {
            pipeline.onEvent({.stage = Stage::analysing});
            eventually([&] { return isOver.load(); });
            PipelineResult result;
            // The result is made up, whatever drives the card was prepared for: one clip and two
            // copies on different physical drives, with the second read done. With the outcome
            // verified, this is meant to pass as a finished backup.
            result.record.roll = card.plan.roll;
            result.record.status = outcome;
            result.record.secondReadDone = true;
            result.record.files = {{"clip", 1}};
            for (const char* drive : {"A", "B"})
                result.record.copies << VerifiedCopy{.volumeName = drive, .physicalIdentity = drive};
            return result;
        };
    }
    // Set by the test while a copy waits for it, hence atomic. Once true it stays true, so later
    // copies in the same test run straight through.
    std::atomic<bool> isOver = false;
    // Read after the wait, so a change also reaches a copy that is still being held.
    std::atomic<CardStatus> outcome = CardStatus::verified;

    // The only card, which is copied to this drive, once its clips are tested.
    static CardItemPtr testedClips(AutomationController& queue, const TestDrive& drive) {
        // Connect a single card before calling this: a second one would break the count below. The
        // destination drive may be connected already, as it holds no clips and does not count as a
        // card.
        queue.start(true);
        if (!happens([&] { return queue.items().size() == 1; }))
            throw std::runtime_error("The card does not come");
        const CardItemPtr card = queue.items().at(0);
        if (!takesDrives(queue, card, {&drive})) throw std::runtime_error("The card is not ready");
        queue.startNow(card);
        // With imagined() the card is now held here, and the caller has to set isOver to let it
        // finish. A failure is merely recorded, which is why the callers assert the stage once
        // more.
        comesTo(card, Stage::analysing);
        return card;
    }

    // Copies the card. A single write fails, the one that carries the name of a new folder, and the drive
    // stays connected.
    CardItemPtr losesANewFolder(const TestDrive& card, const TestDrive& whole, const TestDrive& failing) {
        TestProduction::shoot(card.path(), u"A001C001_260301AB"_s);
        // The drives are entered in the production before the queue starts, so no click is needed
        // to choose them. The order matters: a test further down takes the second copy for the one
        // on the failing drive.
        film.context->projects->mutate(film.project().id, [&](Project& project) {
            for (const TestDrive* drive : {&whole, &failing}) {
                const VolumeInfo volume = *film.context->volumes->volumeFor(drive->path());
                project.destinations << ProjectDestination{.volumeUUID = *volume.uuid,
                                                           .name = volume.name,
                                                           .physicalIdentity = volume.physicalIdentity};
            }
        });
        queue.start(true);
        const CardItemPtr item = this->card(Paths::name(card.path()));
        if (!happens([&] { return item->state().readyToStart(); }))
            throw std::runtime_error("The card is not ready");
        // The folder name is known once the card is prepared, so the fault can be set no earlier
        // than this, and it must be set before the copy starts.
        const QString folder = item->state().prepared->plan.rollComponents.first();
        // The fault is found by its content: it meets the write whose bytes contain the folder
        // name as exFAT stores it. The count of 1 lets the writes after it succeed.
        failing.faults().strike(Fault::Fail, Transfer::Write, DiskFaults::nameOnExFAT(folder), 1);
        queue.startNow(item);
        comesTo(item, Stage::done);
        EXPECT_EQ(item->state().result->record.status, CardStatus::partial);
        // Shows that the copy is partial because of this fault; with 0 something else would have
        // gone wrong.
        EXPECT_EQ(failing.faults().struck(), 1);
        return item;
    }

    // Asks the system for the card's device instead of looking at its mount path, because another
    // card of the same name can take over that path. A device that is gone counts as not mounted.
    static bool isMounted(const CardItemPtr& card) {
        const auto disk = Disks::current()->describe(*card->state().bsdName);
        return disk && disk->mountPath;
    }
};

TEST_F(CardQueue, CopiesWhatIsPluggedIn) {
    TestDrive early({.name = name("A"), .fileSystem = "exfat"});
    TestDrive late({.name = name("B"), .fileSystem = "exfat"});
    TestProduction::shoot(early.path(), "A001C001_260301AB");
    TestProduction::shoot(late.path(), "B001C001_260301AB", 1);
    // Ejected before the queue starts, so that its return below counts as plugging in.
    late.eject();
    queue.start(true);

    // It was there before, so it waits for a click. There are no drives yet, either.
    const CardItemPtr first = card(name("A"));
    EXPECT_TRUE(first->state().volume->isReadOnly);
    // With no drive to copy to, preparing fails. The card goes back to waiting by itself when
    // drives appear, without a call to prepare().
    ASSERT_TRUE(comesTo(first, Stage::failed));
    TestDrive driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    ASSERT_TRUE(comesTo(first, Stage::waiting));
    ASSERT_TRUE(happens(
        [&] { return first->state().readyToStart() && first->state().prepared->destinations.size() == 2; }));
    // Nobody chose these drives; they were taken into the production on their own.
    EXPECT_EQ(film.project().destinations.size(), 2);
    queue.startNow(first);
    ASSERT_TRUE(comesTo(first, Stage::done));
    EXPECT_EQ(whyNotSafe(first), "");
    // Ejecting follows the copy, so it may come a little after the stage is done.
    EXPECT_TRUE(happens([&] { return !isMounted(first); }));
    EXPECT_EQ(queue.worstStatus(), TrafficLight::safe);

    // From now on everything happens by itself.
    late.connect();
    const CardItemPtr second = card(name("B"));
    ASSERT_TRUE(comesTo(second, Stage::done));
    EXPECT_EQ(whyNotSafe(second), "");

    // Inserted again, a card is not copied again while its copies are there.
    early.eject();
    early.connect();
    // Inserting a card again makes a new item: two for the early card and one for the late one.
    ASSERT_TRUE(happens([&] { return queue.items().size() == 3; }));
    const CardItemPtr again = queue.items()[0];
    ASSERT_TRUE(happens([&] { return again->state().alreadySafe().has_value(); }));
    EXPECT_FALSE(again->state().readyToStart());
    EXPECT_EQ(queue.worstStatus(), TrafficLight::safe);
    const CardRecord record = *again->state().alreadySafe();
    // One clip missing from one of the two copies is enough to make the card no longer safe. The
    // queue does not have to notice by itself, so the test asks for another look.
    ASSERT_TRUE(QFile::remove(record.copies[1].rollPath + u'/' + record.files.firstKey()));
    queue.recheckBackups(0);
    EXPECT_TRUE(happens([&] { return again->state().readyToStart(); }));
    EXPECT_EQ(queue.worstStatus(), TrafficLight::warning);
}

// Nobody clicks anywhere.
TEST_F(CardQueue, ACardWithNewClipsGoesOnByItself) {
    TestDrive driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    queue.start(true);
    // The drives are chosen before a card arrives, so both rounds of both cameras run without
    // further help.
    for (const TestDrive* drive : {&driveA, &driveB})
        queue.useAsDestination(*film.context->volumes->volumeFor(drive->path()));
    for (const Camera::Model model : {Camera::Model::fx6, Camera::Model::recorder}) {
        Camera camera(model, {.playable = true});
        SCOPED_TRACE(camera.name());
        TestDrive card({.name = name(camera.name()), .fileSystem = "exfat", .connected = false});
        std::optional<CardRecord> first;
        for (int time = 1; time <= 2; ++time) {
            SCOPED_TRACE(time);
            // The card must be connected to be written to, but the queue must not pick it up half
            // filled. It is hidden during the shoot and ejected before cards are shown again.
            disks.hideCards(true);
            card.connect();
            camera.shoot(card.path(), 2);
            card.eject();
            disks.hideCards(false);

            // Counted before connecting, so that a leftover item from the round before is not
            // taken for the new one.
            const qsizetype before = queue.items().size();
            card.connect();
            ASSERT_TRUE(happens([&] { return queue.items().size() > before; }));
            const CardItemPtr item = queue.items()[0];
            ASSERT_TRUE(comesTo(item, Stage::done));
            EXPECT_EQ(whyNotSafe(item), "");
            EXPECT_EQ(queue.worstStatus(), TrafficLight::safe);
            const CardRecord record = item->state().result->record;
            if (!first) first = record;
            // The second round continues the first record, in the same folder, instead of starting
            // another backup.
            EXPECT_EQ(record.id, first->id);
            EXPECT_EQ(record.rollFolder, first->rollFolder);
            // Two clips are added per round, so the record counts 2 after the first and 4 after
            // the second.
            EXPECT_EQ(record.clipCount, 2 * time);
            // The queue unmounts the card itself after the copy; the test waits for that before it
            // ejects the card.
            ASSERT_TRUE(happens([&] { return !isMounted(item); }));
            card.eject();
        }
    }
}

TEST_F(CardQueue, GoesOnWhenADriveIsBack) {
    TestDrive card({.name = name("A"), .fileSystem = "exfat"});
    TestProduction::shoot(card.path(), "A001C001_260301AB");
    TestFiles::make(card.path(), {{"XDROOT/Large.BIN", 30'000'000}});
    // What the first attempt leaves there is room for the next one.
    TestDrive driveA({.name = "FILM_A"}), driveB({.name = "FILM_B", .faulty = true});
    queue.start(true);
    const CardItemPtr item = this->card(name("A"));
    ASSERT_TRUE(takesDrives(queue, item, {&driveA, &driveB}));

    // A card that waits takes the drive as soon as it comes.
    driveB.eject();
    queue.prepare(item);
    ASSERT_TRUE(happens([&] {
        return item->state().stage == Stage::waiting && item->state().prepared->destinations.size() == 1;
    }));
    driveB.connect();
    ASSERT_TRUE(happens(
        [&] { return item->state().readyToStart() && item->state().prepared->destinations.size() == 2; }));

    // The large file alone has 30,000,000 bytes, which takes about three seconds at this speed.
    // That leaves time to pull the drive in the middle of the copy.
    driveB.faults().setSpeed(10'000'000);
    queue.startNow(item);
    // Pulling earlier would test a copy that had not begun to write.
    ASSERT_TRUE(happens([&] { return item->state().progress && item->state().progress->bytesDone > 0; }));
    driveB.pull();
    ASSERT_TRUE(comesTo(item, Stage::done));
    EXPECT_EQ(item->state().result->record.status, CardStatus::partial);
    EXPECT_EQ(queue.worstStatus(), TrafficLight::error);

    driveB.connect();
    // The stage is still done from the first attempt. Without waiting for it to change, the next
    // line would be content with the old result.
    EXPECT_TRUE(happens([&] { return item->state().stage != Stage::done; }));
    ASSERT_TRUE(comesTo(item, Stage::done));
    EXPECT_EQ(whyNotSafe(item), "");
}

// What is read there after the failure comes from memory.
TEST_F(CardQueue, MountsADriveAnewThatCouldNotWrite) {
    TestDrive card({.name = name("A"), .fileSystem = "exfat"});
    TestDrive whole({.name = "FILM_A"}), failing({.name = "FILM_B", .fileSystem = "exfat", .faulty = true});
    const CardItemPtr item = losesANewFolder(card, whole, failing);
    // The drive was never unplugged and nobody calls retry(): the queue has to mount it anew and
    // go on by itself.
    ASSERT_TRUE(happens([&] { return item->state().stage != Stage::done; }));
    ASSERT_TRUE(comesTo(item, Stage::done));
    EXPECT_EQ(whyNotSafe(item), "");

    // Mounting it once more empties the system's memory of it, so the scan below sees what is
    // really on the disk.
    failing.eject();
    failing.connect();
    const CardRecord record = item->state().result->record;
    const auto copy = DayClose::locate(record.copies.value(1), film.context->volumes->mountedVolumes());
    ASSERT_TRUE(copy);
    // Compares paths and sizes with the record, so the folder whose entry was lost must be back
    // with its files.
    EXPECT_EQ(FileScanner().scan(*copy).sizes(), record.files);
}

// Its journal breaks while the copies are read back. The system tells nobody, and makes it read-only.
TEST_F(CardQueue, ADriveThatGetsReadOnlyInTheCheckIsMountedWritableAgain) {
    TestDrive card({.name = name("A"), .fileSystem = "exfat"});
    TestProduction::shoot(card.path(), "A001C001_260301AB");
    TestFiles::make(card.path(), {{"XDROOT/Large.BIN", 20'000'000}});
    TestDrive whole({.name = "FILM_A"}), failing({.name = "FILM_B", .faulty = true});
    queue.start(true);
    const CardItemPtr item = this->card(name("A"));
    ASSERT_TRUE(takesDrives(queue, item, {&whole, &failing}));
    // Reading back 20,000,000 bytes takes about two seconds at this speed, long enough to break
    // the drive during the check.
    failing.faults().setSpeed(10'000'000);
    queue.startNow(item);
    // Strikes after the copying, so that the clips themselves are written and the trouble falls
    // into the check.
    ASSERT_TRUE(comesTo(item, Stage::verifying));
    failing.faults().strike(Fault::Fail, Transfer::Write, QByteArray::fromHex("c03b3998"));  // of its journal
    // Gives 0 or the error number. Without fsync the write could end in memory and seem to
    // succeed.
    const auto somebodyWrites = [&](const char* name) {
        QFile file(failing.path(name));
        return file.open(QIODevice::WriteOnly) && fsync(file.handle()) == 0 ? 0 : errno;
    };
    // The first writer meets the broken journal and gets an input/output error. The file system
    // then turns read-only, which the second writer finds out on opening the file.
    EXPECT_EQ(somebodyWrites("one"), EIO);
    EXPECT_EQ(somebodyWrites("two"), EROFS);
    // The disk works again, but the file system stays read-only until it is mounted anew.
    failing.faults().heal();

    ASSERT_TRUE(comesTo(item, Stage::done));
    // The first attempt must not pass as safe, even though the clips were copied.
    EXPECT_NE(whyNotSafe(item), "");
    ASSERT_TRUE(happens([&] { return item->state().stage != Stage::done; }));
    ASSERT_TRUE(comesTo(item, Stage::done));
    EXPECT_EQ(whyNotSafe(item), "");
    const CardRecord record = item->state().result->record;
    // Each copy has its MHL file in the end, which takes a drive that can be written to.
    for (const VerifiedCopy& copy : record.copies) EXPECT_TRUE(copy.mhlFile) << copy.volumeName.toStdString();
}

TEST_F(CardQueue, AsksForADriveThatCannotBeMountedAnew) {
    TestDrive card({.name = name("A"), .fileSystem = "exfat"});
    TestDrive whole({.name = "FILM_A"}), failing({.name = "FILM_B", .fileSystem = "exfat", .faulty = true});
    // An open file keeps the drive busy, so it cannot be unmounted. It is opened before the copy,
    // to be in the way when the queue tries.
    QFile inUse(failing.path(u"notes.txt"_s));
    ASSERT_TRUE(inUse.open(QIODevice::WriteOnly));
    const CardItemPtr item = losesANewFolder(card, whole, failing);
    ASSERT_TRUE(happens([&] { return queue.destinationNote().has_value(); }));
    EXPECT_TRUE(queue.destinationNote()->en.endsWith("Please eject the drive and plug it in again."));
    // The card shows the same text as the queue, so the request is found in either place.
    EXPECT_EQ(item->state().message, queue.destinationNote());

    // The drive must no longer be busy, or the test could not eject it either.
    inUse.close();
    failing.eject();
    failing.connect();
    ASSERT_TRUE(happens([&] { return item->state().stage != Stage::done; }));
    ASSERT_TRUE(comesTo(item, Stage::done));
    EXPECT_EQ(whyNotSafe(item), "");
    EXPECT_TRUE(happens([&] { return !queue.destinationNote(); }));
}

// What a crash, a power cut or the end of the session leaves behind.
TEST_F(CardQueue, GoesOnAfterARestartOnceEverythingIsThere) {
    TestDrive card({.name = name("A"), .fileSystem = "exfat"}),
        other({.name = name("B"), .fileSystem = "exfat"});
    TestProduction::shoot(card.path(), "A001C001_260301AB");
    TestProduction::shoot(other.path(), "B001C001_260301AB", 1);
    TestFiles::make(card.path(), {{"XDROOT/Large.BIN", 30'000'000}});
    TestDrive driveA({.name = "FILM_A"}), driveB({.name = "FILM_B", .faulty = true});
    QUuid record;
    {
        // This queue lives until the end of the block, like a program that is closed. The
        // fixture's queue, started further down, plays the next launch with the same history.
        AutomationController before(film.context, {.launch = 0s, .pause = 1s});
        before.start(true);
        ASSERT_TRUE(happens([&] { return before.items().size() == 2; }));
        // Both cards were there at the start, so their order is open: index 0 if the first is card
        // A, otherwise 1.
        const CardItemPtr item = before.items()[before.items()[0]->state().volume->name == name("A") ? 0 : 1];
        ASSERT_TRUE(takesDrives(before, item, {&driveA, &driveB}));
        driveB.faults().setSpeed(10'000'000);
        before.startNow(item);
        ASSERT_TRUE(happens([&] { return item->state().progress && item->state().progress->bytesDone > 0; }));
        // Stops the copy midway but still yields a record, whose id is needed to follow it across
        // the restart.
        before.cancel(item, true);
        ASSERT_TRUE(comesTo(item, Stage::done));
        record = item->state().result->record.id;
    }
    // A cancelled copy was closed properly. Setting the status back to copying makes the record
    // look like one whose program ended in the middle.
    film.context->history->modify(record, [](CardRecord& card) { card.status = CardStatus::copying; });
    driveB.eject();
    // Another production has begun meanwhile, and the automation is off.
    const QUuid project = film.project().id;
    film.context->projects->add(Project("Next"), true);

    // Whatever runs from here on does so because it was interrupted, not because cards are copied
    // automatically.
    queue.setAutomationOn(false);
    queue.start(true);
    const CardItemPtr item = this->card(name("A")), found = this->card(name("B"));
    ASSERT_TRUE(comesTo(item, Stage::waiting));
    ASSERT_TRUE(happens([&] { return item->state().message.has_value(); }));
    EXPECT_TRUE(item->state().message->en.contains("FILM_B"));
    // One of its two drives is missing, so the card has to hold still. Two seconds without a start
    // count as proof.
    EXPECT_FALSE(happens([&] { return item->state().isRunning(); }, 2s));

    driveB.connect();
    ASSERT_TRUE(comesTo(item, Stage::done));
    EXPECT_EQ(whyNotSafe(item), "");
    // The interrupted record is continued, and it stays with the production it began in, not with
    // the one added since.
    EXPECT_EQ(item->state().result->record.id, record);
    EXPECT_EQ(item->state().result->record.projectID, project);
    EXPECT_FALSE(found->state().isRunning() || found->state().result) << "it waits for a click";
}

TEST_F(CardQueue, ASecondCopyThatLosesADriveStaysOneCopy) {
    ejectCards(false);
    TestDrive card({.name = name("A"), .fileSystem = "exfat"});
    TestProduction::shoot(card.path(), "A001C001_260301AB");
    TestFiles::make(card.path(), {{"XDROOT/Large.BIN", 30'000'000}});
    // 256 << 20 is 268,435,456 bytes, which leaves room for several copies of a card of some 30
    // MB.
    TestDrive driveA({.name = "FILM_A", .size = 256 << 20}),
        driveB({.name = "FILM_B", .size = 256 << 20, .faulty = true});
    queue.start(true);
    const CardItemPtr item = this->card(name("A"));
    ASSERT_TRUE(takesDrives(queue, item, {&driveA, &driveB}));
    queue.startNow(item);
    ASSERT_TRUE(comesTo(item, Stage::done));
    EXPECT_EQ(whyNotSafe(item), "");

    // Inserted again, without a drive: the card is known, and nothing is wrong.
    card.eject();
    driveA.eject();
    driveB.eject();
    card.connect();
    ASSERT_TRUE(happens([&] { return queue.items().size() == 2; }));
    const CardItemPtr again = queue.items()[0];
    ASSERT_TRUE(comesTo(again, Stage::waiting));
    // The card is recognised from the history alone, with neither of its drives connected.
    EXPECT_TRUE(happens([&] { return again->state().backup.has_value(); }));
    driveA.connect();
    driveB.connect();
    ASSERT_TRUE(happens(
        [&] { return again->state().alreadySafe() && again->state().prepared->destinations.size() == 2; }));

    driveB.faults().setSpeed(10'000'000);
    // A card that is already safe does not count as ready to start, so a second copy has to be
    // asked for explicitly.
    queue.copyAnyway(again);
    ASSERT_TRUE(happens([&] { return again->state().progress && again->state().progress->bytesDone > 0; }))
        << again->state().message.value_or(LText()).en.toStdString();
    driveB.pull();
    ASSERT_TRUE(comesTo(again, Stage::done));
    EXPECT_EQ(again->state().result->record.status, CardStatus::partial);
    driveB.connect();
    ASSERT_TRUE(happens([&] { return again->state().stage != Stage::done; }));
    ASSERT_TRUE(comesTo(again, Stage::done));
    EXPECT_EQ(whyNotSafe(again), "");
    // One record for the first copy and one for the second. The attempt after the lost drive
    // continues the second record and adds no third.
    EXPECT_EQ(film.context->history->cards().size(), 2);
    for (const CardRecord& record : film.context->history->cards()) EXPECT_TRUE(record.safeToFormat());
}

TEST_F(CardQueue, OffersASecondCopyWhenTheSecondDriveComes) {
    ejectCards(false);
    TestDrive card({.name = name("A"), .fileSystem = "exfat"});
    TestProduction::shoot(card.path(), "A001C001_260301AB");
    TestDrive driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    driveB.eject();
    queue.start(true);
    const CardItemPtr item = this->card(name("A"));
    ASSERT_TRUE(takesDrives(queue, item, {&driveA}));
    queue.startNow(item);
    ASSERT_TRUE(comesTo(item, Stage::done));
    // A single drive is enough for the status verified, and while no other drive is there, there
    // is nothing to retry.
    EXPECT_EQ(item->state().result->record.status, CardStatus::verified);
    EXPECT_FALSE(queue.canRetry(item));

    driveB.connect();
    // The offer appears with the drive, but the copy waits for the call to retry().
    ASSERT_TRUE(happens([&] { return queue.canRetry(item); }));
    queue.retry(item);
    ASSERT_TRUE(comesTo(item, Stage::done));
    EXPECT_EQ(whyNotSafe(item), "");
    EXPECT_FALSE(queue.canRetry(item));
}

TEST_F(CardQueue, TellsCardsOfTheSameNameApart) {
    // Hides the fixture's queue, which is not started in this test.
    AutomationController queue(film.context, {.run = imagined()});
    TestDrive first({.name = name("A"), .fileSystem = "exfat"}),
        next({.name = name("A"), .fileSystem = "exfat"});
    for (const TestDrive* card : {&first, &next}) TestFiles::make(card->path(), {{"DCIM/clip", 1000}});
    // Both cards have the same name, so one has to be away while the other is found and mounted.
    next.eject();
    const TestDrive driveA({.name = "FILM_A"});
    const CardItemPtr copied = testedClips(queue, driveA);
    ASSERT_EQ(copied->state().stage, Stage::analysing);

    first.eject();
    next.connect();
    ASSERT_TRUE(happens([&] { return queue.items().size() == 2; }));
    const CardItemPtr waiting = queue.items()[0];
    // The path is the same for both cards; the volume's UUID is what tells them apart.
    EXPECT_EQ(waiting->state().mountPath, copied->state().mountPath);
    EXPECT_NE(waiting->state().volume->uuid, copied->state().volume->uuid);
    ASSERT_TRUE(comesTo(waiting, Stage::waiting));
    isOver = true;
    ASSERT_TRUE(comesTo(copied, Stage::done));
    // The finished copy would normally eject its card. Another card now sits at that path, and it
    // has not been copied yet.
    EXPECT_FALSE(happens([&] { return !isMounted(waiting); }, 2s));  // nobody ejects it

    // Removing the second card cancels its own item and leaves the finished one alone, although
    // they shared a path.
    next.eject();
    ASSERT_TRUE(comesTo(waiting, Stage::cancelled));
    EXPECT_EQ(waiting->state().message->en, "card removed");
    EXPECT_EQ(copied->state().stage, Stage::done);
}

TEST_F(CardQueue, ACardThatIsUnmountedForItsLockWasNotPulled) {
    AutomationController queue(film.context, {.run = imagined()});
    const TestDrive card({.name = name("A"), .fileSystem = "exfat"});
    TestFiles::make(card.path(), {{"DCIM/clip", 1000}});
    const TestDrive driveA({.name = "FILM_A"});
    const CardItemPtr copied = testedClips(queue, driveA);
    ASSERT_EQ(copied->state().stage, Stage::analysing);

    const QString device = *copied->state().bsdName;
    // Unmounting leaves the device attached, unlike ejecting. The card counts as absent for a
    // while, but its item must survive.
    ASSERT_EQ(Disks::current()->unmount(device, 20s), std::nullopt);
    ASSERT_TRUE(happens([&] { return !queue.isThere(copied); }));
    ASSERT_EQ(Disks::current()->mount(device, true, 20s), std::nullopt);
    ASSERT_TRUE(happens([&] { return queue.isThere(copied); }));
    isOver = true;
    EXPECT_TRUE(happens([&] { return !isMounted(copied); })) << "it is ejected as usual";
    // The same card came back to the same item, so no second one was made.
    EXPECT_EQ(queue.items().size(), 1);
}

// It may hold new clips by then.
TEST_F(CardQueue, LooksAgainAtACardThatWasAwayWhileItsClipsWereTested) {
    AutomationController queue(film.context, {.run = imagined()});
    TestDrive card({.name = name("A"), .fileSystem = "exfat"});
    TestFiles::make(card.path(), {{"DCIM/clip", 1000}});
    const TestDrive driveA({.name = "FILM_A"});
    const CardItemPtr copied = testedClips(queue, driveA);
    ASSERT_EQ(copied->state().stage, Stage::analysing);

    // Unlike a mere unmount, this takes the card away, and somebody could have filmed on it before
    // it returned.
    card.eject();
    ASSERT_TRUE(happens([&] { return !queue.isThere(copied); }));
    card.connect();
    ASSERT_TRUE(happens([&] { return queue.isThere(copied); }));
    isOver = true;
    // The new item appears after the held copy has ended; until then the returned card belongs to
    // the old one.
    ASSERT_TRUE(happens([&] { return queue.items().size() == 2; }));
    EXPECT_EQ(copied->state().stage, Stage::done);
    EXPECT_EQ(queue.items()[0]->state().volume->uuid, copied->state().volume->uuid);
    EXPECT_FALSE(happens([&] { return !isMounted(queue.items()[0]); }, 2s));  // nobody ejects it
    // The old copy is verified, but the card that is inserted now has not been looked at, so the
    // light must not be green.
    EXPECT_NE(queue.worstStatus(), TrafficLight::safe);

    // Nor is one ignored whose copy has failed.
    outcome = CardStatus::failed;
    const CardItemPtr again = queue.items()[0];
    ASSERT_TRUE(happens([&] { return again->state().readyToStart(); }));
    // The outcome was changed before this start, and isOver is still true, so the copy fails
    // without being held.
    queue.startNow(again);
    ASSERT_TRUE(comesTo(again, Stage::failed));
    card.eject();
    card.connect();
    EXPECT_TRUE(happens([&] { return queue.items().size() == 3; }));
}

TEST_F(CardQueue, NamesWhatGivesItTrouble) {
    // This one can only be used as it is.
    disks.refuseReadOnly(true);
    TestDrive stubborn({.name = name("A"), .fileSystem = "exfat"});
    TestFiles::make(stubborn.path(), {{"DCIM/clip", 1000}});
    // And this one does not answer for a while.
    TestDrive slow({.name = "SLOW", .faulty = true});
    TestFiles::make(slow.path(), {{"DCIM/clip", 1000}});
    slow.eject();
    // Connecting it again empties the system's memory of the drive, so reading it has to go to the
    // disk. The fault is set afterwards, so that it does not hinder the connecting.
    slow.connect();
    slow.faults().strike(Fault::Hang, Transfer::Read);

    queue.start(true);
    // A card that refuses to be mounted read-only is still accepted, but the state says so.
    EXPECT_TRUE(card(name("A"))->state().mountedWritable);
    EXPECT_TRUE(happens([&] { return queue.destinationNote().has_value(); }));
    EXPECT_EQ(queue.destinationNote().value_or(LText()).en,
              "“SLOW” does not answer. Vasterline keeps trying.");
    // The silent drive is named in the note and does not hold up the other card.
    EXPECT_EQ(queue.items().size(), 1);
    slow.faults().heal();
    // It is picked up as soon as it answers, without being plugged in again, and the note
    // disappears.
    EXPECT_EQ(card("SLOW")->state().mountPath, slow.path());
    EXPECT_FALSE(queue.destinationNote());
}

}  // namespace
