/*
 * Copies a small card folder to two folders that pose as drives, then compares the job's state,
 * its issue codes and the files on disk with what is expected. A test prepares the folders, takes
 * a job from newJob(), which scans the card at that moment, and hands it to run(), which leaves
 * its results in the same job. Running that job again is therefore a resume, while another
 * newJob() knows nothing of the first. Hooks, options and the cancel token sit in the fixture and
 * must be set before run(), which passes them to a new engine each time.
 */
#include "Engine/CopyEngine.h"

#include <gtest/gtest.h>

#include <QDateTime>
#include <QDir>

#include "Engine/CopyJobs.h"
#include "Files/RawIO.h"
#include "Hashing/Hashing.h"
#include "Kit/Eventually.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Platform/FailedMounts.h"
#include "Scan/FileScanner.h"
#include "Support/JSON.h"

namespace {

// Tests rely on the order: clips[1] is A002.MOV and clips.first(4) is all that comes before the
// sound. The name of 240 characters leaves 15 of the 255 bytes that common file systems allow, and
// a temporary name like “.T001.WAV.1a2b.tmpart” adds 13 to a name. The first size is two blocks of
// 1 MiB and a rest of 902,848 bytes. A path that ends in a slash is an empty folder.
const QList<TestFile> clips{
    {"DCIM/100/A001.MOV", 3'000'000, dateFromSeconds(1'772'366'400.25)},
    {"DCIM/100/A002.MOV", 4096},
    {"DCIM/100/empty.txt", 0},
    {"DCIM/101/" + QString(240, u'x'), 70'001},
    {"Sound/T001.WAV", 9'000'000},
    {"index.xml", 1234},
    {"Nothing/", 0},
};

// A plain folder that poses as a drive.
DestinationState destination(const QString& drive) {
    // The volume's name is the last part of the drive's path, so “/media/nobody/NotMounted”
    // appears in messages as “NotMounted”.
    return {.rootPath = drive + "/Day1/A001", .volumeName = QFileInfo(drive).fileName()};
}

class CopyEngineTest : public testing::Test {
protected:
    void SetUp() override {
        TestFiles::make(card, clips);
        for (const QString& drive : {drive1, drive2}) QDir().mkpath(drive);
        // 1 MiB. Hooks that wait for the end of the first block compare with this number, so both
        // must change together.
        options.blockSize = 1 << 20;
        options.secondSourceRead = true;
    }

    // What happens to the card after this scan is a change behind the job's back, so tests that
    // want another card from the start must alter it before they call this.
    JobState newJob(const QList<HashAlgorithm>& algorithms = {HashAlgorithm::xxh64}) {
        return {card,       std::nullopt,           FileScanner().scan(card),
                algorithms, CopyMode::simultaneous, {destination(drive1), destination(drive2)}};
    }

    void run(JobState& job) {
        CopyEngine engine(options, cancel);
        engine.afterBlockRead = afterBlockRead;
        // as_const keeps the loop from detaching the shared Qt list. Each drive gets the same
        // proofs, filed under its root path.
        for (const DestinationState& destination : std::as_const(job.destinations))
            engine.provedBefore[destination.rootPath] = provedBefore;
        engine.run(job);
    }

    static DestFileStatus status(const JobState& job, const QString& path, qsizetype destination = 0) {
        return job.destinations[destination].status(path);
    }

    // Without a path this gives the root of the copy with a slash at its end.
    QString copy(const QString& drive, const QString& path = {}) const {
        return drive + u"/Day1/A001/"_s + path;
    }

    // Must stay the first member: the paths below are made from it while the fixture is
    // constructed, and members are initialized in the order they are declared.
    TemporaryFolder folder;
    const QString card = folder.path("card");
    const QString drive1 = folder.path("drive1");
    const QString drive2 = folder.path("drive2");
    CopyOptions options;
    // A test that has cancelled puts a new token here before its next run.
    std::shared_ptr<CancelToken> cancel = std::make_shared<CancelToken>();
    // Gets the path on the card and how many bytes of that file have been read so far, not the
    // size of the block.
    std::function<void(const QString&, quint64)> afterBlockRead;
    // From path to algorithm to checksum: what an earlier job had proved to be on the drive.
    QMap<QString, QMap<QString, QString>> provedBefore;
};

TEST_F(CopyEngineTest, CopiesEverythingAndProvesIt) {
    // One number for both counts, so that a single comparison covers them: 12 entries for files
    // and 5 for threads give 5012. It holds apart as long as there are fewer than 1000 files.
    const auto openFilesAndThreads = [] {
        return QDir("/proc/self/fd").entryList().size() + 1000 * QDir("/proc/self/task").entryList().size();
    };
    (void)FailedMounts::all();  // whose first question opens a file for good
    std::thread([] {}).join();  // sanitizers start a thread of their own with the first one
    const auto before = openFilesAndThreads();
    JobState job = newJob({HashAlgorithm::xxh64, HashAlgorithm::md5, HashAlgorithm::blake3});
    run(job);
    // Asked repeatedly, since a thread may need a moment to disappear after the engine has
    // returned.
    EXPECT_TRUE(eventually([&] { return openFilesAndThreads() == before; }));
    // codes() joins the codes of the job's issues with spaces, in their order. An empty text means
    // that there are none.
    EXPECT_EQ(codes(job), "");
    EXPECT_EQ(job.phase, JobPhase::done);
    EXPECT_TRUE(job.secondReadDone && job.finalCheckPassed);
    EXPECT_EQ(job.verifiedDestinationCount(), 2);
    EXPECT_TRUE(TestFiles::listing(copy(drive1)) == TestFiles::listing(card));
    EXPECT_TRUE(TestFiles::listing(copy(drive2)) == TestFiles::listing(card));
    // The clip's date has a quarter of a second, 1'772'366'400.25, which must arrive as 250
    // milliseconds and not be cut to whole seconds.
    EXPECT_EQ(QFileInfo(copy(drive1, "DCIM/100/A001.MOV")).lastModified().toMSecsSinceEpoch(),
              1'772'366'400'250);
}

TEST_F(CopyEngineTest, KeepsWhatIsThereAndReplacesOnlyItsOwnFaultyCopies) {
    // Identical, somebody else's, a faulty copy of our own, a faulty one that was changed since, and no file
    // at all.
    TestFiles::make(copy(drive1), {{"Sound/T001.WAV", 9'000'000}});
    TestFiles::write(copy(drive1, "DCIM/100/A002.MOV"), "somebody's");
    TestFiles::write(copy(drive1, "DCIM/100/A001.MOV"), "torn");
    TestFiles::write(copy(drive2, "DCIM/100/A001.MOV"), "torn, then mended by hand");
    QDir().mkpath(copy(drive2, "index.xml"));
    JobState job = newJob();
    // The checksum of the faulty copy is what identifies it. On the first drive the file still has
    // it and may be replaced; on the second the bytes differ by now, so the same entry must not
    // permit anything.
    const QString torn = Hashing::hash("torn", HashAlgorithm::xxh64);
    job.ownBadCopies = {{job.destinations[0].rootPath, {{"DCIM/100/A001.MOV", torn}}},
                        {job.destinations[1].rootPath, {{"DCIM/100/A001.MOV", torn}}}};
    run(job);

    // In the order of the files: A001 is replaced on the first drive and refused on the second,
    // then A002 and the folder named index.xml are refused. The identical sound file raises no
    // issue.
    EXPECT_EQ(codes(job), "own-copy-replaced conflict conflict conflict");
    EXPECT_EQ(job.phase, JobPhase::failed);
    EXPECT_EQ(status(job, "Sound/T001.WAV"), DestFileStatus::verified);
    // No value, because the job found this copy and did not write it. The replaced clip below has
    // true instead.
    EXPECT_EQ(job.destinations[0].files["Sound/T001.WAV"].ownWrite, std::nullopt);
    EXPECT_EQ(status(job, "DCIM/100/A001.MOV"), DestFileStatus::verified);
    EXPECT_EQ(job.destinations[0].files["DCIM/100/A001.MOV"].ownWrite, true);
    EXPECT_EQ(status(job, "DCIM/100/A001.MOV", 1), DestFileStatus::conflict);
    EXPECT_EQ(status(job, "index.xml", 1), DestFileStatus::conflict);
    EXPECT_EQ(TestFiles::read(copy(drive1, "DCIM/100/A002.MOV")), "somebody's");
    EXPECT_EQ(TestFiles::read(copy(drive2, "DCIM/100/A001.MOV")), "torn, then mended by hand");
}

// Cameras write their index and state files again.
TEST_F(CopyEngineTest, ReplacesWhatTheCardHadBeforeAndKeepsIt) {
    const QByteArray old = "the index as it was";
    TestFiles::write(copy(drive1, "index.xml"), old);
    TestFiles::write(copy(drive2, "index.xml"), "changed by somebody");
    // It was copied with another kind of checksum.
    const QString checksum = Hashing::hash(old, HashAlgorithm::md5);
    JobState job = newJob();
    // Any of the older versions may match. The first entry is a decoy under the job's own
    // algorithm; the second is known by MD5 only, so the file on the drive has to be hashed with
    // that.
    job.olderVersions = {{"index.xml", {{{"xxh64", "another"}}, {{"md5", checksum}}}}};
    // The camera has no clock: the old index is no damaged new one.
    const auto index = std::ranges::find(clips, "index.xml", &TestFile::path);
    TestFiles::setModified(copy(drive1, "index.xml"), index->modified);
    const QByteArray present = TestFiles::read(card + "/index.xml");
    // Together with the equal date this makes the old index look like a decayed copy of the
    // present one. The list of older versions has to win, or there would be an own-copy-replaced
    // issue too.
    provedBefore = {{"index.xml", {{"xxh64", Hashing::hash(present, HashAlgorithm::xxh64)}}}};
    run(job);
    EXPECT_EQ(codes(job), "conflict");
    EXPECT_EQ(status(job, "index.xml"), DestFileStatus::verified);
    EXPECT_EQ(status(job, "index.xml", 1), DestFileStatus::conflict);
    EXPECT_EQ(TestFiles::read(copy(drive2, "index.xml")), "changed by somebody");
    auto left = TestFiles::listing(copy(drive1, "ascmhl"));
    // The listing names folders as well, with a slash at the end. Only files are counted.
    left.removeIf([](auto entry) { return entry.key().endsWith('/'); });
    ASSERT_EQ(left.size(), 1);
    EXPECT_EQ(TestFiles::read(copy(drive1, "ascmhl/" + left.firstKey())), old);
    EXPECT_TRUE(left.firstKey().startsWith("older/index.xml."));
}

// Drives lose bytes, and a file system that was not ended well loses the end of a file.
TEST_F(CopyEngineTest, ReplacesCopiesThatHaveDecayed) {
    JobState first = newJob();
    run(first);
    const QString clip = "DCIM/100/A001.MOV", sound = "Sound/T001.WAV", edited = "index.xml";
    const auto damage = [&](const QString& path, const QByteArray& bytes, bool keepsDate) {
        const auto file = std::ranges::find(clips, path, &TestFile::path);
        TestFiles::write(copy(drive1, path), bytes);
        if (keepsDate) TestFiles::setModified(copy(drive1, path), file->modified);
    };
    QByteArray bytes = TestFiles::read(copy(drive1, clip));
    // Inverting all bits makes sure that the byte differs, whatever it was, while size and date
    // stay the same.
    bytes[1'000'000] = char(~bytes[1'000'000]);
    damage(clip, bytes, true);
    damage(sound, "short", true);
    damage(edited, "by hand", false);

    // The camera began again with the same names: that is another clip.
    TestFiles::write(card + u'/' + clips[1].path, "new");
    // With the old date back, only size and content tell that the camera wrote another clip.
    TestFiles::setModified(card + u'/' + clips[1].path, clips[1].modified);

    JobState again = newJob();
    provedBefore = first.sourceHashes;
    run(again);
    // By file: A001 on the first drive, A002 on both, the sound on the first, index.xml on the
    // first.
    EXPECT_EQ(codes(again), "own-copy-replaced conflict conflict own-copy-replaced conflict");
    EXPECT_EQ(status(again, clip), DestFileStatus::verified);
    EXPECT_EQ(status(again, sound), DestFileStatus::verified);
    EXPECT_EQ(status(again, clips[1].path), DestFileStatus::conflict);
    EXPECT_EQ(TestFiles::read(copy(drive1, edited)), "by hand");
    EXPECT_TRUE(again.issues.last().message.en.contains("Rename it there")) << "else nothing helps";
    const auto kept = TestFiles::listing(copy(drive1, "ascmhl/older/Sound"));
    ASSERT_EQ(kept.size(), 1) << "a program may have written into it, and kept its date";
    EXPECT_EQ(TestFiles::read(copy(drive1, "ascmhl/older/Sound/" + kept.firstKey())), "short");
}

// They are no reason to give up the drive.
TEST_F(CopyEngineTest, NamesWhatIsInTheWayOfAFolder) {
    TestFiles::write(copy(drive1, "DCIM/100"), "no folder");
    JobState job = newJob();
    run(job);
    // One issue for the obstacle, although three clips belong in that folder.
    EXPECT_EQ(codes(job), "dest-write");
    EXPECT_EQ(job.issues[0].path, "DCIM/100");
    EXPECT_TRUE(job.issues[0].message.en.endsWith("“DCIM/100” is in the way: a folder is needed there."));
    EXPECT_EQ(status(job, "DCIM/100/A001.MOV"), DestFileStatus::failed);
    EXPECT_EQ(status(job, "Sound/T001.WAV"), DestFileStatus::verified);
    EXPECT_TRUE(job.isVerifiedOn(job.destinations[1]));
    EXPECT_EQ(TestFiles::read(copy(drive1, "DCIM/100")), "no folder");
}

TEST_F(CopyEngineTest, GoesOnWhereItWasInterrupted) {
    JobState job = newJob();
    // Both must be cleared by the run, or a cancelled job would claim checks that it did not make.
    job.secondReadDone = job.finalCheckPassed = true;  // of an earlier run: no longer known
    afterBlockRead = [&](const QString& path, quint64) {
        if (path != "Sound/T001.WAV") return;
        // A large file is read alone: those before it only have to be written.
        for (const QString& drive : {drive1, drive2})
            for (const TestFile& clip : clips.first(4))
                EXPECT_TRUE(eventually([&] { return QFile::exists(copy(drive, clip.path)); }));
        cancel->cancel();
    };
    run(job);
    EXPECT_EQ(job.phase, JobPhase::cancelled);
    EXPECT_FALSE(job.secondReadDone || job.finalCheckPassed);
    EXPECT_EQ(job.copyEnded, std::nullopt);
    EXPECT_EQ(leftOvers(folder.path()), "");
    // Copied but not verified: the cancel came before the proof.
    EXPECT_EQ(status(job, "DCIM/100/A001.MOV"), DestFileStatus::copied);
    EXPECT_EQ(status(job, "Sound/T001.WAV"), DestFileStatus::pending);
    EXPECT_FALSE(QFile::exists(copy(drive1, "Sound/T001.WAV")));

    // A power cut may undo what the drive had not written yet, and leave what was being written.
    QFile::remove(copy(drive2, "DCIM/100/A002.MOV"));
    // This has the form of a temporary name, with a leading dot and a short mark before the
    // ending, and must be swept away. The next file shares only the ending and must survive.
    TestFiles::write(copy(drive1, "Sound/.T001.WAV.1a2b.tmpart"), "half");
    TestFiles::write(copy(drive1, "Sound/notes.tmpart"), "somebody's");
    // A copy that was written anew and moved into place would have another inode.
    const auto inode = RawIO::stat(copy(drive1, "DCIM/100/A001.MOV"))->st_ino;
    // The resume may use only what survives being saved.
    job = fromJSON<JobState>(toJSON(job));
    cancel = std::make_shared<CancelToken>();
    afterBlockRead = [](const QString& path, quint64) {
        EXPECT_NE(path, "DCIM/100/A001.MOV") << "read again";
    };
    run(job);
    EXPECT_EQ(codes(job), "");
    EXPECT_EQ(job.phase, JobPhase::done);
    EXPECT_EQ(job.resumeCount, 1);
    EXPECT_EQ(RawIO::stat(copy(drive1, "DCIM/100/A001.MOV"))->st_ino, inode);
    EXPECT_EQ(leftOvers(folder.path()), "notes.tmpart");
    // Only the second drive is compared, as the first also holds somebody's notes. Its lost
    // A002.MOV must be back.
    EXPECT_TRUE(TestFiles::listing(copy(drive2)) == TestFiles::listing(card));
}

TEST_F(CopyEngineTest, BelievesNoCardThatChanges) {
    JobState job = newJob();
    // As if an earlier run had read other bytes: the checksum that the card gives now cannot
    // match.
    job.sourceHashes["index.xml"] = {{"xxh64", "0123456789abcdef"}, {"md5", "other"}};
    afterBlockRead = [&](const QString& path, quint64 read) {
        // After the first block of nine, so the file shrinks while it is being read.
        if (path == "Sound/T001.WAV" && read == 1 << 20)
            TestFiles::write(card + "/Sound/T001.WAV", "shorter");
    };
    run(job);
    EXPECT_EQ(job.phase, JobPhase::failed);
    EXPECT_TRUE(job.sourceChanged);
    EXPECT_FALSE(job.isResumable());
    EXPECT_EQ(job.destinations[0].files["Sound/T001.WAV"].message, "source changed");
    EXPECT_FALSE(QFile::exists(copy(drive1, "Sound/T001.WAV")));
    EXPECT_EQ(codes(job), "source-changed source-changed source-count");
    // No name came or went, yet the shrunken file alone is enough for this issue.
    EXPECT_EQ(job.issues.last().message.en, "The card changed: 0 added, 0 missing.");
}

TEST_F(CopyEngineTest, ReadsTheCardOnceForEachDriveInTurn) {
    JobState job = newJob();
    job.mode = CopyMode::sequential;
    std::map<QString, quint64> read;
    afterBlockRead = [&](const QString& path, quint64 total) {
        // The map serves two purposes. For index.xml it adds up bytes, where each read is one
        // block of 1234; for A002.MOV it counts the reads, as 4096 bytes also fit in one block.
        // Only the first of those passes the next line and swaps the data.
        read[path] += path == "index.xml" ? total : 0;
        // The second read of this file finds other data of the same size and date.
        if (path != "DCIM/100/A002.MOV" || ++read[path] != 1) return;
        const auto date = QFileInfo(card + '/' + path).lastModified();
        TestFiles::write(card + '/' + path, QByteArray(4096, 'x'));
        // With size and date restored, nothing but the checksum can reveal the change.
        TestFiles::setModified(card + '/' + path, dateFromSeconds(double(date.toMSecsSinceEpoch()) / 1000));
    };
    run(job);
    // Once for each drive. The second read of the card is switched on too, but does not reach this
    // hook.
    EXPECT_EQ(read["index.xml"], 2 * 1234u);
    EXPECT_EQ(job.destinations[0].files["DCIM/100/A002.MOV"].message, "second read differs");
    EXPECT_EQ(job.destinations[1].files["DCIM/100/A002.MOV"].message, "source unstable");
    EXPECT_FALSE(QFile::exists(copy(drive2, "DCIM/100/A002.MOV")));
    EXPECT_EQ(codes(job), "source-unstable second-read-mismatch");
}

TEST_F(CopyEngineTest, TellsHowFarItIs) {
    JobState job = newJob();
    CopyEngine engine(options, cancel);
    std::map<JobPhase, CopyProgress> last;
    qint64 files = 0;
    qint64 states = 0;
    engine.onProgress = [&](const CopyProgress& progress) {
        EXPECT_LE(progress.fraction(), 1);
        // A phase that is seen for the first time starts from an empty entry with zero bytes.
        // Within a phase the count must not fall back.
        EXPECT_GE(progress.bytesDone, last[progress.phase].bytesDone);
        if (progress.phase == JobPhase::copying) files = std::max(files, progress.filesDone);
        last[progress.phase] = progress;
    };
    engine.onStateChange = [&](const JobState&) { ++states; };
    engine.run(job);
    EXPECT_EQ(files, job.files.size() - 1);
    // Every byte is read back from two drives, whereas the card's own total below counts it once.
    EXPECT_EQ(last[JobPhase::verifying].bytesTotal, 2 * job.totalBytes());
    EXPECT_EQ(last[JobPhase::verifying].fraction(), 1);
    EXPECT_EQ(last[JobPhase::verifying].perDestination, QList<double>({1, 1}));
    EXPECT_EQ(last[JobPhase::verifying].cardBytesTotal, job.totalBytes());
    // One change for each file and five more. A change for each drive's copy would exceed this.
    EXPECT_EQ(states, job.files.size() + 5);
}

TEST_F(CopyEngineTest, WarnsOfADriveMuchSlowerThanTheOthers) {
    struct Case {
        double firstSpeed;
        double secondSpeed;
        quint64 bytes;
        const char* issues;
    };
    // Ten times slower is reported, about 6.7 times is not. The third case shows that the ratio
    // counts and not the speed: 30 MB/s is fine beside 40. The last has the ratio of the first,
    // but 256 MiB are too little to judge by.
    for (const Case& test : {Case{400e6, 40e6, 1'000'000'000, "slow-disk"},
                             {400e6, 60e6, 1'000'000'000, ""},
                             {40e6, 30e6, 1'000'000'000, ""},
                             {400e6, 40e6, 268'435'456, ""}}) {
        JobState job = newJob();
        // With nothing to copy, the figures set below stay as they are. 1,000,000,000 bytes at 400
        // MB/s make 2.5 seconds, at 40 MB/s 25.
        job.files.clear();
        for (qsizetype i = 0; i < 2; ++i) {
            job.destinations[i].bytesWritten = test.bytes;
            job.destinations[i].writeSeconds =
                double(test.bytes) / (i == 0 ? test.firstSpeed : test.secondSpeed);
        }
        options.secondSourceRead = false;
        run(job);
        // Only the first code is compared. The emptied job no longer matches the card, so
        // source-count follows in any case and comes first where no drive is slow.
        EXPECT_EQ(codes(job).substr(0, codes(job).find(' ')), *test.issues ? test.issues : "source-count");
    }
}

TEST_F(CopyEngineTest, ADriveThatIsNotMountedIsNoFolder) {
    JobState job = newJob();
    const QString mountPath = "/media/nobody/NotMounted";
    job.destinations[0] = destination(mountPath);
    // The folder exists but nothing is mounted on it, so it must not be written to.
    job.destinations[1].volumeMountPath = drive2;  // a share, perhaps: it has no id and is mounted anywhere
    // Reached by a link, which may lead to the empty mount point.
    job.destinations << DestinationState{
        .rootPath = folder.path("link/A001"), .volumeName = "Linked", .volumeMountPath = mountPath};
    options.secondSourceRead = false;
    run(job);
    // Creating the missing path would put the copies on the system disk.
    EXPECT_FALSE(QFile::exists(mountPath));
    EXPECT_FALSE(QFile::exists(copy(drive2)));
    EXPECT_FALSE(QFile::exists(folder.path("link")));
    EXPECT_EQ(codes(job), "dest-offline dest-offline dest-offline");
    EXPECT_TRUE(job.issues[0].message.en.startsWith("“NotMounted” failed (the drive disconnected"));
    EXPECT_EQ(job.verifiedDestinationCount(), 0);
    EXPECT_EQ(job.phase, JobPhase::failed);
}

TEST_F(CopyEngineTest, TwoCopiesInOnePlaceAreOneCopy) {
    JobState job = newJob();
    // The slash makes the texts differ while the folder is the same, so comparing the paths as
    // they stand would count two copies.
    job.destinations[1].rootPath = job.destinations[0].rootPath + '/';
    run(job);
    EXPECT_EQ(codes(job), "dest-offline");
    EXPECT_EQ(job.verifiedDestinationCount(), 1);
}

TEST_F(CopyEngineTest, ACardThatCannotBeListedIsNotEmpty) {
    JobState job = newJob();
    // An empty job against a folder that is gone: nothing expected and nothing found must not pass
    // for a complete copy.
    job.files.clear();
    job.directories.clear();
    job.sourceRoot = folder.path("pulled");
    run(job);
    EXPECT_EQ(codes(job), "source-read");
    EXPECT_EQ(job.phase, JobPhase::failed);
    EXPECT_FALSE(job.sourceChanged);
}

TEST_F(CopyEngineTest, CopiesAgainWhatHasGoneFromADrive) {
    JobState job = newJob();
    CopyEngine engine(options, cancel);
    engine.onStateChange = [&](const JobState& state) {
        // The copy disappears while the card is read again, so a look at the drives after that has
        // to notice.
        if (state.phase == JobPhase::secondRead) QFile::remove(copy(drive1, "index.xml"));
    };
    engine.run(job);
    EXPECT_EQ(codes(job), "verify-failed");
    EXPECT_FALSE(job.isVerifiedOn(job.destinations[0]));
    QFile::remove(copy(drive2, "index.xml"));
    // By now the file is missing on both drives though the job had recorded its copies. What is on
    // the drives counts, and the earlier issue is gone after the repair.
    run(job);
    EXPECT_EQ(codes(job), "");
    EXPECT_EQ(job.phase, JobPhase::done);
}

}  // namespace
