/*
 * Tests locking and unlocking on camera cards made from image files, comparing the raw sectors
 * before and after. The fixture's backUp fills the members record and volume as a finished copy
 * would; lock and refusal work on these two, so backUp has to come first. A typical test saves the
 * table sectors, provokes a fault or swaps the card, and then checks both the message and that the
 * sectors are as they were. The last test needs no disk and checks the conditions for a lock on
 * their own.
 */
#include "Lock/CardLock.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QtEndian>
#include <cerrno>

#include "Files/AppPaths.h"
#include "Files/RawIO.h"
#include "Kit/Command.h"
#include "Kit/LoopDevice.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"
#include "Lock/CameraCard.h"
#include "Lock/PartitionTable.h"
#include "Platform/LinuxDisks.h"
#include "Scan/FileScanner.h"
#include "Scan/Fingerprint.h"
#include "Support/IssueCode.h"
#include "Support/JSON.h"
#include "Volumes/SystemVolumeProvider.h"

using namespace std::chrono_literals;
using CardLock::LockError;

namespace {

// Together about 1.3 MB, so they fit on the 32 MB camera card and on the 16 MB image without
// partitions.
const QList<TestFile> clips{{"PRIVATE/M4ROOT/CLIP/A001C001.MP4", 300'000},
                            {"PRIVATE/M4ROOT/CLIP/A001C002.MP4", 1'000'000},
                            {"PRIVATE/M4ROOT/MEDIAPRO.XML", 700}};

// The system's disks, where something happens right before a card is written to.
class WatchedDisks : public LinuxDisks {
public:
    explicit WatchedDisks(std::function<void()> beforeWriting) : beforeWriting(std::move(beforeWriting)) {}
    // Opening for reading passes straight through. If the action throws, the disk is not opened at
    // all.
    int open(const QString& disk, bool write) override {
        if (write) beforeWriting();
        return LinuxDisks::open(disk, write);
    }

private:
    const std::function<void()> beforeWriting;
};

class CardLockTest : public testing::Test {
protected:
    void SetUp() override { AppPaths::setOverride(support.path()); }
    // Undoes what a test has installed. The action of a WatchedDisks may refer to local variables
    // of its test, which are gone by now.
    void TearDown() override {
        Disks::use(nullptr);
        AppPaths::setOverride(std::nullopt);
    }

    // A card that was backed up to two drives, as its run leaves it.
    void backUp(const QString& card) {
        const ScanResult scan = FileScanner().scan(card);
        // A plain folder need not be a known volume; then its path alone has to do.
        volume = volumes->info(card).value_or(VolumeInfo{.mountPath = card});
        record.roll = u"A001/1"_s;
        record.status = CardStatus::verified;
        record.secondReadDone = true;
        record.cardVolumeUUID = volume.uuid;
        record.files = scan.sizes();
        // Takes in the uuid of the volume, so volume must be set before.
        record.fingerprint = Fingerprint::compute(scan, volume.uuid);
        for (const TestFile& clip : clips)
            record.fileHashes[clip.path] = RawIO::hashFile(card + u'/' + clip.path, {HashAlgorithm::xxh64},
                                                           1 << 20)[HashAlgorithm::xxh64];
        // Both drives are folders in the same temporary place. Only their different
        // physicalIdentity makes them separate drives for the lock.
        for (const QString& name : {u"ONE"_s, u"TWO"_s}) {
            const QString roll = drives.path(name);
            TestFiles::make(roll, clips);
            TestFiles::write(drives.path(u"reports/list.mhl"_s), "list");
            record.copies << VerifiedCopy{.volumeName = name,
                                          .physicalIdentity = name,
                                          .rollPath = roll,
                                          .mhlFile = drives.path(u"reports/list.mhl"_s)};
        }
        record.reportFiles = {drives.path(u"reports/list.mhl"_s)};
    }
    // Writes the clips before the scan, whereas the overload for a path expects them to be there.
    void backUp(const TestDrive& card) {
        TestFiles::make(card.path(), clips);
        backUp(card.path());
    }

    CardLock::LockResult lock(const std::function<void(const QString&)>& beforeWriting = nullptr) {
        return CardLock::lock(record, volume, {drives.path(u"reports"_s)}, HashAlgorithm::xxh64, volumes,
                              dateFromSeconds(1'772'366'400), beforeWriting);
    }
    // Tries a real lock: when nothing refuses it, the card is locked afterwards and the result is
    // empty. Exceptions other than LockError go through to the test.
    std::optional<LockError> refusal() {
        try {
            lock();
        } catch (const LockError& error) {
            return error;
        }
        return std::nullopt;
    }
    // The slash in roll A001/1 becomes a hyphen, and the first eight hex digits of the record's id
    // follow in capitals, as in A001-1_1A2B3C4D.
    QString savedFolder() const {
        return support.path(
            u"Kartensperre/A001-1_%1"_s.arg(record.id.toString(QUuid::Id128).toUpper().first(8)));
    }

    const TemporaryFolder support, drives;
    const std::shared_ptr<VolumeProvider> volumes = std::make_shared<SystemVolumeProvider>();
    CardRecord record;
    VolumeInfo volume;
};

// The only sectors that a lock may change.
QByteArray tables(const QString& image) {
    // 34 sectors at the start and 33 at the end make 17,408 + 16,896 = 34,304 bytes.
    const QByteArray bytes = TestFiles::read(image);
    return bytes.first(34 * 512) + bytes.last(33 * 512);
}

TEST_F(CardLockTest, LocksACardThatComputersStillRead) {
    NEEDS_DISKS();
    // With 0 sectors behind it, the partition reaches the end of the card and no backup table
    // fits. With 1000, the 33 sectors that it needs are free.
    for (const quint32 sectorsBehind : {0u, 1000u}) {
        // Otherwise the copies of the first round would still be in the record, as backUp only
        // appends.
        record = {};
        TestDrive::Options options = camera();
        options.sectorsBehind = sectorsBehind;
        TestDrive card(options);
        backUp(card);
        const auto files = TestFiles::listing(card.path());
        const QByteArray before = tables(card.image());

        QString noted;
        // Called when the folder of the backup is settled but the card is still unchanged, so a
        // caller can note the way back in time.
        const CardLock::LockResult result = lock([&](const QString& folder) {
            noted = folder;
            EXPECT_EQ(tables(card.image()), before);
        });
        EXPECT_EQ(noted, savedFolder());
        EXPECT_EQ(result.gptBackup, sectorsBehind > 0);
        EXPECT_EQ(result.backupDir, savedFolder());
        EXPECT_EQ(result.backupCopies.size(), 1);
        EXPECT_EQ(TestFiles::listing(result.mountPath), files);
        EXPECT_TRUE(volumes->info(result.mountPath)->isReadOnly);
        EXPECT_NE(tables(card.image()), before);

        // Another computer only knows the new table.
        card.eject();
        card.connect();
        EXPECT_EQ(TestFiles::listing(card.path()), files);
        const QByteArray table = runTool("sfdisk", {"--dump", card.image()});
        EXPECT_TRUE(table.contains("label: gpt") && table.contains("name=\"CARD\"")) << table.toStdString();
        // Where the partition runs to the end there is no second table, so the complete set is
        // verified only in the other round.
        if (result.gptBackup) runTool("sfdisk", {"--verify", card.image()});

        // Read anew because the card was connected again. The test notes no lock in the record;
        // the table on the card is enough for the refusal.
        volume = *volumes->info(card.path());
        EXPECT_EQ(refusal()->message().en, "The card already has a GPT (locked or formatted differently).");

        const auto path = CardLock::unlock(result.backupDir, volume, std::nullopt, volumes);
        ASSERT_TRUE(path);
        EXPECT_EQ(tables(card.image()), before);
        EXPECT_EQ(TestFiles::listing(*path), files);
        // The volume has to point to where the card is mounted now. Unlocking a card that already
        // has its old sectors is no error and gives the same path again.
        volume.mountPath = *path;
        EXPECT_EQ(CardLock::unlock(result.backupDir, volume, std::nullopt, volumes), path);
    }
}

TEST_F(CardLockTest, PutsTheOldSectorsBackWhenAnythingFails) {
    NEEDS_DISKS();
    TestDrive card(camera(true));
    backUp(card);
    const QByteArray before = tables(card.image());
    // The length is given because the text contains zero bytes; without it, the pattern would end
    // after EFI PART.
    const QByteArray header("EFI PART\0\0\1\0\x5c\0\0\0", 16);
    QByteArray protectiveEntry = QByteArray::fromHex("00000200eeffffff01000000") + QByteArray(4, '\0');
    // The entry ends with its sector count: 33,554,432 / 512 = 65,536 sectors, less the first one,
    // gives 65,535.
    qToLittleEndian(quint32((32 << 20) / 512 - 1), protectiveEntry.data() + 12);

    // The first case meets the table at the end of the card, sector 65,536 - 33 = 65,503, which is
    // written ahead of the header at the start. The second hits sector 0, when other sectors are
    // already new and must be taken back. In the third no write fails, and the wrong bytes show
    // only when the card is read back.
    const struct {
        Fault fault;
        QByteArray place;
        QString message;
    } cases[] = {
        {Fault::Fail, header, "Write failed: Write error at sector 65503. Original state restored."},
        {Fault::Fail, protectiveEntry, "Write failed: Write error at sector 0. Original state restored."},
        {Fault::Change, header, "Read-back after locking does not match. Original state restored."},
    };
    // The rounds share one card and one record, which works only because each round leaves the
    // card restored and mounted at the same place.
    for (const auto& [fault, place, message] : cases) {
        card.faults().strike(fault, Transfer::Write, place, 1);
        const auto error = refusal();
        ASSERT_TRUE(error);
        EXPECT_EQ(error->message().en, message);
        EXPECT_TRUE(error->isRestored());
        EXPECT_EQ(tables(card.image()), before);
        ASSERT_TRUE(volumes->info(volume.mountPath)) << "not mounted again";
        card.faults().heal();
    }

    // Neither the new sector 0 nor the old one can be written.
    card.faults().strike(Fault::Fail, Transfer::Write, protectiveEntry);
    // Bytes 446 to 461 are the old partition entry, so this strikes the write that restores sector
    // 0. With both strikes active, sector 0 keeps its old content while other sectors are already
    // new.
    card.faults().strike(Fault::Fail, Transfer::Write, before.mid(446, 16));
    const auto error = refusal();
    ASSERT_TRUE(error);
    EXPECT_EQ(error->message().en,
              "Write failed: Write error at sector 0. WARNING: restore failed, the backup is available.");
    EXPECT_FALSE(error->isRestored());
    card.faults().heal();
    EXPECT_NE(tables(card.image()), before);
    ASSERT_TRUE(volumes->info(volume.mountPath)) << "half a lock must not shut the card";
    // A failed lock returns no result, so the folder is worked out from the record. Unlocking from
    // there mends the half-written card.
    CardLock::unlock(savedFolder(), volume, std::nullopt, volumes);
    EXPECT_EQ(tables(card.image()), before);
}

TEST_F(CardLockTest, FinishesAnUnlockThatStoppedHalfWay) {
    NEEDS_DISKS();
    TestDrive card(camera(true));
    backUp(card);
    const QByteArray before = tables(card.image());
    // Locked before the strike is set, since a new table has long runs of zeros too and its write
    // might be hit.
    const QString saved = lock().backupDir;
    // Zeros as the old sectors 1 to 33 hold them; sector 0 arrives.
    card.faults().strike(Fault::Fail, Transfer::Write, QByteArray(4096, '\0'));
    EXPECT_THROW(CardLock::unlock(saved, volume, std::nullopt, volumes), LockError);
    card.faults().heal();
    EXPECT_NE(tables(card.image()), before);
    ASSERT_TRUE(volumes->info(volume.mountPath));
    // The second attempt accepts a card with old and new sectors side by side and finishes from
    // the same backup.
    EXPECT_TRUE(CardLock::unlock(saved, volume, std::nullopt, volumes));
    EXPECT_EQ(tables(card.image()), before);
}

TEST_F(CardLockTest, WritesOnlyToTheCardThatWasLookedAt) {
    NEEDS_DISKS();
    TestDrive card(camera());
    backUp(card);
    const QByteArray before = tables(card.image());

    // While the user types a password, another card of the same camera takes the place of this one.
    const QString other = TestFolder::unused(u"other"_s);
    // An exact copy has the same files, uuid and table, so nothing read from the card tells the
    // two apart.
    QFile::copy(card.image(), other);
    const QString disk = card.disk();
    // The swap keeps the device name and happens at the last moment, when the lock opens the disk
    // for writing. That is why both images are compared afterwards.
    Disks::use(std::make_shared<WatchedDisks>([&] {
        runTool("losetup", {"-d", disk});
        runTool("losetup", {disk, other});
    }));
    EXPECT_EQ(refusal()->message().en,
              "The card in the reader is no longer the one that was checked. Nothing changed.");
    EXPECT_EQ(tables(other), before);
    EXPECT_EQ(tables(card.image()), before);
}

TEST_F(CardLockTest, MountsTheCardAgainWhenTheUserSaysNo) {
    NEEDS_DISKS();
    TestDrive card(camera());
    backUp(card);
    // The error that the system gives when permission is denied. It comes from opening the disk,
    // so no sector has been written yet.
    Disks::use(std::make_shared<WatchedDisks>([] { throw TMError::io(u"open"_s, EACCES); }));
    const auto error = refusal();
    ASSERT_TRUE(error);
    EXPECT_EQ(error->kind(), LockError::Kind::io);
    EXPECT_EQ(error->message().en, "No permission to write to the card (administrator).");
    EXPECT_TRUE(volumes->info(volume.mountPath));
}

TEST_F(CardLockTest, RefusesACardWithoutPartitionTable) {
    NEEDS_DISKS();
    const QString image = TestFolder::unused(u"superfloppy"_s);
    TestFiles::write(image, {});
    QFile::resize(image, 16 << 20);
    const QString disk = QString::fromUtf8(runTool("losetup", {"-f", "--show", image}).trimmed());
    // The file system starts at sector 0 of the disk itself, where other cards have their
    // partition table.
    runTool("mkfs.exfat", {disk});
    // Joins the last two parts of an unused path with a hyphen, so that the mount point is a
    // single new folder: x/floppy becomes /media/x-floppy.
    const QString place =
        u"/media/%1"_s.arg(TestFolder::unused(u"floppy"_s).section(u'/', -2).replace(u'/', u'-'));
    runTool("mkdir", {place});
    runTool("mount.exfat-fuse", {disk, place});
    TestFiles::make(place, clips);
    backUp(place);
    EXPECT_EQ(refusal()->message().en, "Card has no partition table.");
    LoopDevice::detach(disk);
    // rmdir takes only an empty folder that nothing is mounted on, so it comes after the
    // detaching.
    runTool("rmdir", {place});
}

TEST_F(CardLockTest, LeavesACardAloneThatWasFormattedSinceAndABackupThatIsDamaged) {
    NEEDS_DISKS();
    TestDrive card(camera());
    backUp(card);
    const QString saved = lock().backupDir;
    // Hides the fixture's method of the same name, because this one is about unlocking. An empty
    // text means that nothing was refused.
    const auto refusal = [&] {
        try {
            CardLock::unlock(saved, volume, std::nullopt, volumes);
        } catch (const LockError& error) {
            return error.message().en;
        }
        return QString();
    };
    // Made by the same recipe, but never locked. A card that has its own old sectors back would be
    // accepted, so the unlock has to tell this one from the original.
    TestDrive other(camera());
    volume = *volumes->info(other.path());
    const QByteArray before = tables(other.image());
    EXPECT_EQ(
        refusal(),
        "The start of the card is no longer the one Vasterline locked (maybe formatted). Nothing changed.");
    EXPECT_EQ(tables(other.image()), before);

    // Has the right length of 17,408 bytes, so only the checksum can tell. The volume still points
    // to the other card, which shows that the backup is checked before the card is.
    TestFiles::write(saved + "/anfang_34_sektoren.bin", QByteArray(34 * 512, 'x'));
    EXPECT_EQ(refusal(), "Partition table backup is damaged (SHA-256).");
}

TEST_F(CardLockTest, NamesEveryReasonNotToLock) {
    const TemporaryFolder card;
    TestFiles::make(card.path(), clips);
    backUp(card.path());
    // The record and the volume must agree, and the fingerprint takes in the uuid, so it is
    // computed anew below.
    volume.uuid = record.cardVolumeUUID = u"CARD"_s;
    const ScanResult scan = FileScanner().scan(card.path());
    record.fingerprint = Fingerprint::compute(scan, volume.uuid);
    // The unchanged record gives no reason, so what a case reports comes from its own change.
    EXPECT_EQ(CardLock::conditions(record, volume, scan), QList<LText>());

    // One change can give two reasons: a recorded size that is one byte larger fits neither the
    // card nor the copies, and a record without copies has no files on a destination either. The
    // last case was locked and unlocked again, which does not stand in the way of a new lock.
    const struct {
        std::function<void(CardRecord&)> change;
        QStringList reasons;
    } cases[] = {
        {[](CardRecord& record) { record.copies[1].physicalIdentity = u"ONE"_s; },
         {"no two verified copies on separate drives"}},
        {[](CardRecord& record) { record.copies[1].damagedAt = currentDate(); },
         {"no two verified copies on separate drives"}},
        {[](CardRecord& record) { record.copies.clear(); },
         {"no two verified copies on separate drives",
          "files on a destination are missing or differ in size"}},
        {[](CardRecord& record) { record.copies[0].rollPath = u"/media/GONE/A001"_s; },
         {"files on a destination are missing or differ in size",
          "Checksum list or report missing on “ONE”"}},
        {[](CardRecord& record) { record.issues << Issue(Severity::warning, "second-read-mismatch", {}); },
         {"card not read a second time without differences", "errors or unacknowledged warnings"}},
        {[](CardRecord& record) { record.issues << Issue(Severity::warning, "clip-gap", {}, {}, true); },
         {"errors or unacknowledged warnings"}},
        {[](CardRecord& record) { ++record.files.first(); },
         {"files on the card differ from the copy", "files on a destination are missing or differ in size"}},
        {[](CardRecord& record) { record.cardVolumeUUID = u"OTHER"_s; }, {"different card (UUID)"}},
        {[](CardRecord& record) { record.fingerprint.clear(); },
         {"card changed since the copy (fingerprint)"}},
        {[](CardRecord& record) { record.lockedAt = currentDate(); }, {"card is already locked"}},
        {[](CardRecord& record) { record.lockedAt = record.unlockedAt = currentDate(); }, {}},
    };
    for (const auto& [change, reasons] : cases) {
        CardRecord changed = record;
        change(changed);
        QStringList found;
        // The lists are compared in order, so the sequence in which conditions gives its reasons
        // matters too.
        for (const LText& reason : CardLock::conditions(changed, volume, scan)) found << reason.en;
        EXPECT_EQ(found, reasons);
    }
    // A missing scan counts as one reason, not as one for each check that needs it.
    EXPECT_EQ(CardLock::conditions(record, volume, std::nullopt).size(), 1);
    // Each pair is one text in two languages with English second, hence b and d.
    EXPECT_EQ(LockError::notAllowed({{"a", "b"}, {"c", "d"}}).message().en, "Not locked: b; d");
}

}  // namespace
