/*
 * Copies a verified card from one of its backups to another drive and checks that only proved
 * copies are made and noted. The fixture connects the backup ONE and the empty target THREE, both
 * able to fail on demand, and stores the card's sizes and checksums in the history. Tests then
 * damage, fill, hang or pull a drive and look at three things: the outcome, the files on the
 * target and the copies in the history. Many end with a second run, which must succeed on what the
 * first one left.
 */
#include "Workflow/BackupCopier.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

#include "Hashing/Hashing.h"
#include "Kit/TestDrive.h"
#include "Kit/TestHashLists.h"
#include "Kit/TestProduction.h"
#include "MHL/MHLVerifier.h"
#include "Planning/DestinationPicker.h"
#include "Reports/ReportWriter.h"
#include "Workflow/Archive.h"

using Kind = BackupCopier::Outcome::Kind;

namespace {

const QString rollFolder = u"Film/DT01/A-Cam/A001"_s;
// The first clip has 12,582,912 bytes, so a fault at byte 6,000,000 strikes near its middle, when
// part of the copy is already under way.
const QList<TestFile> clips{
    {u"Clip/A001C001.MXF"_s, 12 << 20}, {u"Clip/A001C002.MXF"_s, 700'000}, {u"Sub/Tön.XML"_s, 50}};

#ifdef __SANITIZE_THREAD__
// The thread sanitizer makes code many times slower, so a drive that works needs longer before it
// may be taken for one that hangs.
constexpr std::chrono::seconds patience(30);
#else
constexpr std::chrono::seconds patience(5);
#endif

// A card with one backup, and an empty drive.
class BackupCopierTest : public testing::Test {
protected:
    // The order matters: addBackup writes the clips, and only then can their checksums be read
    // from the drive. It also stores the card, but still without files and checksums, so the card
    // is stored again after the loop.
    void SetUp() override {
        NEEDS_DISKS();
        backup = connect("ONE", true);
        target = connect("THREE", true);
        addBackup(*backup);
        for (const TestFile& clip : clips) {
            card.files[clip.path] = quint64(clip.size);
            card.fileHashes[clip.path] = checksum(*backup, clip);
        }
        film.context->history->upsert(card);
        // An empty report folder with the English name. The target is expected to get a folder of
        // this same name.
        QDir().mkpath(backup->path("Film/DT01/Z_Copy_Report"));
    }

    static std::unique_ptr<TestDrive> connect(const char* name, bool faulty = false) {
        return std::make_unique<TestDrive>(TestDrive::Options{.name = QLatin1String(name), .faulty = faulty});
    }

    static QString checksum(const TestDrive& drive, const TestFile& clip) {
        return Hashing::hash(TestFiles::read(drive.path(rollFolder + u'/' + clip.path)),
                             HashAlgorithm::xxh64);
    }

    VolumeInfo volume(const TestDrive& drive) const { return *film.context->volumes->info(drive.path()); }

    // Changes the fixture's card and stores it over the one in the history. After a run that
    // marked a copy as damaged, a test must first load the card from the history again, or the
    // mark would be lost.
    void addBackup(const TestDrive& drive) {
        TestFiles::make(drive.path(rollFolder), clips);
        const VolumeInfo info = volume(drive);
        card.copies << VerifiedCopy{.volumeUUID = info.uuid,
                                    .volumeName = info.name,
                                    .physicalIdentity = info.physicalIdentity,
                                    .rollPath = drive.path(rollFolder),
                                    .pathInVolume = rollFolder};
        film.context->history->upsert(card);
    }

    // Makes a new copier for each call, with the token that is in cancel at that time, and hands
    // it the fixture's card, not the one in the history.
    BackupCopier::Outcome copy(const TestDrive& drive, const QString& subfolder = {}) const {
        return BackupCopier{film.context, subfolder, cancel, patience}.copy(card, volume(drive));
    }
    // Read from the history, where the copier notes its results. The copy on ONE comes first,
    // further ones follow in the order they were added.
    QList<VerifiedCopy> copies() const { return film.record(card.id).copies; }

    // Copies to the target, and does something when the first clip is being read from the backup.
    BackupCopier::Outcome interrupt(const std::function<void()>& work) const {
        // Mounting the drive again drops what the system still has of its files in memory.
        // Otherwise the reads might be answered from there and never meet the fault.
        backup->eject();
        backup->connect();
        backup->faults().strike(Fault::Hang, Transfer::Read, TestFiles::bytesAt(clips[0], 6'000'000));
        // The copy blocks this thread, so the work is done on a second one as soon as the read is
        // stuck. It must be joined before returning, because it uses work by reference.
        std::thread other([&] {
            if (backup->faults().waitUntilStruck()) work();
        });
        const auto outcome = copy(*target);
        other.join();
        return outcome;
    }

    TestProduction film;
    std::unique_ptr<TestDrive> backup, target;
    CardRecord card{.roll = u"A001"_s, .day = u"2026-03-01"_s, .status = CardStatus::verified};
    std::shared_ptr<CancelToken> cancel = std::make_shared<CancelToken>();
};

TEST_F(BackupCopierTest, MakesAProvedCopyInTheSamePlace) {
    // A stray file in the card's folder is copied too: the listings must be equal, and the hash
    // list must prove 4 files, the 3 clips and this one.
    TestFiles::write(backup->path(rollFolder + u"/notes.txt"_s), "not of the card");
    // The record now writes the ö as two characters, an o and a combining mark. The copier must
    // still find the file on the drive.
    card.fileHashes[u"Sub/To\u0308n.XML"_s] = card.fileHashes.take(clips[2].path);
    card.files[u"Sub/To\u0308n.XML"_s] = card.files.take(clips[2].path);
    film.context->history->upsert(card);

    const auto outcome = copy(*target);
    ASSERT_EQ(outcome.kind, Kind::copied) << qPrintable(outcome.reason);
    const QString folder = target->path(rollFolder);
    auto made = TestFiles::listing(folder);
    // The copier writes its hash lists into the target's folder, and the backup has none to
    // compare them with.
    made.removeIf([](auto entry) { return entry.key().startsWith(u"ascmhl"); });
    EXPECT_EQ(made, TestFiles::listing(backup->path(rollFolder)));
    ASSERT_EQ(copies().size(), 2);
    VerifiedCopy stored = copies()[1];
    // The history must have filled in provedAs, which the outcome does not carry. It is taken out
    // here so that all the rest can be compared.
    EXPECT_TRUE(std::exchange(stored.provedAs, std::nullopt));  // the history's own
    EXPECT_EQ(stored, *outcome.copy);
    EXPECT_EQ(copies()[1].place().isSameAs(FolderPlace::on(volume(*target), folder)), true);
    EXPECT_TRUE(QFile::exists(outcome.copy->mhlFile.value_or(QString())));
    EXPECT_EQ(MHLVerifier().verify(folder, false, MHLCreator()).ok.size(), 4);
    // There is one report folder, called as on the backup.
    EXPECT_EQ(QDir(target->path("Film/DT01")).entryList(QDir::Dirs | QDir::NoDotAndDotDot),
              QStringList({"A-Cam", "Z_Copy_Report"}));
    EXPECT_EQ(copy(*target).kind, Kind::alreadyThere);

    // The archive has a folder of its own, and a copy made from it has none.
    const auto archive = connect("ARCHIVE"), last = connect("LAST");
    EXPECT_EQ(copy(*archive, Archive::folder).copy->pathInVolume, u"Archiv/"_s + rollFolder);
    // Only ARCHIVE is left as a source, and its path begins with Archiv already. The folder must
    // not be put in front a second time.
    backup->eject();
    target->eject();
    EXPECT_EQ(copy(*last, Archive::folder).copy->pathInVolume, u"Archiv/"_s + rollFolder);
}

TEST_F(BackupCopierTest, TellsThatABackupIsDamagedAndThenTakesAnotherOne) {
    const QString clip = clips[0].path;
    // Other content under the same name, size and date: only the checksum can tell that this
    // backup is damaged.
    TestFiles::make(backup->path(rollFolder), {{clip, clips[0].size, clips[0].modified, 7}});
    const auto damaged = copy(*target);
    EXPECT_EQ(damaged.kind, Kind::backupDiffers);
    EXPECT_EQ(damaged.files, 1);
    EXPECT_FALSE(QFile::exists(target->path(rollFolder + u'/' + clip)));
    EXPECT_TRUE(copies()[0].damagedAt);
    EXPECT_EQ(copies().size(), 1);
    // No hash list may vouch for a copy that was not finished.
    EXPECT_TRUE(QDir(target->path(rollFolder + u"/ascmhl"_s)).isEmpty());

    const auto other = connect("TWO");
    // The history has marked ONE as damaged since, so the card is loaded again before addBackup
    // stores it.
    card = film.record(card.id);
    addBackup(*other);
    EXPECT_EQ(copy(*target).kind, Kind::copied);
    EXPECT_EQ(checksum(*target, clips[0]), card.fileHashes[clip]);

    // The damaged backup itself is not "already there": it is repaired. What somebody has changed stays.
    EXPECT_EQ(copy(*backup).kind, Kind::copied);
    EXPECT_EQ(checksum(*backup, clips[0]), card.fileHashes[clip]);
    // The content is wrong as before, but the date is now today's and no longer the clip's. That
    // speaks for a change by hand, so the copier names the clip and leaves the file as it is.
    TestFiles::make(backup->path(rollFolder), {{clip, clips[0].size, currentDate(), 7}});
    film.context->history->noteCheck({copies()[0].place(), currentDate(), {clip}});
    const auto conflict = copy(*backup);
    EXPECT_EQ(conflict.kind, Kind::failed);
    EXPECT_TRUE(conflict.reason.contains(clip)) << qPrintable(conflict.reason);
    EXPECT_NE(checksum(*backup, clips[0]), card.fileHashes[clip]);
}

// With a second good backup connected from the start, one run is enough. It still reports ONE by
// name and marks its copy as damaged.
TEST_F(BackupCopierTest, GoesOnWithTheNextBackupInTheSameRun) {
    TestFiles::make(backup->path(rollFolder), {{clips[0].path, clips[0].size, clips[0].modified, 7}});
    const auto other = connect("TWO");
    addBackup(*other);
    const auto outcome = copy(*target);
    EXPECT_EQ(outcome.kind, Kind::copied) << qPrintable(outcome.reason);
    EXPECT_EQ(outcome.damagedDrives, QStringList{"ONE"});
    EXPECT_EQ(checksum(*target, clips[0]), card.fileHashes[clips[0].path]);
    EXPECT_TRUE(copies()[0].damagedAt);
}

TEST_F(BackupCopierTest, TakesAnotherBackupWhenAFileCannotBeReadAnyMore) {
    // What a drive still reads when only some of its places are lost.
    const MHLWriter::FileInput readable{
        clips[1].path, quint64(clips[1].size), clips[1].modified, {{HashAlgorithm::xxh64, u"1"_s}}};
    TestHashLists::writeEntries(backup->path(rollFolder), {readable});
    backup->eject();
    backup->connect();
    // A read error counts as damage to the backup. A drive that hangs or is pulled, as in later
    // tests, is not marked as damaged.
    backup->faults().strike(Fault::Fail, Transfer::Read, TestFiles::bytesAt(clips[0], 6'000'000));
    const auto damaged = copy(*target);
    EXPECT_EQ(damaged.kind, Kind::backupDiffers) << qPrintable(damaged.reason);
    EXPECT_EQ(damaged.files, 1);
    EXPECT_TRUE(copies()[0].damagedAt);

    const auto other = connect("TWO");
    card = film.record(card.id);
    addBackup(*other);
    EXPECT_EQ(copy(*target).kind, Kind::copied);
}

TEST_F(BackupCopierTest, CopiesNothingThatItCannotProve) {
    // Stores the changed card and expects a refusal before anything is written: not even the top
    // folder may be on the target.
    const auto expectRefused = [&](const char* reason) {
        film.context->history->upsert(card);
        const auto outcome = copy(*target);
        EXPECT_EQ(outcome.kind, Kind::failed) << reason;
        EXPECT_FALSE(outcome.reason.isEmpty());
        EXPECT_FALSE(QFile::exists(target->path("Film"))) << reason;
    };
    const CardRecord whole = card;
    card.files.clear();
    card.fileHashes.clear();
    expectRefused("a record without files");
    card = whole;
    // One missing checksum is enough to refuse the whole card, though the two other files could be
    // proved.
    card.fileHashes.remove(clips[1].path);
    expectRefused("no checksum for a file");

    // The backup's own hash lists know it.
    TestHashLists::write(backup->path(rollFolder), {clips[1]});
    // The record still lacks the checksum, so it can only come from the hash list just written on
    // the backup.
    EXPECT_EQ(copy(*target).kind, Kind::copied);
}

TEST_F(BackupCopierTest, WritesToNoCardAndIntoNoOtherCardsFolder) {
    const auto other = connect("A001");
    // Marks this drive as a camera card. Neither files nor reports may then be written to it,
    // although the report exists and could be copied.
    DestinationPicker::noteCards({*volume(*other).uuid});
    EXPECT_EQ(copy(*other).kind, Kind::failed);
    card.reportFiles = {*ReportWriter::dayFolder(film.project().name, card.day) + u"/A001.pdf"_s};
    TestFiles::write(card.reportFiles.first(), "report");
    EXPECT_TRUE(BackupCopier{film.context}.copyReports({card}, film.project(), volume(*other)).isEmpty());
    EXPECT_FALSE(QFile::exists(other->path("Film")));

    // Another record with the same roll name claims the same folder on the target. No file is
    // there yet, so the history alone must lead to the refusal.
    CardRecord stranger{.roll = u"A001"_s};
    stranger.copies << VerifiedCopy{.volumeUUID = volume(*target).uuid, .pathInVolume = rollFolder};
    film.context->history->upsert(stranger);
    EXPECT_EQ(copy(*target).kind, Kind::failed);
    EXPECT_FALSE(QFile::exists(target->path("Film")));
}

// This history knows nothing of it.
TEST_F(BackupCopierTest, MixesNoCardsOfTwoComputers) {
    const Date later = clips[0].modified + std::chrono::hours(30);
    // Three ways to be another card: a name that this card does not have, a known name with 100
    // bytes instead of 12,582,912, and a first clip of the right size but with a later date and
    // other content.
    const QList<TestFile> cases[] = {
        {{u"Clip/B001C001.MXF"_s, 100}},
        {{clips[0].path, 100}},
        {{clips[0].path, clips[0].size, later, 7},
         {clips[2].path, clips[2].size}},  // names and sizes are equal
    };
    for (const QList<TestFile>& foreign : cases) {
        QDir(target->path("Film")).removeRecursively();
        TestFiles::make(target->path(rollFolder), foreign);
        const auto before = TestFiles::listing(target->path());
        EXPECT_EQ(copy(*target).reason, "“THREE” has another card in this place already: A001");
        EXPECT_EQ(TestFiles::listing(target->path()), before);
    }
    QDir(target->path("Film")).removeRecursively();
    // Only the date differs from the card's clip, and that alone does not make it another card.
    TestFiles::make(target->path(rollFolder), {{clips[1].path, clips[1].size, later}});  // copied by hand
    EXPECT_EQ(copy(*target).kind, Kind::copied);
}

TEST_F(BackupCopierTest, SaysWhatIsMissing) {
    const auto other = connect("TWO");
    addBackup(*other);
    for (const TestFile& clip : clips) QFile::remove(backup->path(rollFolder + u'/' + clip.path));
    QFile::remove(other->path(rollFolder + u'/' + clips[1].path));
    // ONE lacks all three clips and TWO lacks one. The count is that of the more complete backup,
    // so it is 1 and not 3 or 4.
    EXPECT_EQ(copy(*target), (BackupCopier::Outcome{.kind = Kind::backupIncomplete, .files = 1}));
    backup->eject();
    // A copy on the target is no source.
    EXPECT_EQ(copy(*other).kind, Kind::noBackupConnected);
}

TEST_F(BackupCopierTest, GoesOnAfterAStop) {
    const auto stopped = interrupt([&] {
        // Cancelled first and healed after, so the stuck read can only go on when the stop is
        // already known. The other way round the copy might run to its end.
        cancel->cancel();
        backup->faults().heal();
    });
    EXPECT_EQ(stopped.kind, Kind::failed);
    EXPECT_EQ(stopped.reason, TMError::cancelled().description());
    EXPECT_FALSE(copies()[0].damagedAt);
    EXPECT_EQ(copies().size(), 1);
    // A cancelled token stays cancelled, so the second run needs a new one.
    cancel = std::make_shared<CancelToken>();
    EXPECT_EQ(copy(*target).kind, Kind::copied);
}

TEST_F(BackupCopierTest, NamesADriveThatWasPulledOrHangs) {
    // Nobody helps here: the read stays stuck and the copier has to give up by itself when its
    // patience ends.
    const auto hung = interrupt([] {});
    backup->faults().heal();
    EXPECT_EQ(hung.kind, Kind::failed);
    EXPECT_TRUE(hung.reason.contains(u"ONE")) << qPrintable(hung.reason);

    const auto pulled = interrupt([&] {
        backup->faults().heal();
        backup->pull();
    });
    EXPECT_EQ(pulled.kind, Kind::failed);
    EXPECT_TRUE(pulled.reason.contains(u"ONE")) << qPrintable(pulled.reason);
    EXPECT_FALSE(copies()[0].damagedAt);
    EXPECT_EQ(copies().size(), 1);
}

TEST_F(BackupCopierTest, DoesNotWaitForeverForADriveThatIsSearched) {
    backup->eject();
    backup->connect();
    backup->faults().strike(Fault::Hang, Transfer::Read, "A001C002.MXF");  // the folder that names it
    EXPECT_EQ(copy(*target).kind, Kind::noBackupConnected);
    // Makes sure that the fault was really met. Otherwise the same outcome might have another
    // cause.
    EXPECT_GT(backup->faults().struck(), 0);
    backup->faults().heal();
}

TEST_F(BackupCopierTest, LeavesNoFaultyCopyInTheWay) {
    // The bytes change on their way to the target, so the fault shows only when the copy is
    // checked. The backup must not be blamed for it.
    target->faults().strike(Fault::Change, Transfer::Write, TestFiles::bytesAt(clips[0], 6'000'000), 1);
    const auto faulty = copy(*target);
    EXPECT_EQ(faulty.kind, Kind::failed);
    EXPECT_TRUE(faulty.reason.contains(clips[0].path)) << qPrintable(faulty.reason);
    EXPECT_FALSE(copies()[0].damagedAt);
    EXPECT_EQ(copy(*target).kind, Kind::copied);
}

TEST_F(BackupCopierTest, BeginsNothingThatDoesNotFit) {
    // The clips need 12,582,912 + 700,000 + 50 = 13,282,962 bytes, far more than the 3 MiB left
    // free. The refusal must come before a folder is made.
    target->fillUp(3 << 20);
    const auto full = copy(*target);
    EXPECT_EQ(full.kind, Kind::failed);
    EXPECT_TRUE(full.reason.contains(u"THREE")) << qPrintable(full.reason);
    EXPECT_FALSE(QFile::exists(target->path("Film")));
    // What is there already needs no room.
    TestFiles::make(target->path(rollFolder), {clips[1], clips[2]});
    QFile::remove(target->path(".filler"));
    target->fillUp(clips[0].size + (1 << 20));
    EXPECT_EQ(copy(*target).kind, Kind::copied);
}

TEST_F(BackupCopierTest, GoesOnWhenAPulledDriveIsBack) {
    const auto pulled = interrupt([&] {
        // The target goes before the backup reads on, so the failure is sure to fall into the
        // middle of the first clip, and the reason must name THREE and not ONE.
        target->pull();
        backup->faults().heal();
    });
    EXPECT_EQ(pulled.kind, Kind::failed);
    EXPECT_TRUE(pulled.reason.contains(u"THREE")) << qPrintable(pulled.reason);
    EXPECT_EQ(copies().size(), 1);
    target->connect();
    EXPECT_EQ(copy(*target).kind, Kind::copied);
}

}  // namespace
