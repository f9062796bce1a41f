#include "Automation/BackupCheck.h"

#include <gtest/gtest.h>

#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Volumes/SystemVolumeProvider.h"

namespace {

using Kind = BackupCheck::State::Kind;

CardRecord safeRecord(const QList<const TestDrive*>& drives) {
    CardRecord record;
    record.status = CardStatus::verified;
    record.secondReadDone = true;
    record.files = {{"C1.MXF", 4}, {"M/C2.XML", 3}};
    for (const TestDrive* drive : drives) {
        const VolumeInfo volume = *SystemVolumeProvider().info(drive->path());
        TestFiles::write(drive->path("A001/C1.MXF"), "clip");
        TestFiles::write(drive->path("A001/M/C2.XML"), "xml");
        record.copies << VerifiedCopy{.volumeUUID = volume.uuid,
                                      .volumeName = volume.name,
                                      .physicalIdentity = volume.physicalIdentity,
                                      .rollPath = "/Volumes/before/A001",
                                      .pathInVolume = "A001"};
    }
    return record;
}

TEST(BackupCheck, TellsWhatIsLeftOfTheCopies) {
    NEEDS_DISKS();
    const TestDrive first({.name = "B1"}), second({.name = "B2"});
    const CardRecord record = safeRecord({&first, &second});
    SystemVolumeProvider provider;
    const QList<VolumeInfo> volumes{*provider.info(first.path()), *provider.info(second.path())};
    EXPECT_TRUE(BackupCheck::check(record, volumes).safe());

    TestFiles::write(second.path("A001/C1.MXF"), "cli");
    BackupCheck check = BackupCheck::check(record, volumes);
    EXPECT_EQ(check.copies[1].state, (BackupCheck::State{.kind = Kind::missing, .missing = 1, .of = 2}));
    EXPECT_TRUE(check.dataMissing());
    EXPECT_EQ(check.completeVolumes(), QSet<QString>{*volumes[0].uuid});
    EXPECT_EQ(BackupCheck::line(check.copies[1], "31.12.", "2026-12-31").en,
              "B2 · copied 2026-12-31 · 1 of 2 files are missing on the drive");

    check = BackupCheck::check(record, {volumes[0]});
    EXPECT_EQ(check.copies[1].state.kind, Kind::notConnected);
    EXPECT_FALSE(check.safe() || check.dataMissing());

    CardRecord damaged = safeRecord({&first, &second});
    damaged.copies[1].damagedAt = currentDate();
    EXPECT_EQ(BackupCheck::check(damaged, volumes).copies[1].state.kind, Kind::damaged);
    EXPECT_TRUE(BackupCheck::check(damaged, volumes).dataMissing());

    // The drive is there, but the volume that held the copy is no longer on it.
    CardRecord erased = record;
    erased.copies[1].volumeUUID = "BEFORE";
    EXPECT_EQ(BackupCheck::check(erased, volumes).copies[1].state.kind, Kind::replaced);
    EXPECT_EQ(BackupCheck::check(erased, {volumes[0]}).copies[1].state.kind, Kind::notConnected);

    CardRecord sameName = record;
    sameName.copies[1].volumeName = "B1";
    EXPECT_EQ(BackupCheck::check(sameName, {volumes[0]}).copies[1].state.kind, Kind::notConnected);
}

TEST(BackupCheck, TwoVolumesOfOneDriveAreNoTwoCopies) {
    BackupCheck check{.recordSafe = true};
    for (const char* volume : {"V1", "V2"})
        check.copies << BackupCheck::Copy{
            .volumeUUID = volume, .physicalIdentity = "disk:1", .state = {.kind = Kind::present}};
    EXPECT_FALSE(check.safe());
    check.copies[1].physicalIdentity = "disk:2";
    EXPECT_TRUE(check.safe());
}

}  // namespace
