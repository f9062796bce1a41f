/*
 * Plans and carries out the removal of what interrupted copies left behind. A plan is made from
 * saved jobs and a list of folders to spare; it names the files to remove, the temporary files,
 * and the files kept because they cannot be proven to be the job's own. Running it checks again
 * and returns the paths that stayed. Most tests write the files directly and compare the folder's
 * listing afterwards, while the last one interrupts a real copy.
 */
#include "Engine/PartialCopyCleaner.h"

#include <gtest/gtest.h>
#include <sys/file.h>
#include <unistd.h>

#include <QDir>
#include <QFileInfo>

#include "Engine/CopyEngine.h"
#include "Engine/JobStore.h"
#include "Files/PartialFiles.h"
#include "Files/RawIO.h"
#include "Hashing/Hashing.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Scan/FileScanner.h"

namespace {

class PartialCopyCleanerTests : public testing::Test {
protected:
    // A job that was interrupted after it wrote these files.
    JobState job(const QString& rollFolder, const QStringList& written,
                 HashAlgorithm algorithm = HashAlgorithm::xxh64) {
        // The hash is taken from the same bytes that are written, so each file starts out provably
        // unchanged. A test that wants a doubtful file alters it afterwards.
        JobState job;
        job.algorithms = {algorithm};
        DestinationState drive{
            .rootPath = folder.path(rollFolder), .volumeName = "B1", .physicalIdentity = "disk:1"};
        for (const QString& name : written) {
            const QByteArray content = "content of " + name.toUtf8();
            TestFiles::write(drive.rootPath + u'/' + name, content);
            drive.files[name] = {DestFileStatus::copied, std::nullopt, std::nullopt, true};
            job.sourceHashes[name][rawValue(algorithm)] = Hashing::hash(content, algorithm);
        }
        job.destinations = {drive};
        return job;
    }

    // Everything left in the temporary folder, with folders ending in a slash. A link to a folder
    // is listed without one and is not entered.
    QStringList left() const { return TestFiles::listing(folder.path()).keys(); }
    static QStringList paths(const QList<PartialCopyCleaner::Item>& items) {
        QStringList paths;
        for (const auto& item : items) paths << item.path;
        return paths;
    }

    const TemporaryFolder folder;
};

}  // namespace

// A file goes only if its content still matches the source checksum and no link leads to it. The
// edited file and both links are kept and reported; the skipped file was there before and appears
// in neither list. The missing file is passed over, and its empty folder is removed.
TEST_F(PartialCopyCleanerTests, RemovesOnlyItsOwnUnchangedFiles) {
    JobState state = job("A001", {"a/1.mov", "a/2.mov", "b/3.mov", "c/4.mov", "link/5.mov"});
    DestinationState& drive = state.destinations[0];
    TestFiles::write(folder.path("A001/a/2.mov"), "edited");
    TestFiles::write(folder.path("A001/b/other.mov"), "somebody else's");
    drive.files["b/other.mov"].status = DestFileStatus::skippedIdentical;
    QFile::remove(folder.path("A001/c/4.mov"));
    // A folder that became a link out of the roll, and a file that became a link.
    QDir().rename(folder.path("A001/link"), folder.path("outside"));
    // A link target is relative to the folder that holds the link, so this one leads from A001 to
    // the outside folder beside it.
    ASSERT_EQ(symlink("../outside", QFile::encodeName(folder.path("A001/link"))), 0);
    QFile::rename(folder.path("A001/b/3.mov"), folder.path("3.mov"));
    ASSERT_EQ(symlink("../../3.mov", QFile::encodeName(folder.path("A001/b/3.mov"))), 0);

    // The same job is given twice, but its files must be planned once. The 18 bytes are those of
    // "content of a/1.mov", 11 for the words and 7 for the name.
    const auto plan = PartialCopyCleaner::plan({state, state}, {});
    EXPECT_EQ(paths(plan.remove), (QStringList{folder.path("A001/a/1.mov")}));
    EXPECT_EQ(plan.bytes(), 18u);
    EXPECT_EQ(plan.kept, (QStringList{folder.path("A001/a/2.mov"), folder.path("A001/b/3.mov"),
                                      folder.path("A001/link/5.mov")}));
    EXPECT_TRUE(PartialCopyCleaner::run(plan).isEmpty());
    EXPECT_EQ(left(), (QStringList{"3.mov", "A001/", "A001/a/", "A001/a/2.mov", "A001/b/", "A001/b/3.mov",
                                   "A001/b/other.mov", "A001/link", "outside/", "outside/5.mov"}));
}

// The content does match, but a job that has only an md5 checksum gives the cleaner no proof it
// accepts, so the file is kept.
TEST_F(PartialCopyCleanerTests, CannotProveOtherChecksums) {
    const JobState state = job("A001", {"1.mov"}, HashAlgorithm::md5);
    EXPECT_EQ(PartialCopyCleaner::plan({state}, {}).kept, (QStringList{folder.path("A001/1.mov")}));
}

// A001 is spared because another job verified the same file there, and A003 because the caller
// names it. A002 is merely copied and goes, together with its empty folder.
TEST_F(PartialCopyCleanerTests, LeavesCompleteCopiesAlone) {
    JobState complete = job("A001", {"1.mov"}), verifiedLater = job("A002", {"1.mov"});
    complete.destinations[0].files["1.mov"].status = DestFileStatus::verified;
    // The roll folder of the last job contains all the others. Clearing it must take its own 1.mov
    // but not reach into the rolls that are spared.
    const JobState earlier = job("A001", {"1.mov"}), known = job("A003", {"1.mov"}),
                   around = job(".", {"1.mov"});
    for (const char* roll : {"A001", "A002", "A003"}) QDir(folder.path(roll)).mkdir("empty");
    // The folder to spare is given through a link, so paths must be compared by where they lead,
    // not by their spelling.
    ASSERT_EQ(symlink("A003", QFile::encodeName(folder.path("spelled differently"))), 0);

    const auto plan = PartialCopyCleaner::plan({earlier, complete, verifiedLater, known, around},
                                               {folder.path("spelled differently"), folder.path("missing")});
    EXPECT_TRUE(PartialCopyCleaner::run(plan).isEmpty());
    EXPECT_EQ(left(), (QStringList{"A001/", "A001/1.mov", "A001/empty/", "A003/", "A003/1.mov", "A003/empty/",
                                   "spelled differently"}));
}

// A temporary file is removed if its whole name has the form made by PartialFiles and no one is
// writing it. Another name with the same ending, or that form with more behind it, belongs to
// somebody else.
TEST_F(PartialCopyCleanerTests, DeletesTemporaryFilesThatNobodyWrites) {
    const JobState state = job("A001", {"1.mov"});
    const QString roll = folder.path("A001/");
    const HeldFolder folderOfRoll(roll);
    // Must live until the end of the test: while it exists, its file counts as being written.
    const PartialFiles::File writer = PartialFiles::create(folderOfRoll, "3.mov");
    const QString dead = PartialFiles::nameFor("2.mov"), alive = writer.path;
    TestFiles::write(roll + "x/y/" + dead, "half");
    TestFiles::write(roll + "mine.tmpart", "of somebody else");
    TestFiles::write(roll + dead + ".mov", "of somebody else");

    const auto plan = PartialCopyCleaner::plan({state}, {});
    EXPECT_EQ(plan.temps, (QStringList{roll + "x/y/" + dead}));
    EXPECT_TRUE(PartialCopyCleaner::run(plan).isEmpty());
    EXPECT_EQ(left(), (QStringList{"A001/", "A001/" + dead + ".mov", "A001/" + alive, "A001/mine.tmpart"}));
}

TEST_F(PartialCopyCleanerTests, ReportsWhatStaysAndStopsWhenCancelled) {
    const JobState state = job("A001", {"1.mov", "2.mov"});
    const auto plan = PartialCopyCleaner::plan({state}, {});
    // Changed after the plan was made and without changing the size, so only a second look at the
    // content during the run can save the file.
    QByteArray edited = TestFiles::read(folder.path("A001/1.mov"));
    edited[0] = char(edited[0] + 1);
    TestFiles::write(folder.path("A001/1.mov"), edited);
    EXPECT_EQ(PartialCopyCleaner::run(plan), (QStringList{folder.path("A001/1.mov")}));
    EXPECT_EQ(left(), (QStringList{"A001/", "A001/1.mov"}));

    CancelToken cancelled;
    cancelled.cancel();
    // Without the cancellation the edited 1.mov would be listed as kept, so an empty list shows
    // that planning stopped.
    EXPECT_TRUE(PartialCopyCleaner::plan({state}, {}, &cancelled).kept.isEmpty());
    EXPECT_EQ(PartialCopyCleaner::Plan().bytes(), 0u);
}

// The whole way: a real copy that is stopped, saved, found again and given up.
TEST_F(PartialCopyCleanerTests, ClearsADriveAfterAnInterruptedCopy) {
    NEEDS_DISKS();
    const TestDrive drive({.name = "BACKUP", .fileSystem = "exfat"});
    const QString card = folder.path("card"), roll = drive.path("Day1/A001");
    TestFiles::make(card, {{"DCIM/1.MOV", 9'000'000}, {"DCIM/2.MOV", 9'000'000}, {"DCIM/3.MOV", 9'000'000}});
    // No algorithm is given, so the job uses xxh64, which the cleaner can check.
    JobState job(card, std::nullopt, FileScanner().scan(card), {}, CopyMode::simultaneous,
                 {{.rootPath = roll,
                   .volumeName = "BACKUP",
                   .physicalIdentity = "disk:1",
                   .volumeMountPath = drive.path()}});
    JobStore jobs(folder.path("Jobs"));
    const auto cancel = std::make_shared<CancelToken>();
    CopyEngine engine({.blockSize = 1 << 20}, cancel);
    // Runs during the copy: it saves at the store's limited rate and cancels once the first file
    // is copied. A file of 9,000,000 bytes takes nine blocks of 1 MiB, so others may be stopped
    // halfway.
    engine.onStateChange = [&](const JobState& state) {
        jobs.save(state, false);
        if (state.destinations[0].status("DCIM/1.MOV") == DestFileStatus::copied) cancel->cancel();
    };
    // Forced, because the limit of one write a second could otherwise swallow the final state that
    // the plan is made from.
    jobs.save(engine.run(job), true);
    ASSERT_TRUE(QFileInfo::exists(roll + "/DCIM/1.MOV"));

    const auto plan = PartialCopyCleaner::plan(jobs.all(), {});
    // Only the first file is certain to be copied; how far the others got depends on timing.
    EXPECT_TRUE(paths(plan.remove).contains(roll + "/DCIM/1.MOV"));
    EXPECT_TRUE(plan.kept.isEmpty());
    EXPECT_TRUE(PartialCopyCleaner::run(plan).isEmpty());
    EXPECT_FALSE(QFileInfo::exists(roll));
    // The removed file lies in the trash folder of the drive itself, so it can still be brought
    // back.
    EXPECT_TRUE(QFileInfo::exists(drive.path("/.Trash-" + QString::number(getuid()) + "/files/1.MOV")));
}
