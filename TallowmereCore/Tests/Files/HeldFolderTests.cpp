/*
 * Checks that a HeldFolder gives access to what lies below it and nothing else, even when links, a
 * missing drive or a rename make its path lead elsewhere. Failures are compared by their system
 * error number.
 */
#include "Files/HeldFolder.h"

#include <gtest/gtest.h>

#include <QDir>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Support/TMError.h"

namespace {

// Returns 0 if the work succeeds; an exception of another type passes through and fails the test.
int errorOf(const std::function<void()>& work) {
    try {
        work();
        return 0;
    } catch (const TMError& error) {
        return error.errorNumber();
    }
}

}  // namespace

TEST(HeldFolder, ReachesOnlyWhatLiesBelow) {
    const TemporaryFolder folder;
    TestFiles::write(folder.path("drive/clip"), "1");
    TestFiles::write(folder.path("outside/secret"), "2");
    QFile::link(folder.path("outside"), folder.path("drive/link"));
    QFile::link(folder.path("outside/secret"), folder.path("drive/linked"));
    const HeldFolder drive(folder.path("drive"));

    RawIO::File(drive.openRead("clip"));
    // Leaving the folder by ".." or through a linked folder gives EXDEV, while a link as the last
    // part of the path gives ELOOP.
    EXPECT_EQ(errorOf([&] { drive.openRead("../outside/secret"); }), EXDEV);
    EXPECT_EQ(errorOf([&] { drive.openRead("link/secret"); }), EXDEV);
    EXPECT_EQ(errorOf([&] { drive.openRead("linked"); }), ELOOP);
    EXPECT_EQ(errorOf([&] { drive.createExclusive("link/new"); }), EXDEV);
    EXPECT_NE(errorOf([&] { drive.makeFolder("link/new"); }), 0);
    EXPECT_NE(errorOf([&] { drive.makeFolder("clip"); }), 0);
    EXPECT_EQ(drive.stat("link/secret"), std::nullopt);
    // Does not throw, so the listing below has to show that the file outside survived.
    drive.removeFile("link/secret");
    EXPECT_EQ(QDir(folder.path("outside")).entryList(QDir::Files), QStringList("secret"));
}

TEST(HeldFolder, IsNotMadeWhereADriveIsMissing) {
    NEEDS_DISKS();
    TestDrive drive;
    EXPECT_EQ(errorOf([&] { HeldFolder::makeOn(drive.path(), drive.path("Day1")); }), 0);
    drive.eject();
    // An ordinary folder now stands at the mount path. Without the ENODEV check a copy would fill
    // the system disk instead of the drive.
    QDir().mkpath(drive.path());
    EXPECT_EQ(errorOf([&] { HeldFolder::makeOn(drive.path(), drive.path("Day1")); }), ENODEV);
    EXPECT_TRUE(QDir(drive.path()).isEmpty());
}

TEST(HeldFolder, StaysWhereItIsWhenItsPathLeadsElsewhere) {
    const TemporaryFolder folder;
    TestFiles::write(folder.path("drive/clip"), "1");
    const HeldFolder drive(folder.path("drive"));
    EXPECT_TRUE(drive.isInPlace());
    QDir().rename(folder.path("drive"), folder.path("moved"));
    QDir().mkpath(folder.path("drive"));
    EXPECT_FALSE(drive.isInPlace());
    // Work goes on in the renamed folder, not in the new one at the old path. Error texts still
    // name the path it was opened with.
    drive.makeFolder("a/b");
    RawIO::File(drive.createExclusive("a/b/temporary"));
    drive.putInPlace("a/b/temporary", "a/b/final", false);
    EXPECT_TRUE(QFile::exists(folder.path("moved/a/b/final")));
    EXPECT_TRUE(QDir(folder.path("drive")).isEmpty());
    try {
        drive.openRead("none");
        ADD_FAILURE();
    } catch (const TMError& error) {
        EXPECT_EQ(error.operation(), "open " + folder.path("drive/none"));
    }
}
