/*
 * Checks on real test drives that JobFolders::create makes the folders of a card plan, returns
 * their paths, and refuses to work outside the drive. The failing cases look at the disk after the
 * exception, since a folder left behind would be as wrong as a missing error.
 */
#include "Planning/JobFolders.h"

#include <gtest/gtest.h>

#include <QDir>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Support/TMError.h"

namespace {

TEST(JobFolders, MakesEveryFolderOnce) {
    NEEDS_DISKS();
    const TestDrive folder({.fileSystem = "exfat"});
    const VolumeInfo drive{.mountPath = folder.path()};
    CardPlan plan;
    plan.rollComponents = {"Film", "A001"};
    plan.extraFolders = {{"Film", "Export"}};
    // The second round finds the folders already there and must return the same paths. The listing
    // below would show any numbered double.
    for (int i = 0; i < 2; ++i) {
        const auto created = JobFolders::create(plan, drive);
        EXPECT_EQ(created.roll, folder.path("Film/A001"));
        EXPECT_EQ(created.reports, folder.path("Z_Kopierbericht"));
        EXPECT_EQ(created.extras, QList<QString>{folder.path("Film/Export")});
    }
    EXPECT_EQ(JobFolders::rollFolder(plan, folder.path()), folder.path("Film/A001"));
    EXPECT_EQ(TestFiles::listing(folder.path()).keys(),
              (QStringList{"Film/", "Film/A001/", "Film/Export/", "Z_Kopierbericht/"}));
}

TEST(JobFolders, NeverLeavesTheDrive) {
    NEEDS_DISKS();
    const TestDrive folder;
    const TemporaryFolder elsewhere;
    const VolumeInfo drive{.mountPath = folder.path()};
    CardPlan plan;
    plan.rollComponents = {"A001"};
    // The roll folder is valid, so only the report path, which climbs out of the drive, can cause
    // the error.
    plan.reportComponents = {".."};
    EXPECT_THROW(JobFolders::create(plan, drive), TMError);
    EXPECT_FALSE(QFile::exists(folder.path("A001")));  // both are looked at before either is made

    plan.reportComponents = {"Reports"};
    plan.rollComponents = {"Film", "A001"};
    // The names in the plan are harmless now; it is the link on the drive that leads outside.
    // Following it would make A001 in the other folder.
    ASSERT_TRUE(QFile::link(elsewhere.path(), folder.path("Film")));
    EXPECT_THROW(JobFolders::create(plan, drive), TMError);
    EXPECT_TRUE(TestFiles::listing(elsewhere.path()).isEmpty());
}

TEST(JobFolders, MakesNothingForADriveThatIsGone) {
    NEEDS_DISKS();
    TestDrive drive({.name = "GONE"});
    const VolumeInfo volume{.mountPath = drive.path()};
    // The path is taken while the drive is mounted. Creating missing parents after the eject would
    // put the folders on the startup disk under the old mount path.
    drive.eject();
    CardPlan plan;
    plan.rollComponents = {"A001"};
    EXPECT_THROW(JobFolders::create(plan, volume), TMError);
    EXPECT_FALSE(QFile::exists(drive.path("A001")));
}

}  // namespace
