/*
 * Checks what a run of the card pipeline records, reports and leaves on the drives when something
 * goes wrong on the way. A test usually films clips onto a test card, lets TestProduction plan and
 * run the copy, and strikes at a chosen stage through at(): it pulls, ejects or freezes a drive,
 * cancels the run or kills the process. prepare() and run() are called apart where something has
 * to change between plan and copy, offload() does both. The result is then compared with the
 * expected issues, the history and the files on the drives.
 */
#include "Automation/CardPipeline.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <csignal>

#include "Automation/BackupCheck.h"
#include "Automation/ChangedFiles.h"
#include "Automation/CopiesOnDisk.h"
#include "Automation/MHLMaintenance.h"
#include "Cards/MediaTypes.h"
#include "Cards/ShootDay.h"
#include "Kit/Cameras.h"
#include "Kit/Eventually.h"
#include "Kit/OtherMHLTool.h"
#include "Kit/TestClips.h"
#include "Kit/TestClock.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestProduction.h"
#include "Kit/TestQueue.h"
#include "Platform/DriveReader.h"
#include "Reports/DayClose.h"
#include "Reports/LocalReports.h"
#include "Support/IssueCode.h"
#include "Support/Paths.h"
#include "Support/Program.h"
#include "Volumes/Shell.h"
#include "Workflow/BackupCopier.h"
#include "Workflow/DriveCheck.h"

// What can go wrong on the way of a card, with real cards and drives. That all goes well is in the journey
// test.
namespace {

using Stage = PipelineStage;

// Leaves out issues of severity info, names each code once and sorts, so that an expected string
// such as "dest-offline mhl-write" depends neither on the order nor on the number of issues.
QString codes(const QList<Issue>& issues) {
    QStringList codes;
    for (const Issue& issue : issues)
        if (issue.severity != Severity::info) codes << issue.code;
    codes.removeDuplicates();
    codes.sort();
    return codes.join(' ');
}

// Empty when nothing speaks against formatting the card. Comparing with "" instead of testing
// safeToFormat() puts the reason into the message of a failed test.
std::string whyNotSafe(const CardRecord& record) {
    return record.notSafeReason().value_or(LText()).en.toStdString();
}

// Does something once, when the run comes to a stage and something is under way there.
TestProduction::OnEvent at(Stage stage, std::function<void(CardPipeline&)> strike) {
    // The flag lies in a shared_ptr because a once_flag cannot be copied, while the handler can.
    // Copies of one handler share it and strike once between them, so a result of at() serves a
    // single run.
    return
        [=, once = std::make_shared<std::once_flag>()](CardPipeline& pipeline, const PipelineEvent& event) {
            // An event need not carry progress, so at stages such as copying, verifying and
            // analysing the strike waits for one that does: only then is work under way. mhl and
            // reports, like the stages before copying, are struck at their first event.
            const bool isUnderWay =
                event.progress || stage < Stage::copying || stage == Stage::mhl || stage == Stage::reports;
            if (event.stage == stage && isUnderWay) std::call_once(*once, [&] { strike(pipeline); });
        };
}

class CardPipelineTests : public testing::Test {
protected:
    TestProduction film;

    void shootTwoClips(const TestDrive& card) {
        film.shoot(card.path(), "A001C001_260301AB", 1);
        film.shoot(card.path(), "A001C002_260301AB", 2, 20);
    }

    // The second of them, when it is read next.
    void readWronglyOnce(TestDrive& card) {
        // Reads the clip before the card is ejected and connected again, so that the next run has
        // to ask the card itself and does not get what this reading left in the system's cache.
        const QByteArray clip = TestFiles::read(card.path("XDROOT/Clip/A001C002_260301AB.MXF"));
        card.eject();
        card.connect();
        // The fault recognises its place by 16 bytes of content. A run of equal bytes could occur
        // elsewhere and be struck there, so the place moves on from the middle until the 16 bytes
        // have at least 12 different values. The last argument below lets one reading go wrong;
        // the next one gets the true bytes.
        qsizetype place = clip.size() / 2;  // where the clip is like nothing else on the card
        while (QSet<char>(clip.begin() + place, clip.begin() + place + 16).size() < 12) ++place;
        card.faults().strike(Fault::Change, Transfer::Read, clip.mid(place, 16), 1);
    }
};

TEST_F(CardPipelineTests, ADriveThatGoesAtAnyStageIsLeftOut) {
    NEEDS_DISKS();
    // What counts is whether the drive goes before its copy is verified: up to verifying one copy
    // is left, from mhl on there are two. The codes name the work that could no longer be done on
    // it. At preflight mhl-write is absent, because the drive was left out before anything was to
    // be written there.
    const struct {
        Stage stage;
        qsizetype copies;  // in the end
        QString codes;
    } cases[] = {
        {Stage::preflight, 1, "dest-offline"},           {Stage::copying, 1, "dest-offline mhl-write"},
        {Stage::verifying, 1, "dest-offline mhl-write"}, {Stage::mhl, 2, "mhl-write"},
        {Stage::analysing, 2, "report-write"},           {Stage::reports, 2, "report-write"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(rawValue(test.stage).toStdString());
        TestDrive card({.name = "A001"}), going({.name = "GOING"}), staying({.name = "STAYING"});
        shootTwoClips(card);
        PipelineResult result = film.offload(card.path(), {going.path(), staying.path()},
                                             at(test.stage, [&](CardPipeline&) { going.pull(); }));
        // Whether a file was on its way just then is up to chance.
        if (test.stage == Stage::copying || test.stage == Stage::verifying)
            result.issues.removeIf([](const Issue& issue) { return issue.is("dest-write"); });
        EXPECT_EQ(codes(result.issues), test.codes);
        ASSERT_EQ(result.record.copies.size(), test.copies);
        // Holds for both outcomes: STAYING is either the only copy or the second one after GOING,
        // in the order of the drives.
        EXPECT_EQ(result.record.copies.last().volumeName, "STAYING");
        EXPECT_EQ(result.record.safeToFormat(), test.copies == 2);
        EXPECT_EQ(result.record.clipTests.size(), 2);  // from the other copy, if need be
        EXPECT_FALSE(QFile::exists(going.path()));     // nothing landed on the system's disk
        ASSERT_FALSE(result.reportFiles.isEmpty());
        EXPECT_TRUE(Paths::liesIn(result.reportFiles.first(), staying.path()));
    }
}

// A camera's SSD has taken a backup before it went into the camera again.
TEST_F(CardPipelineTests, CopiesOnACardAreNoPartOfIt) {
    NEEDS_DISKS();
    film.leaveOutPDF();
    TestDrive card({.name = "A001"}), ssd({.name = "SSD"}), driveA({.name = "FILM_A"}),
        driveB({.name = "FILM_B"});
    film.shoot(card.path(), "A001C001_260301AB");
    // Makes the SSD the holder of one of the two copies of the first card, which is why formatting
    // it matters later.
    const CardRecord first = film.offload(card.path(), {driveA.path(), ssd.path()}).record;
    EXPECT_TRUE(first.safeToFormat());
    // Whoever copies a backup drive by hand wants what lies there.
    const auto whole = film.prepare(ssd.path(), {driveA.path(), driveB.path()}).scan.sizes();
    EXPECT_TRUE(
        std::ranges::any_of(whole.keys(), [](const QString& file) { return file.contains("A001C001"); }));
    ssd.inCamera([&](const QString& path) { film.shoot(path, "B001C001_260301AB"); });
    ssd.connect();
    const auto uuid = film.context->volumes->info(ssd.path())->uuid;

    // The same call as above, but now the earlier copy is left out, because a camera has filmed on
    // the SSD in between.
    const PreparedCard prepared = film.prepare(ssd.path(), {driveA.path(), driveB.path()});
    const PipelineResult result = film.run(prepared);
    // Formatted, it would take a copy of the first card with it.
    EXPECT_EQ(codes(result.issues), "copies-left-out holds-copies");
    // Being backed up and being free to be formatted are two things here: the new clip has its
    // copies, yet neededOn() still names the first roll for this volume.
    EXPECT_FALSE(result.record.safeToFormat());
    EXPECT_TRUE(result.record.isBackedUp());
    for (const auto& file : result.record.files.keys())
        EXPECT_FALSE(file.contains("A001C001")) << file.toStdString();
    EXPECT_EQ(CopiesOnDisk::neededOn(*film.context->history, uuid), QStringList(first.roll));

    // What somebody has put beside a copy is in nobody's backup.
    TestFiles::write(ssd.path(*first.copies.last().pathInVolume + "/new.mov"), "film");
    // new.mov lies in the folder of the copy, but the first card's record does not know it, so it
    // must not be left out with the rest.
    const auto more = film.prepare(ssd.path(), {driveA.path(), driveB.path()}).scan.sizes();
    EXPECT_TRUE(more.contains(*first.copies.last().pathInVolume + "/new.mov"));
}

TEST_F(CardPipelineTests, ADriveThatHangsAtAnyStageHoldsUpNobody) {
    NEEDS_DISKS();
    // The freeze lasts until heal(), so the run can end only by giving up on the drive. A short
    // patience keeps each round short.
    film.patience = std::chrono::seconds(4);
    // Analysing reads the clips, so there reading freezes; at the other stages it is writing.
    // HANGING keeps its copy from mhl on, because it is verified by then.
    const struct {
        Stage stage;
        Transfer transfer;
        qsizetype copies;
    } cases[] = {
        {Stage::copying, Transfer::Write, 1},
        {Stage::mhl, Transfer::Write, 2},
        {Stage::analysing, Transfer::Read, 2},
        {Stage::reports, Transfer::Write, 2},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(rawValue(test.stage).toStdString());
        TestDrive card({.name = "A001"}), hanging({.name = "HANGING", .faulty = true}),
            other({.name = "OTHER"});
        shootTwoClips(card);
        const PreparedCard prepared = film.prepare(card.path(), {hanging.path(), other.path()});
        const PipelineResult result = film.run(
            prepared, {.clipTimeLimit = 4},
            at(test.stage, [&](CardPipeline&) { hanging.faults().strike(Fault::Hang, test.transfer); }));
        // Up to this call, whatever touches the drive would hang, the checks of this round
        // included.
        hanging.faults().heal();
        EXPECT_EQ(result.record.copies.size(), test.copies);
        EXPECT_EQ(result.record.copies.last().volumeName, "OTHER");
        EXPECT_EQ(result.record.clipTests.size(), 2);
        EXPECT_TRUE(std::ranges::any_of(
            result.reportFiles, [&](const QString& file) { return Paths::liesIn(file, other.path()); }));
    }
}

// Its file system is a program here, and whoever asks it for anything hangs, too.
TEST_F(CardPipelineTests, ACardThatHangsKeepsNothingFromTheDrives) {
    NEEDS_DISKS();
    film.patience = std::chrono::seconds(4);
    film.leaveOutPDF();  // a page would be waited for
    TestDrive card({.name = "A001", .fileSystem = "exfat", .faulty = true}), driveA({.name = "FILM_A"}),
        driveB({.name = "FILM_B"});
    shootTwoClips(card);
    const PreparedCard prepared = film.prepare(card.path(), {driveA.path(), driveB.path()});
    // Slowed only after prepare(), so that the scan is not held up and the reading at verifying
    // lasts long enough to be struck.
    card.faults().setSpeed(5'000'000);
    const PipelineResult result = film.run(
        prepared, {.clipTimeLimit = 4},
        at(Stage::verifying, [&](CardPipeline&) { card.faults().strike(Fault::Hang, Transfer::Read); }));
    card.faults().heal();
    // Only the second reading of the card is lost. Both copies still count and have their hash
    // lists, and the reports are on the first drive.
    EXPECT_EQ(codes(result.issues), "second-read-hung");
    ASSERT_EQ(result.record.copies.size(), 2);
    for (const VerifiedCopy& copy : result.record.copies) EXPECT_TRUE(copy.mhlFile);
    EXPECT_TRUE(Paths::liesIn(result.reportFiles.value(0), driveA.path()));
}

TEST_F(CardPipelineTests, AFullDriveIsNamedAndTheOtherFinishes) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001"}), full({.name = "FULL"}), other({.name = "OTHER"});
    shootTwoClips(card);
    const PreparedCard prepared = film.prepare(card.path(), {full.path(), other.path()});
    // Filled after the plan was made, so the plan still counts on the space and the run itself
    // meets the full drive.
    full.fillUp(2 << 20);
    const PipelineResult result = film.run(prepared);
    EXPECT_EQ(result.record.status, CardStatus::partial);
    EXPECT_EQ(result.record.copies.size(), 1);
    // A full drive is no faulty one, so it must not be marked as untrusted. The next plan names
    // the lack of space before anything is copied.
    for (const ProjectDestination& drive : film.project().destinations) EXPECT_FALSE(drive.untrusted);
    EXPECT_EQ(codes(film.prepare(card.path(), {full.path(), other.path()}).preflight.issues), "space");
}

// One write that fails may take along what lay there already.
TEST_F(CardPipelineTests, ACopyGoesOnWhereADriveHasLostTheBeginningOfAClip) {
    NEEDS_DISKS();
    // The fault lies at byte 20,000,000 of this file, so the write that fails is not one of the
    // clip. The clip can thus be noted as copied, which the assertion on its status requires.
    const TestFile last{"XDROOT/Z.BIN", 30'000'000};
    TestDrive card({.name = "A001"}), whole({.name = "WHOLE", .size = 128 << 20}),
        failing({.name = "FAILING", .size = 128 << 20, .faulty = true});
    film.shoot(card.path(), "A001C001_260301AB");
    TestFiles::make(card.path(), {last});
    failing.faults().strike(Fault::Fail, Transfer::Write, TestFiles::bytesAt(last, 20'000'000), 1);
    const QStringList drives{whole.path(), failing.path()};
    const PipelineResult first = film.offload(card.path(), drives);
    EXPECT_EQ(first.record.copies.size(), 1);
    EXPECT_TRUE(film.project().destinations[1].untrusted);
    failing.eject();
    failing.connect();

    const DestinationState& lost = first.job.destinations[1];
    const auto shot = std::ranges::find_if(
        first.job.files, [](const ScannedFile& file) { return MediaTypes::isFootage(file.relativePath); });
    ASSERT_EQ(lost.status(shot->relativePath), DestFileStatus::copied);
    const QString clip = lost.rootPath + u'/' + shot->relativePath;
    // Zeros replace the first 300,000 bytes and the rest stays, so the size is the same. With the
    // date restored as well, nothing but the content shows the damage, and the second run has to
    // notice it there.
    TestFiles::write(clip, QByteArray(300'000, '\0') + TestFiles::read(clip).mid(300'000));
    TestFiles::setModified(clip, shot->modificationDate);

    const PipelineResult second = film.offload(card.path(), drives);
    EXPECT_EQ(whyNotSafe(second.record), "");
    // The same folder as before: the run mends the copy in its place and does not begin another
    // one beside it.
    EXPECT_EQ(second.record.rollFolder, first.record.rollFolder);
    EXPECT_EQ(second.record.copies.size(), 2);
}

// The drive is full of this very card: of a half-written file that the next copy removes, and of all that is
// in its place already.
TEST_F(CardPipelineTests, ADriveHasRoomForTheRestOfItsOwnCard) {
    NEEDS_DISKS();
    constexpr qint64 size = 24 << 20;
    TestDrive card({.name = "A001"}), driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    const QStringList drives{driveA.path(), driveB.path()};
    film.shoot(card.path(), "A001C001_260301AB");
    // Runs the card up to a stage and cancels there. At preflight that is enough to learn the roll
    // folder before a clip is copied.
    const auto stopAt = [&](Stage stage) {
        return film.offload(card.path(), drives,
                            at(stage, [](CardPipeline& pipeline) { pipeline.cancel->cancel(); }));
    };
    const QString roll = stopAt(Stage::preflight).job.destinations.value(0).rootPath;
    const QString clip = "/XDROOT/Clip/A001C002_260301AB.MXF", part = roll + "/XDROOT/Clip/.C2.1a.tmpart";
    TestFiles::make(card.path(), {{clip, size}});
    // The half-written file is as large as the clip, 24 MiB, while fillUp() gets 8 MiB. The plan
    // has to count this file as room to be had, or it would report space for a copy that fits.
    TestFiles::write(part, QByteArray(size, 'x'));  // the computer lost its power
    driveA.fillUp(8 << 20);
    EXPECT_EQ(codes(film.prepare(card.path(), drives).preflight.issues), "");
    EXPECT_EQ(film.offload(card.path(), drives).record.copies.size(), 2);

    // A later clip, whose copy is stopped when it is in place.
    QFile::remove(driveA.path(".filler"));
    TestFiles::make(card.path(), {{"/XDROOT/Clip/A001C003_260301AB.MXF", 4 << 20}});
    // Stopped at verifying, the new clip of 4 MiB is on the drive but in no verified copy yet. The
    // plan must not ask for its space a second time, although fillUp() now gets only 3 MiB.
    stopAt(Stage::verifying);
    driveA.fillUp(3 << 20);
    EXPECT_EQ(codes(film.prepare(card.path(), drives).preflight.issues), "");
}

// A camera without a clock gives the number of a deleted photo, its size and its date to the next one.
TEST_F(CardPipelineTests, APhotoTakesThePlaceOfNoOtherHoweverOftenItIsTried) {
    NEEDS_DISKS();
    TestDrive card({.name = "PHOTOS"}), driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    const QStringList drives{driveA.path(), driveB.path()};
    const Date noClock = dateFromSeconds(946'684'800);
    const QString deleted = "/DCIM/100MEDIA/IMG_0002.DNG", next = "/DCIM/100MEDIA/IMG_0003.DNG";
    TestFiles::make(card.path(),
                    {{"/DCIM/100MEDIA/IMG_0001.DNG", 50'000, noClock}, {deleted, 50'000, noClock}});
    const QByteArray photo = TestFiles::read(card.path(deleted));
    const PipelineResult first = film.offload(card.path(), drives);
    ASSERT_EQ(first.record.copies.size(), 2);
    // The photo under the old number has the size and date of the deleted one; the last argument
    // gives it other content. IMG_0003 is a further photo that stands in nobody's way.
    TestFiles::make(card.path(), {{deleted, 50'000, noClock, 1}, {next, 50'000, noClock}});
    // One conflict must not leave anything behind that lets the next attempt pass. Each of the
    // three has to report it again and leave the first photo on both drives as it was.
    for (int attempt = 0; attempt < 3; ++attempt) {
        const PipelineResult again = film.offload(card.path(), drives);
        EXPECT_EQ(codes(again.issues), "conflict") << attempt;
        EXPECT_FALSE(again.record.safeToFormat());
        for (const VerifiedCopy& copy : first.record.copies)
            EXPECT_TRUE(TestFiles::read(copy.rollPath + deleted) == photo) << attempt;
    }
}

TEST_F(CardPipelineTests, ACardThatIsPulledTakesNothingFromItsEarlierCopies) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001"}), driveA({.name = "FILM"}), driveB({.name = "FILM"});
    shootTwoClips(card);
    const CardRecord first = film.offload(card.path(), {driveA.path(), driveB.path()}).record;
    EXPECT_EQ(whyNotSafe(first), "");  // also with two drives of one name

    // More is shot on it, and somebody stops the copy of that.
    const QString another = card.path() + "/new.txt";
    // Everything on the card is known, so nothing is new. The text file written next raises the
    // number to 1.
    EXPECT_EQ(film.prepare(card.path(), {driveA.path(), driveB.path()}).newFiles, 0);
    TestFiles::write(another, "new");
    const PreparedCard more = film.prepare(card.path(), {driveA.path(), driveB.path()});
    EXPECT_EQ(more.newFiles, 1);
    const auto stop = at(Stage::copying, [](CardPipeline& pipeline) { pipeline.cancel->cancel(); });
    const CardRecord stopped = film.run(more, {}, stop).record;
    // Both copies still stand, but they lack new.txt, so the record keeps them without calling the
    // card backed up.
    EXPECT_EQ(stopped.copies.size(), 2);
    EXPECT_FALSE(stopped.isBackedUp());
    // Removed again, so that the card offers just what the first run copied. Pulling it in the
    // middle must then cost the record neither a copy nor a hash.
    QFile::remove(another);

    const PipelineResult pulled = film.offload(card.path(), {driveA.path(), driveB.path()},
                                               at(Stage::copying, [&](CardPipeline&) { card.pull(); }));
    EXPECT_FALSE(pulled.record.safeToFormat());
    EXPECT_EQ(pulled.record.copies.size(), 2);
    EXPECT_EQ(pulled.record.fileHashes, first.fileHashes);
    EXPECT_EQ(pulled.record.id, first.id);
}

// The plan may be hours old. Cards of one camera have the same name, and so the same mount point.
TEST_F(CardPipelineTests, WhatIsLeftOfAPulledCardIsNoEmptyCard) {
    // Needs no real disk, since the queue's volumes are told what is connected. An empty folder is
    // an empty card while its volume is there. Once the volume is gone the same path has to throw,
    // or a pulled card would pass for one without clips.
    TestQueue queue;
    const VolumeInfo card = queue.volumes->connect({.name = u"A001"_s});
    CardPipeline pipeline(queue.context);
    const auto prepare = [&] { return pipeline.prepare(card.mountPath, card, queue.project.id, {}); };
    EXPECT_TRUE(prepare().scan.files.isEmpty());
    queue.volumes->remove(card.mountPath);
    EXPECT_THROW(prepare(), TMError);
}

TEST_F(CardPipelineTests, AnotherCardInThePlaceOfThePlannedOneIsNotCopied) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001"}), driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    film.shoot(card.path(), "A001C001_260301AB");
    PreparedCard prepared = film.prepare(card.path(), {driveA.path(), driveB.path()});
    // Only the plan changes: the mounted card now has another UUID than the planned one. The run
    // must notice that before it writes a single byte.
    prepared.cardVolume->uuid = "11111111-2222-3333-4444-555555555555";
    const PipelineResult result = film.run(prepared);
    EXPECT_EQ(codes(result.issues), "source-read");
    EXPECT_EQ(result.record.status, CardStatus::failed);
    EXPECT_EQ(result.job.destinations[0].bytesWritten, 0u);
}

// Another file lies in the place of a good copy: no later run may count that one again.
TEST_F(CardPipelineTests, ACopyThatWasFoundDamagedNoLongerCounts) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001"}), driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    shootTwoClips(card);
    const VerifiedCopy copy = film.offload(card.path(), {driveA.path(), driveB.path()}).record.copies[0];
    const QString clip = copy.rollPath + "/XDROOT/Clip/A001C001_260301AB.MXF";
    // Other content of the same size, so that the size alone does not give it away.
    TestFiles::write(clip, TestFiles::content(TestFiles::read(clip).size()));
    TestFiles::setModified(clip,
                           currentDate() + std::chrono::hours(1));  // decay would leave the date as it was

    // In the second round FILM_A is not even among the drives. Its copy must stay out all the
    // same, so the finding has to be kept in the record.
    for (const QStringList& drives : {QStringList{driveA.path(), driveB.path()}, {driveB.path()}}) {
        const CardRecord record = film.offload(card.path(), drives).record;
        ASSERT_EQ(record.copies.size(), 1);
        EXPECT_EQ(record.copies[0].volumeName, "FILM_B");
        EXPECT_FALSE(record.safeToFormat());
    }
}

TEST_F(CardPipelineTests, GoesOnInItsFolderAfterACrash) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001"}), driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    shootTwoClips(card);
    // What is written here outlives the killed process: each TestProduction on this folder finds
    // the history of the one before.
    const TemporaryFolder support;
    const QStringList drives{driveA.path(), driveB.path()};
    for (const Stage stage : {Stage::copying, Stage::verifying, Stage::mhl, Stage::analysing}) {
        SCOPED_TRACE(rawValue(stage).toStdString());
        // EXPECT_EXIT runs this in a child process, so the kill does not end the test itself.
        // SIGKILL leaves no chance to tidy up or save, hence the flush() before it: the record of
        // that stage has to be on disk for the next round.
        const auto crash = [&] {
            TestProduction crashing(support.path());
            crashing.offload(card.path(), drives, at(stage, [&](CardPipeline&) {
                                 crashing.context->history->flush();
                                 raise(SIGKILL);
                             }));
        };
        EXPECT_EXIT(crash(), testing::KilledBySignal(SIGKILL), "");
        // The rounds copy one card to the same drives, so there is still one record after each
        // crash. A second would mean that a round had begun anew instead of going on.
        const QList<CardRecord> known = TestProduction(support.path()).context->history->cards();
        ASSERT_EQ(known.size(), 1);
        EXPECT_FALSE(known[0].safeToFormat());
    }

    TestProduction again(support.path());
    const CardRecord before = again.context->history->cards().first();
    const PipelineResult result = again.offload(card.path(), drives);
    EXPECT_EQ(result.record.id, before.id);
    EXPECT_EQ(result.record.rollFolder, before.rollFolder);
    EXPECT_EQ(whyNotSafe(result.record), "");
    EXPECT_EQ(codes(result.issues), "");
}

TEST_F(CardPipelineTests, SkippingTheAnalysisSkipsNothingElse) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001"}), driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    shootTwoClips(card);
    // The copies are verified when mhl begins, so cancelling there costs only the analysis of the
    // clips.
    const auto skip = at(Stage::mhl, [](CardPipeline& pipeline) { pipeline.cancel->cancel(); });
    Stage last = Stage::preflight;
    // The handler passes each event to skip and checks the order up to mhl: a stage may report
    // several times but must not go back, and progress at copying must never show a total of 0
    // files.
    const PipelineResult result = film.offload(card.path(), {driveA.path(), driveB.path()},
                                               [&](CardPipeline& pipeline, const PipelineEvent& event) {
                                                   skip(pipeline, event);
                                                   if (event.stage > Stage::mhl) return;
                                                   EXPECT_GE(event.stage, last);  // no bar goes back
                                                   last = event.stage;
                                                   if (last == Stage::copying && event.progress)
                                                       EXPECT_GT(event.progress->filesTotal, 0);
                                               });
    EXPECT_TRUE(result.record.clipTests.isEmpty());
    EXPECT_EQ(result.issues.last().code, "analysis-skipped");
    EXPECT_EQ(whyNotSafe(result.record), "");
    // The reports are written all the same, and the card report lists both clips although neither
    // was tested.
    EXPECT_EQ(result.reportFiles.size(), 6);
    EXPECT_EQ(LocalReports::cardReport(result.record)->clips.size(), 2);
}

TEST_F(CardPipelineTests, AHelperThatHangsCostsItsTimeAndIsEnded) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001"}), driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    shootTwoClips(card);
    const PreparedCard prepared = film.prepare(card.path(), {driveA.path(), driveB.path()});
    const TemporaryFolder helpers;
    // The process id within the number of seconds makes the command line unique, so pgrep finds
    // this helper and no other sleep. Through exec the shell itself becomes the sleep, so no child
    // is left over when the helper is ended.
    const QString sleep = "sleep 86" + QString::number(QCoreApplication::applicationPid());
    TestFiles::write(helpers.path("MediaHelper"), "#!/bin/sh\nexec " + sleep.toUtf8() + "\n");
    QFile(helpers.path("MediaHelper")).setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    Program::setHelperFolder(helpers.path());
    const PipelineResult result = film.run(prepared, {.clipTimeLimit = 1});
    // The helper folder is set for the whole process. Without putting it back, later tests would
    // start the hanging script.
    Program::setHelperFolder(TEST_BIN_DIR);

    EXPECT_EQ(whyNotSafe(result.record), "");
    ASSERT_EQ(result.issues.size(), 1);
    EXPECT_TRUE(result.issues[0].message.en.startsWith(
        "Analysis skipped (took too long): A001C001_260301AB, A001C002_260301AB."));
    EXPECT_EQ(LocalReports::cardReport(result.record)->clips.size(), 2);
    // pgrep ends with a status other than 0 when nothing matches. The process may need a moment to
    // vanish, so the question is repeated.
    EXPECT_TRUE(eventually([&] {
        return Shell::run("/usr/bin/pgrep", {"-f", sleep}, std::nullopt, 10).status != 0;
    }));
}

TEST_F(CardPipelineTests, ADriveCanBeEjectedWhileItsClipsAreTested) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001"}), driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    shootTwoClips(card);
    std::thread ejecting;
    const PipelineResult result =
        film.offload(card.path(), {driveA.path(), driveB.path()}, at(Stage::analysing, [&](CardPipeline&) {
                         // Ejects in a thread of its own, so that the run can go on testing clips
                         // while sendAway() is at work. join() has to follow before the thread
                         // object is destroyed, as a thread that is still joinable would end the
                         // program.
                         ejecting = std::thread([&] { DriveReader::sendAway({driveA.path()}); });
                     }));
    ejecting.join();
    EXPECT_EQ(codes(result.issues), "");
    EXPECT_EQ(result.record.clipTests.size(), 2);
}

TEST_F(CardPipelineTests, AFolderIsCopiedLikeACard) {
    NEEDS_DISKS();
    const TemporaryFolder folder;
    TestDrive driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    film.shoot(folder.path(), "A001C001_260301AB");
    // A folder has no volume of its own to be recognised by, and still has to reach the same
    // result as a card: no issue, and no reason against formatting.
    const PipelineResult result = film.offload(folder.path(), {driveA.path(), driveB.path()});
    EXPECT_EQ(codes(result.issues), "");
    EXPECT_EQ(whyNotSafe(result.record), "");
}

TEST_F(CardPipelineTests, TheReportKnowsWhatWasAcknowledgedMeanwhile) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001"}), driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    film.shoot(card.path(), "A001C001_260301AB");
    PreparedCard prepared = film.prepare(card.path(), {driveA.path(), driveB.path()});
    // Put into the plan by hand, so that the run carries an issue whose id is known here.
    const Issue question(Severity::warning, "clip-gap", {"Frage", "Question"}, {}, true);
    prepared.plan.issues << question;
    QUuid id;
    const PipelineResult result = film.run(prepared, {}, [&](CardPipeline&, const PipelineEvent& event) {
        // Acts on the first event of analysing; afterwards id is set. Acknowledgement and notes go
        // into the history while the run is working with its own record, which must take them in
        // and not overwrite them at the end.
        if (event.stage != Stage::analysing || !id.isNull()) return;
        id = film.context->history->cards().first().id;
        film.context->history->acknowledge(id, question.id, "Anna", currentDate());
        film.context->history->modify(id, [](CardRecord& record) { record.notes = "Schöner Tag"; });
    });
    EXPECT_EQ(whyNotSafe(result.record), "");
    const QString page =
        *std::ranges::find_if(result.reportFiles, [](const QString& file) { return file.endsWith(".html"); });
    const QByteArray text = TestFiles::read(page);
    EXPECT_TRUE(text.contains("Anna") && text.contains("Schöner Tag"));
    EXPECT_TRUE(text.contains("Karte darf formatiert werden"));
}

// Sony's MEDIAPRO.XML names all clips of the card.
TEST_F(CardPipelineTests, ACardGoesOnAlthoughItsCameraHasWrittenTheIndexAgain) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001"}), driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"}),
        archive({.name = "ARCHIVE"});
    const QStringList drives{driveA.path(), driveB.path()};
    const QString index = "XDROOT/MEDIAPRO.XML";
    Camera camera(Camera::Model::fx6, {.playable = true});
    // A copy is whole when a separate hash list tool finds no problem in it and its index is the
    // one on the card now, not one from an earlier round.
    const auto expectWhole = [&](const CardRecord& record) {
        EXPECT_EQ(whyNotSafe(record), "");
        for (const VerifiedCopy& copy : record.copies) {
            EXPECT_EQ(OtherMHLTool::problems(copy.rollPath), QStringList()) << copy.volumeName.toStdString();
            EXPECT_EQ(TestFiles::read(copy.rollPath + u'/' + index), TestFiles::read(card.path(index)));
        }
    };
    const auto archived = [&](const CardRecord& record) {
        const BackupCopier copier{.context = film.context};
        return copier.copy(record, *film.context->volumes->info(archive.path())).kind;
    };

    camera.shoot(card.path());
    const CardRecord first = film.offload(card.path(), drives).record;
    expectWhole(first);
    EXPECT_EQ(archived(first), BackupCopier::Outcome::Kind::copied);
    camera.shoot(card.path());
    // Only FILM_A gets the second index. Before the last run the two drives therefore hold
    // different ones, and both are older than the card's.
    film.offload(card.path(), {driveA.path()});
    camera.shoot(card.path());  // the second drive has an index that is older still
    const PipelineResult last = film.offload(card.path(), drives);
    EXPECT_EQ(last.record.id, first.id);
    EXPECT_EQ(last.record.rollFolder, first.rollFolder);
    EXPECT_EQ(codes(last.issues), "");
    expectWhole(last.record);
    // The archive has a copy from the first round already. Going on there must end as copied again
    // and bring the new index along.
    EXPECT_EQ(archived(last.record), BackupCopier::Outcome::Kind::copied);
    // Asked from the history, because last.record was made before the archive got its new copy.
    // Three copies and not four: the drive that was copied to twice counts once.
    expectWhole(film.record(first.id));
    EXPECT_EQ(film.record(first.id).copies.size(), 3);
}

TEST_F(CardPipelineTests, ACardThatGoesOnTellsWhichClipsCameLater) {
    NEEDS_DISKS();
    film.leaveOutPDF();
    TestDrive card({.name = "A001"}), drive({.name = "FILM"});
    Camera camera(Camera::Model::fx6);
    const auto offload = [&] {
        return film.run(film.prepare(card.path(), {drive.path()}), {.analyseClips = false}).record;
    };
    camera.shoot(card.path());
    const CardRecord first = offload();
    EXPECT_FALSE(first.laterClips);
    QMap<QString, QString> later;
    for (int day = 0; day < 2; ++day) {
        // later grows from day to day. After the second round it holds the clips of both days,
        // each with its own day, so a new day must not rewrite earlier entries.
        TestClock::move(std::chrono::hours(24));
        for (const QString& clip : camera.shoot(card.path())) later[clip] = ShootDay::today();
        const CardRecord record = offload();
        EXPECT_EQ(record.id, first.id);
        EXPECT_EQ(record.laterClips, later);
        EXPECT_EQ(record.furtherDays->last(), ShootDay::today());
    }
    // The clock was moved by two days in all and would otherwise stay so for the tests that
    // follow.
    TestClock::reset();
}

// It lost power while it was recording.
TEST_F(CardPipelineTests, AClipThatTheCameraRestoredTakesThePlaceOfTheUnfinishedOne) {
    NEEDS_DISKS();
    film.leaveOutPDF();
    for (const Camera::Model model : {Camera::Model::fx6, Camera::Model::fx3}) {
        TestDrive card({.name = "A001"}), first({.name = "FIRST"}), second({.name = "SECOND"});
        Camera camera(model, {.playable = true});
        SCOPED_TRACE(camera.name());
        const QString clip = camera.shoot(card.path(), 2).last();
        const QByteArray whole = TestFiles::read(card.path(clip));
        const auto leave = [&](const QByteArray& content) {
            TestFiles::write(card.path(clip), content);
            camera.insert(card.path());
        };
        // First only half of the bytes are on the card. Both drives get true copies of a broken
        // clip, so the record waits for the restored one and the card must not be formatted.
        leave(whole.first(whole.size() / 2));
        const CardRecord cut = film.offload(card.path(), {first.path(), second.path()}).record;
        EXPECT_TRUE(cut.awaitsRestoredClip());
        EXPECT_FALSE(cut.safeToFormat());

        leave(whole);
        // The whole clip goes to FIRST alone while SECOND keeps the half, so a single copy counts
        // until the next run has both drives.
        const CardRecord one = film.offload(card.path(), {first.path()}).record;
        EXPECT_EQ(one.id, cut.id);
        EXPECT_EQ(whyNotSafe(one), "only 1 of 2 copies verified") << "the other has only half of the clip";
        const PipelineResult both = film.offload(card.path(), {first.path(), second.path()});
        ASSERT_EQ(codes(both.issues), "own-copy-replaced");
        EXPECT_TRUE(both.issues.first().message.en.contains("The earlier version is still on “SECOND”"));
        EXPECT_EQ(whyNotSafe(both.record), "");
        EXPECT_EQ(both.record.rollFolder, cut.rollFolder);
        for (const VerifiedCopy& copy : both.record.copies) {
            EXPECT_EQ(TestFiles::read(copy.rollPath + u'/' + clip), whole);
            // The unfinished clip was put into ascmhl/older and not deleted. There is exactly one
            // on each drive, so the last run has not added another on FIRST, which already had the
            // whole clip.
            EXPECT_EQ(QDir(copy.rollPath + "/ascmhl/older/" + Paths::parent(clip)).count(), 3u);  // and . ..
            EXPECT_EQ(OtherMHLTool::problems(copy.rollPath), QStringList());
        }
    }
}

// It lies beside the new ones on both drives, and is searched, copied and checked with them.
TEST_F(CardPipelineTests, AClipThatTheCameraDeletedIsNotForgotten) {
    NEEDS_DISKS();
    film.leaveOutPDF();
    TestDrive card({.name = "A001"}), first({.name = "FIRST"}), second({.name = "SECOND"}),
        third({.name = "THIRD"});
    Camera camera(Camera::Model::fx6);
    const QStringList clips = camera.shoot(card.path(), 2);
    const auto offload = [&] {
        return film.run(film.prepare(card.path(), {first.path(), second.path()}), {.analyseClips = false})
            .record;
    };
    const CardRecord before = offload();
    // From here on clips[0] exists only in the two copies.
    camera.erase(card.path(), clips[0]);
    const QStringList added = camera.shoot(card.path());
    const CardRecord after = offload();
    EXPECT_EQ(after.id, before.id);
    EXPECT_EQ(whyNotSafe(after), "");
    EXPECT_EQ(after.copies.size(), 2);
    // The record has to name the erased clip and its hash just like the new ones, because later
    // checks and copies go by what it lists.
    for (const QString& clip : clips + added) {
        EXPECT_TRUE(after.files.contains(clip)) << qPrintable(clip);
        EXPECT_TRUE(after.fileHashes.contains(clip)) << qPrintable(clip);
    }
    // A plan for the card without clips[0] still finds it unchanged and backed up: a clip that is
    // missing on the card is no reason to copy again.
    EXPECT_EQ(film.prepare(card.path(), {first.path()}).plan.unchangedSafeRecord()->id, before.id);
    // THIRD can get the erased clip only from an earlier copy, since the card no longer has it.
    const auto further = BackupCopier{film.context}.copy(after, *film.context->volumes->info(third.path()));
    ASSERT_EQ(further.kind, BackupCopier::Outcome::Kind::copied);
    EXPECT_TRUE(QFile::exists(further.copy->rollPath + u'/' + clips[0]));
}

// Or the card has decayed, and the first copies are the only true ones.
TEST_F(CardPipelineTests, AnotherReaderMendsWhatOneHasDeliveredWrongly) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001", .faulty = true}), driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    const QStringList drives{driveA.path(), driveB.path()};
    shootTwoClips(card);
    // Planned before the fault is armed: it strikes a single reading, and the plan must not use
    // that up.
    const PreparedCard prepared = film.prepare(card.path(), drives);
    readWronglyOnce(card);
    const CardRecord wrong = film.run(prepared).record;
    // The second reading of the card contradicts the first, and nothing tells which one is true.
    // So neither drive counts as a copy, although both took what was delivered.
    EXPECT_FALSE(wrong.safeToFormat());
    EXPECT_TRUE(wrong.copies.isEmpty());

    // Whoever copies it again, or goes on after the program was killed, is told where the others lie.
    for (int attempt = 0; attempt < 2; ++attempt) {
        // The first attempt puts the right clip in place and keeps the wrong one in ascmhl/older.
        // The second has nothing left to replace, but repeats the notice and adds no further old
        // version.
        const PipelineResult right = film.offload(card.path(), drives);
        EXPECT_EQ(codes(right.issues), "own-copy-replaced");
        EXPECT_EQ(whyNotSafe(right.record), "notices not yet acknowledged");
        for (const VerifiedCopy& copy : right.record.copies) {
            EXPECT_EQ(OtherMHLTool::problems(copy.rollPath), QStringList());
            EXPECT_EQ(QDir(copy.rollPath + "/ascmhl/older/XDROOT/Clip").entryList(QDir::Files).size(), 1);
        }
    }
    const CardRecord told = film.record(wrong.id);
    // Acknowledging the issues is all that was lacking; the next run then finds no reason against
    // formatting.
    for (const Issue& issue : told.issues)
        film.context->history->acknowledge(told.id, issue.id, "Kim", currentDate());
    EXPECT_EQ(whyNotSafe(film.offload(card.path(), drives).record), "");
}

// It was stopped before the card was read again, so nobody knew.
TEST_F(CardPipelineTests, AStoppedCopyGoesOnWhateverItsReaderHadDelivered) {
    NEEDS_DISKS();
    film.leaveOutPDF();
    TestDrive card({.name = "A001", .faulty = true}), driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    const QStringList drives{driveA.path(), driveB.path()};
    shootTwoClips(card);
    const PreparedCard prepared = film.prepare(card.path(), drives);
    readWronglyOnce(card);
    // Cancelled at verifying, before a second reading could contradict the first. The wrong clip
    // is on the drives, and the record holds no doubt about it.
    film.run(prepared, {}, at(Stage::verifying, [](CardPipeline& run) { run.cancel->cancel(); }));
    // The first run after that only reports that card and drives disagree; the next one replaces
    // the clip and keeps the old version. The test needs both, in this order.
    EXPECT_EQ(codes(film.offload(card.path(), drives).issues), "conflict");
    const PipelineResult right = film.offload(card.path(), drives);
    EXPECT_EQ(codes(right.issues), "own-copy-replaced");
    EXPECT_EQ(whyNotSafe(right.record), "notices not yet acknowledged");
    ASSERT_EQ(right.record.copies.size(), 2);
    for (const VerifiedCopy& copy : right.record.copies)
        EXPECT_EQ(QDir(copy.rollPath + "/ascmhl/older/XDROOT/Clip").entryList(QDir::Files).size(), 1);
}

// The camera's new index lies in the copies already, and no record or hash list knows it.
TEST_F(CardPipelineTests, AStoppedCopyDamagesNoEarlierOne) {
    NEEDS_DISKS();
    film.leaveOutPDF();
    TestDrive card({.name = "A001"}), driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"}),
        archive({.name = "ARCHIVE"});
    const QStringList drives{driveA.path(), driveB.path()};
    Camera camera(Camera::Model::fx6, {.playable = true});
    camera.shoot(card.path());
    const CardRecord whole = film.offload(card.path(), drives).record;
    ASSERT_EQ(whyNotSafe(whole), "");
    camera.shoot(card.path());
    film.offload(card.path(), drives, at(Stage::verifying, [](CardPipeline& run) { run.cancel->cancel(); }));
    const QString index = "XDROOT/MEDIAPRO.XML";
    // Without this the rest would prove nothing: the new index must already lie in the copy when
    // the run is stopped.
    ASSERT_EQ(TestFiles::read(whole.copies[0].rollPath + u'/' + index), TestFiles::read(card.path(index)));

    const auto volumes = film.context->volumes->mountedVolumes();
    // From here on, everything that looks at copies gets its turn: changed files, backup check,
    // drive check, hash lists, a further copy and the close of the day. None may take the newer
    // index for damage, or damagedAt or lostAt would stand in the record at the end.
    ChangedFiles::find(*film.context);
    const auto look = BackupCheck::checkAndNote(film.record(whole.id), volumes, *film.context->history);
    for (const BackupCheck::Copy& copy : look.copies)
        EXPECT_EQ(copy.state.kind, BackupCheck::State::Kind::present);
    const VolumeInfo drive = *film.context->volumes->info(driveA.path());
    EXPECT_TRUE(DriveCheck{.context = film.context}.drive(drive).passed());
    EXPECT_TRUE(MHLMaintenance::check(drive, film.context, true).passed());
    // Copies by the record from before the stopped run, whose index was an older one than the file
    // that now lies on the first drive.
    const auto further = BackupCopier{film.context}.copy(whole, *film.context->volumes->info(archive.path()));
    EXPECT_EQ(further.kind, BackupCopier::Outcome::Kind::copied) << qPrintable(further.reason);
    const CardRecord now = film.record(whole.id);
    EXPECT_EQ(now.copies.size(), 3);
    for (const VerifiedCopy& copy : now.copies) EXPECT_FALSE(copy.damagedAt || copy.lostAt);
    // Asks once without quickSince and once with it. Any issue at all is a failure, and its
    // message is shown.
    for (const std::optional<Date> quickSince : {std::optional<Date>(), std::optional(Date{})})
        for (const Issue& issue : DayClose::check({now}, volumes, nullptr, quickSince).issues)
            ADD_FAILURE() << qPrintable(issue.message.en);

    // Clips are looked at as ever.
    for (const QString& path : now.files.keys())
        if (MediaTypes::isFootage(path)) TestFiles::write(now.copies[0].rollPath + u'/' + path, "damaged");
    // The tolerance is for the camera's index. Footage with other bytes must fail the same drive
    // check that passed above.
    EXPECT_FALSE(DriveCheck{.context = film.context}.drive(drive).passed());
}

// A card must not get safe by leaving out what found the fault.
TEST_F(CardPipelineTests, ADefectiveClipStaysDefectiveUntilItIsAnother) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001"}), driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    const QString clip = card.path("DCIM/100MEDIA/A001C001.MOV");
    TestFiles::write(card.path("DCIM/100MEDIA/A001C002.MOV"), {});
    TestClips::make(card.path("DCIM/100MEDIA/A001C002.MOV"), "-c:v prores_ks");
    TestClips::make(clip, "-c:v prores_ks -vf negate");
    const QByteArray good = TestFiles::read(clip);
    QByteArray broken = good;
    // Overwrites half of the file with x from byte 1000 on. The length stays, and the copies match
    // the card, so only the analysis of the clip can find the fault.
    TestFiles::write(clip, broken.replace(1000, good.size() / 2, QByteArray(good.size() / 2, 'x')));
    const QStringList drives{driveA.path(), driveB.path()};
    CardRecord record = film.offload(card.path(), drives).record;
    EXPECT_EQ(codes(record.issues), "clip-defective");
    EXPECT_FALSE(record.safeToFormat());

    // Without analysis the clip is not tested again. The earlier finding and both clipTests have
    // to be carried over, or leaving out the test would be enough to clear the card.
    record = film.run(film.prepare(card.path(), drives), {.analyseClips = false}).record;
    EXPECT_EQ(codes(record.issues), "clip-defective");
    EXPECT_EQ(record.clipTests.size(), 2);
    EXPECT_FALSE(record.safeToFormat());

    // The camera has repaired it. The copies of the broken one are in the way, and stay.
    TestFiles::write(clip, good);
    // With freshCopy the repaired clip does not have to take the place of the broken one. The
    // analysis is on again, and the old finding no longer holds for the new content.
    record = film.run(film.prepare(card.path(), drives, {.freshCopy = true}), {}).record;
    EXPECT_EQ(whyNotSafe(record), "");
}

}  // namespace
