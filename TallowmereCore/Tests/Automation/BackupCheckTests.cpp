/*
 * Checks how the copies in a card's record are judged against the volumes connected now. A test
 * builds a CardRecord, hands it to BackupCheck::check with a list of VolumeInfo, and reads the
 * state of a copy at the same index as in the record; safe(), dataMissing() and completeVolumes()
 * sum these states up. The first test works with real files on test drives, others describe
 * volumes by hand and put the disks behind them into FakeDisks. What PhysicalIdentity::noteShared
 * and HeldVolumes::note are told is kept outside the check, so those calls have to come before it.
 */
#include "Automation/BackupCheck.h"

#include <gtest/gtest.h>

#include "Kit/FakeDisks.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Volumes/HeldVolumes.h"
#include "Volumes/PhysicalIdentity.h"
#include "Volumes/SystemVolumeProvider.h"

namespace {

using Kind = BackupCheck::State::Kind;

// Writes both files anew on each drive it is given, with exactly the bytes the record names:
// "clip" has 4 and "xml" has 3. The rollPath is an earlier mount point, so a copy has to be found
// through its volume and pathInVolume.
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

    // Three bytes where the record says 4. A file of the wrong size counts as missing, which gives
    // 1 of 2 for B2, while B1 stays complete.
    TestFiles::write(second.path("A001/C1.MXF"), "cli");
    BackupCheck check = BackupCheck::check(record, volumes);
    EXPECT_EQ(check.copies[1].state, (BackupCheck::State{.kind = Kind::missing, .missing = 1, .of = 2}));
    EXPECT_TRUE(check.dataMissing());
    EXPECT_EQ(check.completeVolumes(), QSet<QString>{*volumes[0].uuid});
    EXPECT_EQ(BackupCheck::line(check.copies[1], "31.12.", "2026-12-31").en,
              "B2 · copied 2026-12-31 · 1 of 2 files are missing on the drive");
    // The copy was made on disk:T|serial:1. With the same serial number it is that drive. With
    // serial:2 but the same table it may be a clone, and the line says so. When both parts differ,
    // the hint is left out.
    CardRecord cloned = record;
    cloned.copies[1].physicalIdentity = "disk:T|serial:1";
    for (const auto& [identity, mayBeTwin] :
         {std::pair("disk:T|serial:1", false), {"disk:T|serial:2", true}, {"disk:U|serial:2", false}}) {
        VolumeInfo now = volumes[1];
        now.physicalIdentity = identity;
        const BackupCheck::Copy copy = BackupCheck::check(cloned, {now}).copies[1];
        EXPECT_EQ(BackupCheck::line(copy, {}, {})
                      .en.endsWith("on the drive, or this is another drive with the same identifier"),
                  mayBeTwin);
    }

    check = BackupCheck::check(record, {volumes[0]});
    EXPECT_EQ(check.copies[1].state.kind, Kind::notConnected);
    EXPECT_FALSE(check.safe() || check.dataMissing());

    // Calling safeRecord again also writes the cut clip anew, so damagedAt alone makes this copy
    // count as damaged, although its files are all there.
    CardRecord damaged = safeRecord({&first, &second});
    damaged.copies[1].damagedAt = currentDate();
    EXPECT_EQ(BackupCheck::check(damaged, volumes).copies[1].state.kind, Kind::damaged);
    EXPECT_TRUE(BackupCheck::check(damaged, volumes).dataMissing());

    // The drive is there, but the volume that held the copy is no longer on it.
    CardRecord erased = record;
    // The physicalIdentity still matches B2. With B2 connected the copy is therefore replaced;
    // with only B1 there, nothing can be said about it.
    erased.copies[1].volumeUUID = "BEFORE";
    EXPECT_EQ(BackupCheck::check(erased, volumes).copies[1].state.kind, Kind::replaced);
    EXPECT_EQ(BackupCheck::check(erased, {volumes[0]}).copies[1].state.kind, Kind::notConnected);

    // A connected volume that is named like the absent one proves nothing when its
    // physicalIdentity is different.
    CardRecord sameName = record;
    sameName.copies[1].volumeName = "B1";
    EXPECT_EQ(BackupCheck::check(sameName, {volumes[0]}).copies[1].state.kind, Kind::notConnected);
}

// safe() counts physical drives and not volumes: V1 and V2 on disk:1 are one backup, and there are
// two only when the second moves to disk:2.
TEST(BackupCheck, TwoVolumesOfOneDriveAreNoTwoCopies) {
    BackupCheck check{.recordSafe = true};
    for (const char* volume : {"V1", "V2"})
        check.copies << BackupCheck::Copy{
            .volumeUUID = volume, .physicalIdentity = "disk:1", .state = {.kind = Kind::present}};
    EXPECT_FALSE(check.safe());
    check.copies[1].physicalIdentity = "disk:2";
    EXPECT_TRUE(check.safe());
}

// All else is a drive that is away.
TEST(BackupCheck, OnlyItsOwnDiskTellsThatACopyIsGone) {
    // The 5,000 bytes matter below: a partition or volume that is smaller cannot have held this
    // card.
    CardRecord record{.status = CardStatus::verified, .totalBytes = 5'000};
    record.files = {{"C1.MXF", 5'000}};
    record.copies << VerifiedCopy{.volumeUUID = "THEN",
                                  .volumeName = "FILM",
                                  .physicalIdentity = "disk:TABLE|serial:OWN",
                                  .pathInVolume = "A001"};
    // A serial number noted as shared no longer identifies a drive, which the case with inDock
    // depends on.
    PhysicalIdentity::noteShared({"SHARED"});
    CardRecord inDock = record;
    inDock.copies[0].physicalIdentity = "disk:TABLE|serial:SHARED";
    // Three partitions that may lie beside the mounted volume: locked has room for the card (9,000
    // bytes) but shows no file system or UUID, unmounted carries the UUID of the copy, and
    // reserved is too small with 1,000 bytes.
    const DiskInfo locked{.name = "sdb2", .wholeDisk = "sdb", .physicalDisks = {"sdb"}, .size = 9'000};
    DiskInfo unmounted = locked, reserved = locked;
    unmounted.fileSystem = "exfat";
    unmounted.volumeUUID = "THEN";
    reserved.size = 1'000;
    // A copy is gone only if this is surely its own disk and the copy can no longer be on it.
    // Table and serial number together tell that, and so does the serial number with the volume
    // name after the table was written anew. Another name, a shared serial number or a partition
    // that may hold the copy leaves doubt, and doubt means notConnected.
    const struct {
        const char* what;
        CardRecord record;
        VolumeInfo now;
        std::optional<DiskInfo> beside;
        bool isGone;
    } cases[] = {
        {"formatted",
         record,
         {.name = "NEW", .uuid = "NOW", .physicalIdentity = "disk:TABLE|serial:OWN"},
         {},
         true},
        {"erased",
         record,
         {.name = "FILM", .uuid = "NOW", .physicalIdentity = "disk:OTHER|serial:OWN"},
         {},
         true},
        {"another one in the dock",
         record,
         {.name = "NEW", .uuid = "NOW", .physicalIdentity = "disk:OTHER|serial:OWN"},
         {},
         false},
        {"of the same name in the dock",
         inDock,
         {.name = "FILM", .uuid = "NOW", .physicalIdentity = "disk:OTHER|serial:SHARED"},
         {},
         false},
        {"another one of that name",
         record,
         {.name = "FILM", .uuid = "NOW", .physicalIdentity = "disk:OTHER|serial:OTHER"},
         {},
         false},
        {"a twin",
         record,
         {.name = "FILM", .sharedUUID = "THEN", .physicalIdentity = "disk:OTHER|serial:OWN"},
         {},
         false},
        {"a disk with a copied table",
         record,
         {.name = "NEW", .uuid = "NOW", .physicalIdentity = "disk:TABLE|serial:OTHER"},
         {},
         false},
        {"a locked partition",
         record,
         {.name = "NEW", .uuid = "NOW", .physicalIdentity = "disk:TABLE|serial:OWN"},
         locked,
         false},
        {"a partition that is too small",
         record,
         {.name = "NEW", .uuid = "NOW", .physicalIdentity = "disk:TABLE|serial:OWN"},
         reserved,
         true},
        {"it is not mounted",
         record,
         {.name = "NEW", .uuid = "NOW", .physicalIdentity = "disk:TABLE|serial:OWN"},
         unmounted,
         false},
    };
    // Each case is checked twice. With a capacity of 1,000,000 the table decides; with 4,000 the
    // volume could not have held 5,000 bytes, so even the cases marked isGone end as notConnected.
    for (const auto& entry : cases) {
        FakeDisks disks;
        if (entry.beside) disks.add(*entry.beside);
        VolumeInfo volume = entry.now;
        volume.mountPath = "/media/nobody/FILM";
        volume.physicalDisks = {"sdb"};
        volume.capacity = 1'000'000;
        const auto state = BackupCheck::check(entry.record, {volume}).copies[0].state.kind;
        EXPECT_EQ(state, entry.isGone ? Kind::replaced : Kind::notConnected) << entry.what;
        volume.capacity = 4'000;
        EXPECT_EQ(BackupCheck::check(entry.record, {volume}).copies[0].state.kind, Kind::notConnected);
    }
}

// Also in a dock that has given two drives one serial number.
TEST(BackupCheck, ADiskThatWasNeverUnpluggedIsTheSameDisk) {
    PhysicalIdentity::noteShared({"SHARED"});
    FakeDisks disks;
    // Puts the whole disk into FakeDisks and returns a volume on it. Here medium is what tells one
    // plugged-in disk from the next, since the serial number is shared and the table changes when
    // a disk is formatted.
    const auto mounted = [&](const char* uuid, const char* table, const char* disk, quint64 medium) {
        disks.add({.name = disk, .wholeDisk = disk, .physicalDisks = {disk}, .medium = medium});
        return VolumeInfo{.mountPath = "/media/nobody/FILM",
                          .name = uuid,
                          .uuid = uuid,
                          .physicalDisks = {disk},
                          .physicalIdentity = u"disk:%1|serial:SHARED"_s.arg(table),
                          .capacity = 1'000'000};
    };
    CardRecord record{.status = CardStatus::verified, .totalBytes = 5'000};
    record.files = {{"C1.MXF", 5'000}};
    record.copies << VerifiedCopy{.volumeUUID = "THEN",
                                  .volumeName = "FILM_A",
                                  .physicalIdentity = "disk:OLD|serial:SHARED",
                                  .pathInVolume = "A001"};
    // Notes the volume first and checks second, with nothing but this volume connected.
    const auto stateWith = [&](const VolumeInfo& volume) {
        HeldVolumes::note({volume});
        return BackupCheck::check(record, {volume}).copies[0].state.kind;
    };
    // THEN was last held on sdb with medium 7. NOW on the same medium means that the disk was
    // formatted; medium 8 under the same name sdb is a different disk.
    HeldVolumes::note({mounted("THEN", "OLD", "sdb", 7)});
    EXPECT_EQ(stateWith(mounted("NOW", "NEW", "sdb", 7)), Kind::replaced);
    EXPECT_EQ(stateWith(mounted("NEXT", "NEXT", "sdb", 8)), Kind::notConnected) << "another one in the dock";

    // Calling mounted also sets sdb back to medium 7, so this is again the disk that held THEN. As
    // long as a partition with that UUID is on it, the copy is not gone.
    const VolumeInfo beside = mounted("BESIDE", "NEW", "sdb", 7);
    disks.add({.name = "sdb2", .wholeDisk = "sdb", .physicalDisks = {"sdb"}, .volumeUUID = "THEN"});
    EXPECT_EQ(stateWith(beside), Kind::notConnected) << "it is only unmounted";
    disks.remove("sdb2");
    EXPECT_EQ(stateWith(beside), Kind::replaced);
    // The latest sighting counts: once THEN was seen on sdc, sdb tells nothing about it any more.
    HeldVolumes::note({mounted("THEN", "OLD", "sdc", 9)});
    EXPECT_EQ(stateWith(beside), Kind::notConnected) << "it was seen again elsewhere";
}

// present and notConnected make two drives, replaced makes none. Without the present one only the
// absent drive is left, which is too few. UUID and identity come from the number of the kind, so
// that no two entries are taken for one drive.
TEST(BackupCheck, ACopyCountsWhileItsDriveIsAway) {
    BackupCheck check{.recordSafe = true};
    for (const Kind kind : {Kind::present, Kind::notConnected, Kind::replaced})
        check.copies << BackupCheck::Copy{.volumeUUID = QString::number(int(kind)),
                                          .physicalIdentity = u"disk:"_s + QString::number(int(kind)),
                                          .state = {.kind = kind}};
    EXPECT_FALSE(check.dataMissing()) << "the history calls the card safe, too";
    check.copies.removeFirst();
    EXPECT_TRUE(check.dataMissing());
}

}  // namespace
