/*
 * Checks two temporary drives and then a folder against their hash lists, and follows the outcome
 * through the results, the shared work state and the history. A check runs in the background, so
 * each step starts one, waits with ends() and only then reads the results.
 */
#include "Model/DriveChecks.h"

#include <gtest/gtest.h>

#include "Kit/Eventually.h"
#include "Kit/TestHashLists.h"
#include "Kit/TestQueue.h"
#include "Model/AppSettings.h"
#include "Model/BackgroundWork.h"
#include "Model/Maintenance.h"
#include "Model/Notifier.h"

namespace {

class DriveChecksTests : public testing::Test {
protected:
    // A drive with one roll.
    VolumeInfo drive(const QString& name) {
        const VolumeInfo volume{.mountPath = queue.folder.path(name), .name = name, .uuid = name};
        const QString roll = volume.mountPath + "/A001";
        TestFiles::write(roll + "/clip.mov", "film");
        TestHashLists::write(roll, {{"clip.mov"}});
        queue.volumes->set(volume);
        return volume;
    }
    bool ends() {
        return happens([&] { return !checks.isRunning(); });
    }

    TestQueue queue;
    DriveList drives{queue.controller};
    AppSettings settings{queue.settings, queue.controller};
    Notifier notifier{settings};
    BackgroundWork work;
    Maintenance maintenance{queue.controller, drives, settings, work, notifier};
    DriveChecks checks{queue.context, work, maintenance};
};

}  // namespace

TEST_F(DriveChecksTests, ReadsDrivesAndThenAFolder) {
    const QList<VolumeInfo> both{drive("ONE"), drive("TWO")};
    // As long as the "film" that was there when the hash list was written, so TWO differs in
    // content and not in size.
    TestFiles::write(both[1].mountPath + "/A001/clip.mov", "fail");
    checks.checkDrives(both);
    EXPECT_TRUE(work.isReading());
    EXPECT_FALSE(work.isRunning());
    checks.checkFolder("/elsewhere");  // one check at a time
    // Changes nothing while a check runs: both drives still have their results below.
    checks.forget();
    ASSERT_TRUE(ends());
    EXPECT_FALSE(work.isReading());
    EXPECT_FALSE(checks.folder());
    ASSERT_EQ(checks.drives().size(), 2);
    EXPECT_TRUE(checks.drives()[0].result->passed());
    EXPECT_TRUE(checks.drives()[1].result->hasDifferences());
    // TWO was checked as well, but a drive with differences is not entered here.
    EXPECT_EQ(queue.context->history->data().mhlChecks.keys(), QStringList{"ONE"});

    checks.checkFolder(both[0].mountPath);
    ASSERT_TRUE(ends());
    EXPECT_EQ(checks.drives().size(), 2);
    EXPECT_TRUE(checks.folder()->result->passed());
    // Starting on drives drops the folder's result, even if the check is cancelled. A folder
    // check, as above, leaves the drives' results alone.
    checks.checkDrives(both);
    checks.cancel();
    ASSERT_TRUE(ends());
    EXPECT_FALSE(checks.folder());
    checks.forget();
    EXPECT_TRUE(checks.drives().isEmpty());
}
