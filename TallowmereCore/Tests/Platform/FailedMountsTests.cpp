/*
 * Checks on real test drives which errors mark a mount as failed, and how long the mark lasts.
 * FailedMounts::note takes an open file on the drive, from which it finds the mount, and the error
 * that occurred. A mark is kept in Preferences and ends when the drive is mounted anew. The last
 * two tests run in a process of their own, since they depend on what the first query there does.
 */
#include "Platform/FailedMounts.h"

#include <gtest/gtest.h>

#include <errno.h>
#include <fcntl.h>
#include <sys/resource.h>

#include "Files/RawIO.h"
#include "Kit/Command.h"
#include "Kit/TestDrive.h"
#include "Platform/Disks.h"
#include "Platform/Preferences.h"

namespace {

// The drive must be mounted: the result of holding is used without a check.
bool hasFailed(const TestDrive& drive) {
    return FailedMounts::contains(*Mounts::holding(drive.path()));
}

}  // namespace

TEST(FailedMounts, LastUntilTheDriveIsMountedAnew) {
    NEEDS_DISKS();
    TestDrive drive, other;
    const auto note = [&](int error) {
        // Each error gets a file of its own, named by its number, as an exclusive creation fails
        // where the file exists.
        FailedMounts::note(RawIO::File(RawIO::createExclusive(drive.path(QString::number(error)))).fd(),
                           error);
    };
    note(ENOSPC);
    EXPECT_FALSE(hasFailed(drive)) << "it is merely full";
    note(EIO);
    EXPECT_TRUE(hasFailed(drive));
    EXPECT_FALSE(hasFailed(other));
    // The drive is still mounted in fact, but a failed mount no longer counts as one.
    EXPECT_FALSE(Disks::current()->isMounted(drive.path(), {}));
    EXPECT_EQ(Preferences::drivesFailedMounts.value().size(), 1) << "it is known after a restart";

    // Mounting anew must end the mark in memory and in the preferences alike.
    drive.eject();
    drive.connect();
    EXPECT_FALSE(hasFailed(drive));
    EXPECT_TRUE(Disks::current()->isMounted(drive.path(), {}));
    EXPECT_TRUE(Preferences::drivesFailedMounts.value().isEmpty());
}

// The system makes a file system read-only that it no longer trusts. So may people.
TEST(FailedMounts, ADriveThatCanOnlyBeReadHasFailedIfItCouldBeWrittenTo) {
    NEEDS_DISKS();
    const struct {
        const char* what;
        bool readOnly, isCopiedTo, isMadeReadOnly, hasFailed;
    } cases[] = {
        {"mounted read-only", true, true, false, false},
        {"nobody has copied to it", false, false, false, false},
        {"somebody has made it read-only since", false, true, true, false},
        {"the system has", false, true, false, true},
    };
    for (const auto& entry : cases) {
        const TestDrive drive({.readOnly = entry.readOnly});
        // Has to come before the remount, while the drive can still be written to.
        if (entry.isCopiedTo) FailedMounts::noteWritable(*Mounts::holding(drive.path()));
        EXPECT_FALSE(hasFailed(drive)) << entry.what;
        if (entry.isMadeReadOnly) runTool(u"mount"_s, {u"-o"_s, u"remount,ro"_s, drive.path()});
        // The folder itself is opened for reading, since no file can be created on a read-only
        // drive.
        FailedMounts::note(RawIO::File(open(qPrintable(drive.path()), O_RDONLY)).fd(), EROFS);
        EXPECT_EQ(hasFailed(drive), entry.hasFailed) << entry.what;
    }
}

// In a process that has not asked yet: it gets no file for its watches.
TEST(FailedMounts, LastWhereNobodyCanWatchThem) {
    NEEDS_DISKS();
    const auto lasts = [] {
        TestDrive drive;
        rlimit files{};
        getrlimit(RLIMIT_NOFILE, &files);
        // Only the soft limit drops to 0, so that it can be raised again afterwards. Until then
        // nothing can be opened, and the first query has to do without a watch.
        const rlimit none{.rlim_cur = 0, .rlim_max = files.rlim_max};
        setrlimit(RLIMIT_NOFILE, &none);
        (void)FailedMounts::all();
        setrlimit(RLIMIT_NOFILE, &files);
        FailedMounts::note(RawIO::File(RawIO::createExclusive(drive.path("clip"))).fd(), EIO);
        const bool wasKnown = hasFailed(drive);
        // With no watch to report it, the query between eject and connect is the chance to notice
        // that the mount is gone.
        drive.eject();
        (void)FailedMounts::all();
        drive.connect();
        return wasKnown && !hasFailed(drive);
    };
    // This style starts the test program again for the statement instead of merely forking, so
    // nothing has queried FailedMounts there yet.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(exit(lasts() ? 0 : 1), testing::ExitedWithCode(0), "");
}

// In a process that has not asked yet.
TEST(FailedMounts, AreRememberedWhenTheProgramEnds) {
    NEEDS_DISKS();
    const auto isKnown = [] {
        const TestDrive drive;
        const auto disk = Disks::current()->describe(drive.partition().section(u'/', -1));
        // Written before the first query, in the form in which marks are kept: the volume's id, a
        // space and the number of the medium. It stands for what an earlier run left behind.
        Preferences::drivesFailedMounts.set({u"%1 %2"_s.arg(*disk->volumeUUID).arg(disk->medium)});
        return hasFailed(drive);
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(exit(isKnown() ? 0 : 1), testing::ExitedWithCode(0), "");
}
