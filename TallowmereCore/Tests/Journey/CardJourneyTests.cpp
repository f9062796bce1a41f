/*
 * Drives one simulated camera card through the offload to two test drives and checks what the
 * record says about formatting after each change. The three tests cover a full run with later
 * damage and new clips, a clip that is empty at first and whole later, and a run that is cancelled
 * and resumed. Each begins with NEEDS_DISKS, mounts its own drives and hands their paths to the
 * TestProduction of the fixture. State passes from step to step through the card, the drives and
 * the production's history, so the steps inside a test can't be reordered.
 */
#include <gtest/gtest.h>

#include <QFile>
#include <QFileInfo>

#include "DayClosing.h"
#include "History/FootageIndex.h"
#include "Kit/Cameras.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestProduction.h"
#include "MHL/MHLVerifier.h"
#include "Reports/ReportWriter.h"
#include "Stills/Stills.h"

// The road of a card through the whole core, on real file systems: from the camera's card over two drives to
// "safe to format", and back to "not safe" as soon as something new is on the card.
namespace {

class CardJourney : public testing::Test {
protected:
    // GoogleTest builds a new fixture for each test, so no history is carried from one test to the
    // next.
    TestProduction film;

    // No reason becomes an empty text. Comparing with "" therefore prints the actual reason when a
    // card is unexpectedly not safe.
    static std::string whyNotSafe(const CardRecord& record) {
        return record.notSafeReason().value_or(LText()).en.toStdString();
    }
};

TEST_F(CardJourney, FromTheCameraToSafeAndBack) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001", .fileSystem = "exfat"});
    TestDrive driveA({.name = "FILM_A", .fileSystem = "exfat"}), driveB({.name = "FILM_B"});
    Camera camera(Camera::Model::fx6, {.playable = true, .megabits = 20});
    const QString clip = camera.shoot(card.path()).first();
    // An empty file with a name outside ASCII joins the card before the listing is taken, so it
    // counts in the comparison after the offload.
    TestFiles::make(card.path(), {{"XDROOT/Ünïcode.BIN", 0}});
    const auto onCard = TestFiles::listing(card.path());

    const PipelineResult result = film.offload(card.path(), {driveA.path(), driveB.path()});
    const CardRecord first = result.record;
    EXPECT_EQ(whyNotSafe(first), "");
    EXPECT_TRUE(first.safeToFormat());
    // Issues are allowed here as long as they are only informative; a single one of another
    // severity fails the test.
    for (const Issue& issue : result.issues)
        EXPECT_EQ(issue.severity, Severity::info) << qPrintable(issue.message.en);
    EXPECT_EQ(TestFiles::listing(card.path()), onCard);  // nothing was written to the card

    // The project is called "Was nun?", but its folder on the drive is "Was nun-": the question
    // mark can't be used in the name on every file system.
    const QString roll = driveB.path("Was nun-/DT01_2026-03-01/A-Cam_FX6/A001");
    EXPECT_EQ(TestFiles::read(roll + '/' + clip), TestFiles::read(card.path(clip)));
    // Comparing the number of good files with the record's own list also catches a file that the
    // manifest leaves out.
    EXPECT_EQ(MHLVerifier().verify(roll, false, MHLCreator()).ok.size(), first.files.size());
    ASSERT_EQ(first.clipTests.size(), 1);
    EXPECT_EQ(first.clipTests[0].status, ClipTestStatus::ok);
    EXPECT_EQ(first.stillComparisons->size(), 2);
    const QString stills = Stills::cardFolder(first, film.project().name, film.context->history->cards());
    EXPECT_TRUE(QFile::exists(Stills::clipFiles(stills, {clip})[clip]));
    EXPECT_TRUE(TestFiles::read(*ReportWriter::dayFolder("Was nun?", "2026-03-01") + "/DT01_A001.ale")
                    .contains("A001C001_260301AB"));

    // This damages a file on the last copy for a while and puts it back. The search and the second
    // prepare below rely on whole copies.
    closeTheDay(film.project(), first);

    // The query mixes part of a clip's name with the name of a drive, both in lower case, and must
    // still lead to exactly one clip.
    const auto hits = FootageIndex::search("a001c001 film_b", film.context->history->cards(), {},
                                           film.context->volumes->mountedVolumes(), true, 10, true, nullptr);
    ASSERT_EQ(hits.size(), 1);
    EXPECT_EQ(hits[0].places[1].present, true);

    // Inserted again, nothing is left to do.
    EXPECT_EQ(film.prepare(card.path(), {driveA.path(), driveB.path()}).plan.unchangedSafeRecord()->id,
              first.id);

    // Years later a byte has changed on one drive.
    QByteArray bytes = TestFiles::read(roll + '/' + clip);
    // Flipping the lowest bit keeps the size. The clip has to be longer than 3,000,000 bytes for
    // this index to exist.
    bytes[3'000'000] = char(bytes[3'000'000] ^ 1);
    TestFiles::write(roll + '/' + clip, bytes);
    const qint64 shot = QFileInfo(card.path(clip)).lastModified().toSecsSinceEpoch();
    // With the card's time put back and the size unchanged, only reading the content can reveal
    // the damage.
    TestFiles::setModified(roll + '/' + clip, dateFromSeconds(double(shot)));
    // The record changes only once the result of the check is noted in the history, which is why
    // it is fetched anew below.
    film.context->history->noteCheck(MHLVerifier()
                                         .verify(roll, false, MHLCreator())
                                         .forHistory(*film.context->volumes->volumeFor(driveB.path())));
    EXPECT_EQ(whyNotSafe(film.record(first.id)), "only 1 of 2 copies verified");
    // Offloading the same card again has to replace the damaged copy, as the comparison of the
    // bytes then shows.
    EXPECT_EQ(whyNotSafe(film.offload(card.path(), {driveA.path(), driveB.path()}).record), "");
    EXPECT_EQ(TestFiles::read(roll + '/' + clip), TestFiles::read(card.path(clip)));

    // More is shot, and only one drive is there for the copy. The card keeps its folder.
    driveB.eject();
    // The new clip exists on the card alone, so the earlier two copies no longer cover everything
    // on it.
    camera.shoot(card.path());
    const CardRecord second = film.offload(card.path(), {driveA.path()}).record;
    EXPECT_EQ(second.id, first.id);
    EXPECT_EQ(whyNotSafe(second), "only 1 of 2 copies verified");
    EXPECT_EQ(second.copies[0].rollPath, first.copies[0].rollPath);
}

// The battery went while it was recorded. Its row says what to do, and then it has to help.
TEST_F(CardJourney, AClipThatTheCameraRestoresMakesItsCardSafe) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001", .fileSystem = "exfat"});
    TestDrive driveA({.name = "FILM_A", .fileSystem = "exfat"}), driveB({.name = "FILM_B"});
    Camera camera(Camera::Model::fx6, {.playable = true, .megabits = 20});
    const QString clip = camera.shoot(card.path(), 2).last();
    const QByteArray whole = TestFiles::read(card.path(clip));
    // The clip keeps its name but loses its content. The bytes read before are what the camera
    // later restores.
    TestFiles::write(card.path(clip), {});
    const CardRecord first = film.offload(card.path(), {driveA.path(), driveB.path()}).record;
    EXPECT_NE(whyNotSafe(first), "");

    TestFiles::write(card.path(clip), whole);
    const CardRecord second = film.offload(card.path(), {driveA.path(), driveB.path()}).record;
    EXPECT_EQ(second.id, first.id);
    EXPECT_EQ(whyNotSafe(second), "");
    for (const VerifiedCopy& copy : second.copies) {
        // EXPECT_TRUE with == keeps a failure from printing whole clips, as EXPECT_EQ would.
        EXPECT_TRUE(TestFiles::read(copy.rollPath + '/' + clip) == whole);
        EXPECT_TRUE(MHLVerifier().verify(copy.rollPath, false, MHLCreator()).passed());
    }
    // The loop above would also pass with no copies at all, so their number is checked too.
    EXPECT_EQ(second.copies.size(), 2);
}

TEST_F(CardJourney, GoesOnAfterAnInterruption) {
    NEEDS_DISKS();
    TestDrive card({.name = "A001", .fileSystem = "exfat"}), other({.name = "A001b"});
    TestDrive driveA({.name = "FILM_A", .fileSystem = "exfat"}), driveB({.name = "FILM_B"});
    Camera camera(Camera::Model::fx6, {.playable = true, .megabits = 20});
    const QString last = camera.shoot(card.path(), 2).last();

    const PipelineResult stopped = film.offload(card.path(), {driveA.path(), driveB.path()},
                                                [&](CardPipeline& pipeline, const PipelineEvent& event) {
                                                    // Cancelling during the last clip leaves earlier
                                                    // files finished, and the resumed plan below must
                                                    // recognise some of them.
                                                    if (event.progress && event.progress->currentFile == last)
                                                        pipeline.cancel->cancel();
                                                });
    EXPECT_EQ(stopped.record.status, CardStatus::partial);
    EXPECT_TRUE(stopped.record.copies.isEmpty());

    // Meanwhile another card comes, whose clips bear the same names.
    camera.renumber();
    camera.shoot(other.path());
    const CardRecord second = film.offload(other.path(), {driveA.path(), driveB.path()}).record;
    // The interrupted card already holds the folder A001, so the second one must move to a folder
    // of its own.
    EXPECT_EQ(second.rollFolder->last(), "A001_2");

    card.eject();
    card.connect();
    camera.insert(card.path());
    // The production restarts before the card is prepared again, so resuming can't depend on the
    // state of the cancelled pipeline.
    film.restart();
    const PreparedCard again = film.prepare(card.path(), {driveA.path(), driveB.path()});
    ASSERT_TRUE(again.plan.resumed);
    EXPECT_GT(again.plan.resumed->matchedFiles, 0);
    // The resumed card must return to the folder it began, not to that of the card which came in
    // between.
    EXPECT_EQ(again.plan.rollComponents, stopped.record.rollFolder);
    const CardRecord finished = film.run(again).record;
    EXPECT_EQ(finished.id, stopped.record.id);
    EXPECT_EQ(whyNotSafe(finished), "");
    EXPECT_EQ(MHLVerifier().verify(finished.copies[0].rollPath, false, MHLCreator()).ok.size(),
              finished.files.size());
}

}  // namespace
