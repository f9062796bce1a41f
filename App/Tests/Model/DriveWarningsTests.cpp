/*
 * Lets disks report a failing SMART status and looks at whether a warning appears for the drive on
 * them. connect() brings the drive into the project and the list. The health is asked for in the
 * background, so a drive can vanish or be replaced before the answer arrives, and the second test
 * holds answers back to force that order.
 */
#include "Model/DriveWarnings.h"

#include <gtest/gtest.h>

#include "Kit/Eventually.h"
#include "Kit/FakeDisks.h"
#include "Kit/TestQueue.h"
#include "Model/ProjectActions.h"

namespace {

class DriveWarningsTests : public testing::Test {
protected:
    // A drive of the project that says it is about to fail.
    VolumeInfo connect(const QString& name, const QString& disk) {
        const VolumeInfo volume{
            .mountPath = queue.folder.path(name), .name = name, .uuid = name, .bsdName = disk + "1"};
        // Disk, health and destination are set up before the volume appears, so the refresh below
        // finds them complete.
        disks.add({.name = disk + "1", .wholeDisk = disk, .volumeUUID = name});
        disks.setHealth(disk, SMARTStatus::failing);
        queue.context->projects->mutate(queue.project.id, [&](Project& project) {
            project.destinations << ProjectDestination{.volumeUUID = name, .name = name};
        });
        queue.volumes->set(volume);
        drives.refreshVolumes();
        EXPECT_TRUE(happens([&] { return drives.volume(name).has_value(); }));
        return volume;
    }
    // A false result takes the whole second, because only waiting can show that no warning comes.
    bool warnsOf(const VolumeInfo& drive) {
        return happens([&] { return warnings.of(drive).has_value(); }, std::chrono::seconds(1));
    }

    FakeDisks disks;
    TestQueue queue;
    DriveList drives{queue.controller};
    ProjectActions projects{queue.controller};
    DriveWarnings warnings{drives, projects};
};

}  // namespace

TEST_F(DriveWarningsTests, TellsOfAProjectsDriveThatIsAboutToFail) {
    const VolumeInfo drive = connect("ONE", "sdx");
    ASSERT_TRUE(warnsOf(drive));
    EXPECT_EQ(warnings.of(drive)->en, "SMART reports imminent failure for “ONE”. Replace the drive.");
    drives.forget(drive.mountPath);
    EXPECT_FALSE(warnings.of(drive));

    const VolumeInfo other{.mountPath = queue.folder.path("TWO"), .uuid = "TWO", .bsdName = "sdx1"};
    queue.volumes->set(other);
    drives.refreshVolumes();
    ASSERT_TRUE(happens([&] { return drives.volume("TWO").has_value(); }));
    EXPECT_FALSE(warnsOf(other)) << "It belongs to no project";
}

TEST_F(DriveWarningsTests, SaysNothingOfADriveThatWentMeanwhile) {
    // Must come before connect(), so that the question about the disk is still open when the drive
    // is forgotten.
    disks.hang("sdx1");
    const VolumeInfo gone = connect("ONE", "sdx");
    drives.forget(gone.mountPath);
    disks.answer();
    EXPECT_FALSE(warnsOf(gone));

    disks.hang("sdy1");
    const VolumeInfo replaced = connect("TWO", "sdy");
    // TWO is still listed, but the device now carries another volume. The late answer is about
    // that one and must not be held against TWO.
    disks.add({.name = "sdy1", .wholeDisk = "sdy", .volumeUUID = "ANOTHER"});
    disks.answer();
    EXPECT_FALSE(warnsOf(replaced));
}
