/*
 * Runs whole card backups with locking switched on and checks when the lock is made, refused or
 * taken back. Each test shoots clips onto a camera card, prepares it for the drives and runs the
 * pipeline. The outcome is read from the record, its issues and the card itself. The order of the
 * runs matters, because later ones find the copies or faults that earlier ones left.
 */
#include <gtest/gtest.h>

#include <QFile>

#include "Kit/Cameras.h"
#include "Kit/TestFiles.h"
#include "Kit/TestProduction.h"
#include "Lock/CameraCard.h"
#include "Lock/CardLock.h"

// The last step of a card's way, when the user wants it.
TEST(LockAfterCopy, LocksOnlyWhatIsProved) {
    NEEDS_DISKS();
    TestProduction film;
    TestDrive card(camera(false));
    TestDrive driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    film.shoot(card.path(), "A001C001_260301AB");
    const auto onCard = TestFiles::listing(card.path());

    // One copy is too few. The refusal is also in the report.
    const PipelineResult refused = film.run(film.prepare(card.path(), {driveA.path()}), {.lockCard = true});
    EXPECT_EQ(refused.issues.last().code, "lock-skipped");
    EXPECT_FALSE(refused.record.lockedAt);
    const auto report =
        std::ranges::find_if(refused.reportFiles, [](const QString& file) { return file.endsWith(".json"); });
    EXPECT_TRUE(TestFiles::read(*report).contains("lock-skipped"));

    const PreparedCard prepared = film.prepare(card.path(), {driveA.path(), driveB.path()});
    const PipelineResult result = film.run(prepared, {.lockCard = true});
    for (const Issue& issue : result.issues) ADD_FAILURE() << qPrintable(issue.message.en);
    EXPECT_TRUE(result.record.safeToFormat());
    EXPECT_TRUE(result.record.lockedAt && QFile::exists(*result.record.lockBackupPath));
    // Read from the path of the first report, so this holds only if the second run writes to the
    // same file.
    EXPECT_TRUE(TestFiles::read(*report).contains("\"lockStatus\": \"locked\""));
    const auto locked = film.context->volumes->info(card.path());
    ASSERT_TRUE(locked);
    // The lock changes the table around the file system, not the file system itself, so uuid and
    // files stay the same.
    EXPECT_EQ(locked->uuid, prepared.cardVolume->uuid);
    EXPECT_EQ(TestFiles::listing(card.path()), onCard);
}

// The copies still hold what the camera has deleted.
TEST(LockAfterCopy, LocksACardOnWhichAClipWasDeleted) {
    NEEDS_DISKS();
    TestProduction film;
    film.leaveOutPDF();
    TestDrive card(camera(false));
    TestDrive driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    // From here on, camera is this object and no longer the function, so the card has to be made
    // above.
    Camera camera(Camera::Model::fx6);
    const QStringList clips = camera.shoot(card.path(), 2);
    const auto offload = [&](bool lock) {
        return film.run(film.prepare(card.path(), {driveA.path(), driveB.path()}),
                        {.lockCard = lock, .analyseClips = false});
    };
    // Copies both clips and leaves the card unlocked, so that one of them can still be deleted.
    offload(false);
    camera.erase(card.path(), clips[0]);
    const PipelineResult result = offload(true);
    for (const Issue& issue : result.issues)
        if (issue.severity != Severity::info) ADD_FAILURE() << qPrintable(issue.message.en);
    // The record lists a clip that the card no longer has, so a plain comparison of the two would
    // stand in the way of the lock.
    EXPECT_TRUE(result.record.files.contains(clips[0]));
    EXPECT_TRUE(result.record.lockedAt);
}

TEST(LockAfterCopy, KnowsHowToUnlockACardThatFailedWhileItWasLocked) {
    NEEDS_DISKS();
    TestProduction film;
    TestDrive card(camera(true));
    TestDrive driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    film.shoot(card.path(), "A001C001_260301AB");
    const QByteArray head = TestFiles::read(card.image()).first(34 * 512);
    const PreparedCard prepared = film.prepare(card.path(), {driveA.path(), driveB.path()});

    // First the new table cannot be written, then the old one cannot be put back either.
    card.faults().strike(Fault::Fail, Transfer::Write, QByteArray::fromHex("00000200eeffffff01000000"));
    const PipelineResult restored = film.run(prepared, {.lockCard = true});
    // Putting the old table back worked, so there is only a warning and no lock in the record.
    EXPECT_EQ(restored.issues.last().severity, Severity::warning);
    EXPECT_FALSE(restored.record.lockedAt);

    // The first strike is still active, because nothing has been healed since.
    card.faults().strike(Fault::Fail, Transfer::Write, head.mid(446, 16));
    const PipelineResult result = film.run(prepared, {.lockCard = true});
    EXPECT_EQ(result.issues.last().severity, Severity::error);
    // The record names the lock and its backup although the run ended in an error; without them,
    // nothing would tell where to unlock from.
    ASSERT_TRUE(result.record.lockedAt && result.record.lockBackupPath);
    // Healed first, because unlocking writes the very bytes that are struck.
    card.faults().heal();
    CardLock::unlock(*result.record.lockBackupPath, prepared.cardVolume, std::nullopt, film.context->volumes);
    EXPECT_EQ(TestFiles::read(card.image()).first(34 * 512), head);
}
