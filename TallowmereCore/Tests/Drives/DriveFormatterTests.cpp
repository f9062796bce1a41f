/*
 * Takes one drive through planning, two refusals and a real erase, using the same plan with
 * changed fields. The refusals come first because they must leave the drive's contents alone, and
 * the erase at the end removes them.
 */
#include "Workflow/DriveFormatter.h"

#include <gtest/gtest.h>

#include <QDir>

#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestProduction.h"
#include "Platform/Disks.h"

TEST(DriveFormatting, MakesAnEmptyDriveWithItsNewName) {
    NEEDS_DISKS();
    const TestProduction film;
    const TestDrive drive({.name = "OLD", .size = 256 << 20});
    TestFiles::write(drive.path("notes.txt"), "notes");
    const DriveFormatter formatter{.context = film.context};
    const VolumeInfo volume = *film.context->volumes->info(drive.path());
    const auto answer = formatter.plan(volume, film.project().format(), "Serie", 1);
    ASSERT_TRUE(std::holds_alternative<DriveFormatter::Plan>(answer))
        << std::get<LText>(answer).en.toStdString();
    DriveFormatter::Plan plan = std::get<DriveFormatter::Plan>(answer);
    // The sample lists what is on the drive before anything is erased.
    EXPECT_EQ(plan.sample, QStringList({"lost+found", "notes.txt"}));

    // It is refused with its reason, and stays as it was.
    plan.fileSystem = DriveFormat::FileSystem::apfs;
    EXPECT_TRUE(formatter.erase(plan).value_or(LText()).en.startsWith("Formatting failed: APFS"));
    TestFiles::write(drive.path("Film/A001/ascmhl/0001.mhl"), "list");
    plan.fileSystem = DriveFormat::FileSystem::exfat;
    // The first 30 characters hold the drive's name and the reason, up to the space after "MHL."
    EXPECT_EQ(formatter.erase(plan).value_or(LText()).en.left(30), "“OLD” holds backups with MHL. ");
    // The backup has to go, or the next erase would be refused as well.
    QDir(drive.path("Film")).removeRecursively();
    EXPECT_EQ(TestFiles::read(drive.path("notes.txt")), "notes");

    plan.newName = "SERIE_B";
    EXPECT_EQ(formatter.erase(plan).value_or(LText()).en.toStdString(), "");
    // The disk is asked afresh, since the old volume no longer exists after formatting.
    const auto parts = Disks::current()->on(plan.wholeDisk);
    ASSERT_EQ(parts.size(), 1);
    EXPECT_EQ(parts[0].fileSystem, "exfat");
    EXPECT_EQ(parts[0].volumeName, "SERIE_B");
    ASSERT_TRUE(parts[0].mountPath);
    EXPECT_TRUE(QDir(*parts[0].mountPath).isEmpty());
    const auto fresh = film.context->volumes->info(*parts[0].mountPath);
    ASSERT_TRUE(fresh);
    EXPECT_EQ(fresh->name, "SERIE_B");
}
