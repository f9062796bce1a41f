/*
 * Takes a recorded card through the work of the evening after it has left the reader. The test
 * makes a second copy from the first drive, archives the film, renews the reports, writes the
 * hand-over for the editors and asks which drives may be formatted. Drives are ejected on the way,
 * so each step has to work with the copies that are still connected. The record in the history
 * grows from one copy to three, and the later steps read it again.
 */
#include <gtest/gtest.h>

#include <QFile>

#include "Automation/ReportRebuild.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestProduction.h"
#include "MHL/MHLVerifier.h"
#include "Reports/LocalReports.h"
#include "Workflow/Archive.h"
#include "Workflow/DeviceVerdict.h"
#include "Workflow/DriveFormatter.h"
#include "Workflow/EditHandover.h"

// What follows the shooting day, without the cards: another copy, the archive, the editors get their folder,
// and there are drives for tomorrow.
namespace {

TEST(Evening, BringsMoreCopiesAndTheHandOver) {
    NEEDS_DISKS();
    TestProduction film;
    TestDrive card({.name = "A001", .fileSystem = "exfat"}), drive({.name = "FILM_A"});
    film.shoot(card.path(), "A001C001_260301AB", 1);
    film.shoot(card.path(), "A001C002_260301AB", 2);
    // Looks the volume up at each call, so the drive has to be mounted at that moment.
    const auto volume = [&](const TestDrive& of) { return *film.context->volumes->info(of.path()); };

    const CardRecord once = film.offload(card.path(), {drive.path()}).record;
    EXPECT_FALSE(once.safeToFormat());
    // With the card gone, the second copy can only be read from FILM_A.
    card.eject();

    const TestDrive second({.name = "FILM_B", .fileSystem = "exfat"});
    const auto copied = BackupCopier{film.context}.copy(once, volume(second));
    ASSERT_EQ(copied.kind, BackupCopier::Outcome::Kind::copied) << qPrintable(copied.reason);
    // once is a value from before the second copy and doesn't change with the history, so the
    // record is fetched again.
    const CardRecord twice = film.record(once.id);
    EXPECT_TRUE(twice.safeToFormat()) << qPrintable(twice.notSafeReason().value_or(LText()).en);
    EXPECT_EQ(MHLVerifier().verify(twice.copies[1].rollPath, false, MHLCreator()).ok.size(),
              twice.files.size());
    QStringList reports = BackupCopier{film.context}.copyReports({twice}, film.project(), volume(second));
    EXPECT_EQ(reports.size(), 1);

    // From here FILM_B holds the only connected copy, although the record handed to the archive
    // dates from before that copy.
    drive.eject();
    const TestDrive archive({.name = "ARCHIVE"});
    const Archive::Result result = Archive::run({once}, film.project(), volume(archive), film.context);
    EXPECT_TRUE(result.ok());
    EXPECT_EQ(result.reportsCopied.size(), 1);
    // They are renewed like those that the copy has brought.
    reports += result.reportsCopied;
    // The note changes what the card's report has to say. Without it, an old report could pass for
    // a renewed one.
    film.context->history->setClipNotes(once.id, {{"XDROOT/Clip/A001C001_260301AB.MXF", {.good = true}}});
    ASSERT_TRUE(ReportRebuild::run(*film.context, once.id));
    const QByteArray newest =
        TestFiles::read(LocalReports::pdfs(film.project(), once.day, {film.record(once.id)}).first());
    // Two reports are compared, one brought by the copy and one by the archive. Both must match
    // the local PDF byte for byte.
    for (const QString& report : std::as_const(reports)) EXPECT_EQ(TestFiles::read(report), newest);
    const CardRecord archived = film.record(once.id);
    // Card, first drive and second drive have all played their part; the archive adds the third
    // copy, which is read by index next.
    ASSERT_EQ(archived.copies.size(), 3);
    EXPECT_TRUE(archived.copies[2].rollPath.startsWith(archive.path("Archiv/")));

    const EditHandover::Day day{.project = film.project(),
                                .day = once.day,
                                .dayNumber = once.dayNumber,
                                .records = {archived},
                                .reports = LocalReports::cardReports({archived})};
    const auto handover =
        EditHandover::make(day, film.context->volumes->mountedVolumes(), archive.path("Schnitt"));
    EXPECT_EQ(handover.clips, 2);
    // Neither of the two clips has a proxy, and the hand-over must count that without failing.
    EXPECT_EQ(handover.missingProxies, 2);
    const QByteArray list = TestFiles::read(handover.folder + "/Premiere_FCP7.xml");
    // The editors find the clips on the drive that they get.
    EXPECT_TRUE(list.contains("/ARCHIVE")) << list.constData();
    EXPECT_FALSE(list.contains("/FILM_B"));

    // A new drive is tested and may be formatted; those with the film are refused.
    const TestDrive fresh({.name = "NEW", .size = 128 << 20});
    const DeviceTest::Target target(volume(fresh), DeviceTest::Kind::drive, true);
    const auto tested = DeviceTest::run(target, {.bytes = 16 << 20}, CancelToken(), nullptr);
    ASSERT_TRUE(tested);
    // Only an outright failure counts here, so a drive that gets any other verdict still passes.
    EXPECT_NE(DeviceTest::judge(*tested, target.kind, false).verdict, DeviceTest::Verdict::failed);
    for (const TestDrive* one : {&second, &archive, &fresh}) {
        const auto answer = DriveFormatter{film.context}.plan(volume(*one), {}, "Film", 1);
        // The answer holds a plan or something else, and only the drive without film may get a
        // plan.
        EXPECT_EQ(std::holds_alternative<DriveFormatter::Plan>(answer), one == &fresh);
    }
}

}  // namespace
