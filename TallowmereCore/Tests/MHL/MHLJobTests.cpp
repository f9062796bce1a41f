/*
 * Checks the hash lists that are written after a copy job, from the first list of a roll to
 * histories that go on, begin anew or were interrupted. The fixture does not run the real copy:
 * copy() writes the card's files to the rolls and builds the JobState that a finished job would
 * leave. A test may then alter card, state or folders, calls MHLJob::write and judges the result
 * by reading the lists, by MHLVerifier and by the rules of another tool. Replacements for the
 * system's rename calls let one test kill the process between two renames.
 */
#include "MHL/MHLJob.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>

#include <QDir>
#include <QFileInfo>

#include "Hashing/Hashing.h"
#include "Kit/Command.h"
#include "Kit/OtherMHLTool.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestHashLists.h"
#include "MHL/MHLChain.h"
#include "MHL/MHLReader.h"
#include "MHL/MHLVerifier.h"
#include "MHL/SumList.h"
#include "Scan/FileScanner.h"
#include "Support/SimpleXML.h"

namespace {

constexpr auto xxh64 = HashAlgorithm::xxh64;
constexpr auto blake3 = HashAlgorithm::blake3;

// A card and the job after it was copied to some roll folders and verified there.
class MHLJobTests : public testing::Test {
protected:
    // Scans the card anew on each call, so a second call after a change of the card stands for a
    // later job into the same roll. Files already in the roll that are no longer on the card stay
    // there.
    JobState copy(const QStringList& rolls, const QList<HashAlgorithm>& algorithms = {xxh64}) {
        const ScanResult scan = FileScanner().scan(card);
        QList<DestinationState> destinations;
        for (const QString& roll : rolls)
            destinations << DestinationState{.rootPath = roll, .volumeName = "D", .physicalIdentity = "disk"};
        JobState job(card, {}, scan, algorithms, CopyMode::simultaneous, destinations);
        for (const ScannedFile& file : job.files) {
            const QByteArray content = TestFiles::read(card + '/' + file.relativePath);
            // The hashes come from the card's content and are stored under the algorithm's name,
            // which is how tests look them up later.
            for (const HashAlgorithm algorithm : algorithms)
                job.sourceHashes[file.relativePath][rawValue(algorithm)] = Hashing::hash(content, algorithm);
            for (DestinationState& destination : job.destinations) {
                TestFiles::write(destination.rootPath + '/' + file.relativePath, content);
                // Each file counts as verified at first. Tests that need a failed or missing file
                // change this entry before they write the lists.
                destination.files[file.relativePath].status = DestFileStatus::verified;
            }
        }
        return job;
    }

    // Lists the card in its own folder, as a camera does.
    void listCard(const QString& onlyFile = {}) {
        QList<MHLWriter::FileInput> entries;
        for (const ScannedFile& file : FileScanner().scan(card).files)
            if (onlyFile.isEmpty() || file.relativePath == onlyFile)
                entries << TestHashLists::entry(card, file.relativePath);
        TestHashLists::writeEntries(card, entries, "in-place");
    }

    void shootOn();

    static QMap<QString, std::optional<MHLAction>> actions(const QString& list) {
        // Takes only the first hash of each file, so with several algorithms the actions of the
        // others go unnoticed.
        QMap<QString, std::optional<MHLAction>> result;
        for (const MHLFileEntry& file : MHLReader::read(list, 1).files)
            result[file.path] = file.hashes.value(0).action;
        return result;
    }

    void SetUp() override {
        TestFiles::make(card, {{"CLIP/1.mov", 1000}, {"CLIP/2.mov", 2000}, {"INDEX.XML", 30}, {"EMPTY/"}});
    }

    // Must stay before card and roll, which take their paths from it while the members are
    // initialised in this order.
    const TemporaryFolder disk;
    const QString card = disk.path("card");
    const QString roll = disk.path("Day/A/A001");
    // The time stands still, so lists written one after the other in a test cannot be told apart
    // by it.
    const FixedClock clock{dateFromSeconds(1'714'516'200)};
};

// Ends the process before the next file gets its name, and so many before it.
std::atomic<int> namesLeft = -1;

void nameIsGiven() {
    // With -1 the first condition fails and nothing is counted, so renames work as usual. With 2,
    // two renames pass and the third call kills the process before its rename takes place. SIGKILL
    // cannot be caught, so no destructor or handler can tidy up.
    if (namesLeft >= 0 && namesLeft-- == 0) raise(SIGKILL);
}

constexpr auto original = MHLAction::original;
constexpr auto verified = MHLAction::verified;
constexpr auto failed = MHLAction::failed;

}  // namespace

// In the place of the system's.
int rename(const char* from, const char* to) noexcept {
    // Goes through the function below, so that both ways to rename a file are counted, and each
    // call just once.
    return renameat2(AT_FDCWD, from, AT_FDCWD, to, 0);
}
int renameat2(int fromFolder, const char* from, int toFolder, const char* to, unsigned flags) noexcept {
    nameIsGiven();
    // Asks the kernel directly, because a call by name would end up in this function again.
    // syscall() sets errno and returns -1 on failure, as callers expect.
    return int(syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags));
}

TEST_F(MHLJobTests, EveryDriveGetsItsLists) {
    TestFiles::make(card, {{"._1.mov", 1}, {"CLIP/._2.mov", 1}, {".DS_Store", 1}, {"Käthe/"}});
    const QString second = disk.path("D2/A001");
    JobState job = copy({roll, second}, {xxh64, blake3});
    // A file whose check failed and a file without any state on this drive must both be listed as
    // failed. The first drive keeps its good results.
    job.destinations[1].files["CLIP/2.mov"].status = DestFileStatus::verifyFailed;
    job.destinations[1].files.remove("INDEX.XML");
    // With a report folder above the first roll, its list goes into a side folder there and a copy
    // of it into the roll. The second roll has no such folder above it.
    TestFiles::make(disk.path("Day"), {{"_Berichte/"}});
    // A drive may hold the name of a folder in another Unicode form.
    TestFiles::make(roll, {{QString("Käthe/").normalized(QString::NormalizationForm_D)}});

    const MHLJob::Result result = MHLJob::write(job, {}, clock);
    EXPECT_TRUE(result.issues.isEmpty());
    ASSERT_EQ(result.destinations.size(), 2);
    const QString list = result.destinations[roll].file;
    EXPECT_TRUE(list.startsWith(disk.path("Day/_Berichte/Prüfsummen/A/A001/ascmhl/0001_A001_")));
    EXPECT_EQ(TestFiles::read(roll + "/ascmhl/" + QFileInfo(list).fileName()), TestFiles::read(list));
    EXPECT_EQ(actions(list),
              (QMap<QString, std::optional<MHLAction>>{
                  {"CLIP/1.mov", original}, {"CLIP/2.mov", original}, {"INDEX.XML", original}}));
    EXPECT_EQ(actions(result.destinations[second].file),
              (QMap<QString, std::optional<MHLAction>>{
                  {"CLIP/1.mov", original}, {"CLIP/2.mov", failed}, {"INDEX.XML", failed}}));
    const MHLGeneration generation = MHLReader::read(list, 1);
    EXPECT_EQ(generation.process, "transfer");
    EXPECT_EQ(generation.ignorePatterns, QStringList({".DS_Store", "ascmhl", "ascmhl/", "._*"}));
    EXPECT_EQ(generation.directories.size(), 3);
    EXPECT_TRUE(MHLVerifier().verify(roll, false, {}).passed());
    // BLAKE3 hashes exist for this job, but without a report folder no sum list is written beside
    // the roll.
    EXPECT_FALSE(QFileInfo::exists(second + "_BLAKE3.txt"));
}

TEST_F(MHLJobTests, TheCardsOwnListsComeAlong) {
    listCard();
    TestFiles::make(card + "/ascmhl", {{"packages/notes.txt", 10}, {"._x.mhl", 1}});
    TestFiles::write(card + "/CLIP/ascmhl/0001_CLIP.mhl", "<hashlist/>");
    TestFiles::write(card + "/CLIP/ascmhl/ascmhl_chain.xml", "<ascmhldirectory/>");
    // Only regular files may come along. The link would bring in something from outside the card,
    // and reading a pipe without a writer would wait for ever.
    ASSERT_EQ(symlink("/etc/hostname", qPrintable(card + "/ascmhl/link.mhl")), 0);
    ASSERT_EQ(mkfifo(qPrintable(card + "/ascmhl/pipe.mhl"), 0644), 0);
    // The camera wrote its index again, with a size that tells nothing.
    TestFiles::make(card, {{"INDEX.XML", 30, {}, 1}});

    const JobState job = copy({roll, disk.path("D2/A001")});
    const MHLJob::Result result = MHLJob::write(job, {}, clock);
    const QString list = result.destinations[roll].file;
    // The card brought list 1 with it, so the numbering goes on with 2 and the chain ends up with
    // two entries.
    EXPECT_TRUE(QFileInfo(list).fileName().startsWith("0002_"));
    EXPECT_EQ(actions(list), (QMap<QString, std::optional<MHLAction>>{
                                 {"CLIP/1.mov", verified}, {"CLIP/2.mov", verified}, {"INDEX.XML", failed}}));
    // The wrong checksum is the card's and not a drive's, so two destinations still give a single
    // warning.
    ASSERT_EQ(result.issues.size(), 1);
    EXPECT_EQ(result.issues[0].severity, Severity::warning);
    EXPECT_FALSE(result.issues[0].requiresAck);
    EXPECT_TRUE(result.issues[0].message.en.contains(": INDEX.XML."));
    EXPECT_EQ(MHLChain::load(roll + "/ascmhl").entries.size(), 2);
    EXPECT_TRUE(QFileInfo::exists(roll + "/ascmhl/packages/notes.txt"));
    EXPECT_EQ(TestFiles::listing(roll + "/CLIP/ascmhl"), TestFiles::listing(card + "/CLIP/ascmhl"));
    for (const char* name : {"link.mhl", "pipe.mhl", "._x.mhl"})
        EXPECT_FALSE(QFileInfo::exists(roll + "/ascmhl/" + name)) << name;
    // The drive holds what was copied, whatever the card's list says.
    EXPECT_TRUE(MHLVerifier().verify(roll, false, {}).passed());
}

// Other tools check such a folder by its own lists alone.
TEST_F(MHLJobTests, ListsInTheCardsFoldersGoOnWithLaterClips) {
    // The list knows "1.mov" only. The new list in the copied folder therefore confirms this clip
    // and names "2.mov" for the first time, both with paths relative to CLIP.
    TestHashLists::writeEntries(card + "/CLIP", {TestHashLists::entry(card + "/CLIP", "1.mov")}, "in-place");
    const JobState job = copy({roll});
    MHLJob::write(job, MHLCreator(), clock);
    const auto lists = MHLReader::history(roll + "/CLIP");
    ASSERT_EQ(lists.size(), 2);
    EXPECT_EQ(actions(roll + "/CLIP/ascmhl/" + lists[1].fileName),
              (QMap<QString, std::optional<MHLAction>>{{"1.mov", verified}, {"2.mov", original}}));
    EXPECT_EQ(MHLVerifier().verify(roll + "/CLIP", false, MHLCreator()).ok.size(), 2);
    // Nothing is new for this folder the second time, so it gets no third list.
    MHLJob::write(job, MHLCreator(), clock);
    EXPECT_EQ(MHLReader::history(roll + "/CLIP").size(), 2);
}

// The camera has deleted a clip, recorded another one and written its index again.
void MHLJobTests::shootOn() {
    // A clip deleted from the card stays in a roll it was copied to before. After the next copy
    // such a roll holds four files: three clips and the index.
    QFile::remove(card + "/CLIP/1.mov");
    TestFiles::make(card, {{"CLIP/3.mov", 3000}, {"INDEX.XML", 40}});
}

TEST_F(MHLJobTests, AReplacedFileBeginsANewHistory) {
    TestFiles::make(disk.path("Day"), {{"_Berichte/"}});
    const QString side = disk.path("Day/_Berichte/Prüfsummen/A/A001/");
    listCard();  // so that the first history begins with a list that came with the card
    MHLJob::write(copy({roll}, {xxh64, blake3}), {}, clock);
    EXPECT_EQ(OtherMHLTool::problems(roll), QStringList());
    // Remembers the names of the first history's lists, to find them again after they have been
    // set aside.
    const QStringList before = MHLChain::looseLists(roll + "/ascmhl");

    shootOn();
    for (int time = 0; time < 2; ++time) {  // the second one follows the first
        const MHLJob::Result result = MHLJob::write(copy({roll}, {xxh64, blake3}), {}, clock);
        EXPECT_EQ(result.destinations[roll].error, std::nullopt);
        EXPECT_TRUE(result.issues.isEmpty());
        EXPECT_EQ(OtherMHLTool::problems(roll), QStringList());
        EXPECT_EQ(MHLVerifier().verify(roll, false, {}).ok.size(), 4);
        // The replaced index no longer fits its old checksum, so the first round starts over with
        // one entry. The second round finds all files unchanged and adds to that, which makes two.
        EXPECT_EQ(MHLChain::load(roll + "/ascmhl").entries.size(), 1 + time);
        EXPECT_EQ(TestFiles::listing(side + "ascmhl"), TestFiles::listing(roll + "/ascmhl"));
    }
    // The lists of the old history are renamed and not deleted.
    for (const QString& list : before) EXPECT_TRUE(QFileInfo::exists(roll + "/ascmhl/" + list + ".old"));

    // A copy without such checksums leaves none that are wrong.
    EXPECT_EQ(SumList::parse(TestFiles::read(side + "A001_BLAKE3.txt")).size(), 4);
    TestFiles::make(card, {{"INDEX.XML", 50}});
    JobState job = copy({roll});
    // The index on the drive is now this job's file, but the job has no BLAKE3 hash for it. Its
    // old line would be wrong, so it goes, and three of the four lines remain.
    job.destinations[0].files["INDEX.XML"].ownWrite = true;
    MHLJob::write(job, {}, clock);
    EXPECT_EQ(SumList::parse(TestFiles::read(side + "A001_BLAKE3.txt")).size(), 3);
}

// Another tool could not read the day any more.
TEST_F(MHLJobTests, ListsThatTheDayRefersToStay) {
    MHLJob::write(copy({roll}), {}, clock);
    // The day now has a history of its own, which refers to the lists of the roll. Setting those
    // aside as in the test above would break it.
    OtherMHLTool::seal(disk.path("Day"));
    EXPECT_EQ(OtherMHLTool::problems(disk.path("Day")), QStringList());
    shootOn();
    MHLJob::write(copy({roll}), {}, clock);
    // The old history goes on here, at the price that its first checksum of the index no longer
    // fits. That must be the only complaint.
    EXPECT_EQ(OtherMHLTool::problems(disk.path("Day")), QStringList("differs INDEX.XML"));
    EXPECT_TRUE(MHLVerifier().verify(roll, false, {}).passed());
}

TEST_F(MHLJobTests, ANewHistoryThatWasInterruptedIsPutRight) {
    TestFiles::make(disk.path("Day"), {{"_Berichte/"}});
    MHLJob::write(copy({roll}), {}, clock);
    MHLJob::write(copy({roll}), {}, clock);
    const auto asItWas = [&, day = disk.path("Day")] {
        QDir(day).removeRecursively();
        runTool("cp", {"-a", disk.path("saved"), day});
    };
    // The state with two lists is saved once and put back before each round, so that every round
    // begins with the same old history.
    runTool("cp", {"-a", disk.path("Day"), disk.path("saved")});
    shootOn();
    bool isKilled = true;
    int steps = 0;
    // Each round lets one more rename pass before the kill, which stops the job at every point
    // between two renames. The loop ends with the first round in which the child gets through.
    for (; isKilled; ++steps) {
        SCOPED_TRACE(steps);
        asItWas();
        const JobState job = copy({roll});
        const pid_t child = fork();
        if (child == 0) {
            // The child has its own copy of the counter after fork(). The parent's stays at -1, so
            // its own write further down is not killed.
            namesLeft = steps;
            MHLJob::write(job, {}, clock);
            // Leaves without running destructors, which would delete the temporary folder that the
            // parent still needs.
            _exit(0);
        }
        int status = 0;
        ASSERT_EQ(waitpid(child, &status, 0), child);
        isKilled = WIFSIGNALED(status);
        // Even right after the kill there must be a readable history, and each list in its chain
        // must be there with the right ID.
        EXPECT_FALSE(MHLReader::history(roll).isEmpty());
        EXPECT_EQ(MHLChain::load(roll + "/ascmhl").verify(roll + "/ascmhl"), QStringList());

        // The same job written once more has to finish what was cut short, both in the roll and in
        // the side folder.
        MHLJob::write(job, {}, clock);
        EXPECT_EQ(OtherMHLTool::problems(roll), QStringList());
        EXPECT_EQ(MHLVerifier().verify(roll, false, {}).ok.size(), 4);
        const QString side = disk.path("Day/_Berichte/Prüfsummen/A/A001/ascmhl");
        EXPECT_EQ(MHLChain::looseLists(side), MHLChain::looseLists(roll + "/ascmhl"));
        EXPECT_EQ(MHLChain::load(side).entries, MHLChain::load(roll + "/ascmhl").entries);
    }
    // Counts the last, undisturbed round too, so at least seven kills took place. If the renames
    // bypassed the replacement above, the loop would end after one round and prove nothing.
    EXPECT_GE(steps, 8);
}

TEST_F(MHLJobTests, TheCardsOldChecksumsOfOtherKindsDoNotCount) {
    listCard();
    TestFiles::make(card, {{"INDEX.XML", 30, {}, 1}});
    const JobState job = copy({roll}, {HashAlgorithm::md5});
    const MHLJob::Result result = MHLJob::write(job, {}, clock);
    // The card's list has no md5 hash to compare with. The changed index is therefore neither
    // confirmed nor failed but listed as new.
    EXPECT_EQ(actions(result.destinations[roll].file)["INDEX.XML"], original);
    EXPECT_TRUE(MHLVerifier().verify(roll, false, {}).passed());
}

// What an interrupted copy or a damaged card left must not keep later lists from being written.
TEST_F(MHLJobTests, ADamagedChainOfTheCardStaysBehind) {
    listCard("CLIP/1.mov");
    TestFiles::write(card + "/ascmhl/ascmhl_chain.xml", "<ascmhldirectory><hash");
    const MHLJob::Result result = MHLJob::write(copy({roll}), {}, clock);
    EXPECT_EQ(result.destinations[roll].error, std::nullopt);
    // Only the chain is lost. The card's list itself can still be read and confirms the one clip
    // that it names.
    EXPECT_EQ(actions(result.destinations[roll].file),
              (QMap<QString, std::optional<MHLAction>>{
                  {"CLIP/1.mov", verified}, {"CLIP/2.mov", original}, {"INDEX.XML", original}}));
}

TEST_F(MHLJobTests, AListOfTheCardThatIsTooLargeStaysBehind) {
    listCard();
    const QString list = card + "/ascmhl/" + MHLChain::looseLists(card + "/ascmhl").first();
    // One byte above the limit is enough for the list to be refused.
    ASSERT_TRUE(QFile::resize(list, SimpleXML::hashListLimit + 1));
    const MHLJob::Result result = MHLJob::write(copy({roll}), {}, clock);
    EXPECT_EQ(result.destinations[roll].error, std::nullopt);
    EXPECT_TRUE(MHLVerifier().verify(roll, false, {}).passed());
}

TEST_F(MHLJobTests, APatternNeverHidesAClip) {
    // Pipes are not copied, and their names end up among the ignored patterns. A plain "1.mov"
    // would also hide CLIP/1.mov, and a plain "*" everything, so the star has to be escaped and
    // all three files must still be checked.
    ASSERT_EQ(mkfifo(qPrintable(card + "/1.mov"), 0644), 0);
    ASSERT_EQ(mkfifo(qPrintable(card + "/*"), 0644), 0);
    const MHLJob::Result result = MHLJob::write(copy({roll}), {}, clock);
    EXPECT_EQ(MHLReader::read(result.destinations[roll].file, 1).ignorePatterns.last(), "\\*");
    EXPECT_EQ(MHLVerifier().verify(roll, false, {}).checkedFiles, 3);
}

TEST_F(MHLJobTests, TheSumListGrows) {
    TestFiles::make(disk.path("Day"), {{"_Berichte/"}});
    TestFiles::make(card, {{"a\\b\nc", 5}});
    JobState job = copy({roll}, {blake3});
    // This clip was copied but not verified, so it gets no line in the list.
    job.destinations[0].files["CLIP/2.mov"].status = DestFileStatus::copied;
    const QString path = disk.path("Day/_Berichte/Prüfsummen/A/A001/A001_BLAKE3.txt");
    const QByteArray old = QByteArray(64, '0');
    // The line with one blank is malformed and is dropped, as is the comment. The older clip is
    // not part of this job and keeps its line, while CLIP/1.mov gets its new sum.
    TestFiles::write(
        path, "# comment\n" + old + " one blank\n" + old + "  older clip.mov\n" + old + "  CLIP/1.mov");
    EXPECT_EQ(MHLJob::writeBlake3List(job, job.destinations[0]), path);
    const auto sum = [&](const char* file) { return job.sourceHashes[file]["blake3"].toLatin1(); };
    // A name with a backslash or line end is escaped, and a backslash at the start of the line
    // says so. Lines are sorted by name, with capitals before small letters.
    const QByteArray expected = sum("CLIP/1.mov") + "  CLIP/1.mov\n" + sum("INDEX.XML") + "  INDEX.XML\n\\" +
                                sum("a\\b\nc") + "  a\\\\b\\nc\n" + old + "  older clip.mov\n";
    EXPECT_EQ(TestFiles::read(path), expected);
    MHLJob::writeBlake3List(job, job.destinations[0]);
    EXPECT_EQ(TestFiles::read(path), expected);
    // Counts hidden files as well, so a temporary file left behind would show up.
    EXPECT_EQ(QDir(QFileInfo(path).path()).entryList(QDir::Files | QDir::Hidden).size(), 1);
}

TEST_F(MHLJobTests, ADriveThatIsGoneGetsAnErrorAndNoFolder) {
    NEEDS_DISKS();
    TestDrive drive;
    JobState job = copy({drive.path("A001"), roll});
    // This is what lets the job notice that the drive is gone, since the path itself exists again.
    job.destinations[0].volumeMountPath = drive.path();
    drive.eject();
    // Somebody else's folder where the drive was.
    ASSERT_TRUE(QDir().mkpath(drive.path("A001")));
    const MHLJob::Result result = MHLJob::write(job, {}, clock);
    EXPECT_TRUE(result.destinations[drive.path("A001")].error);
    EXPECT_TRUE(result.destinations[drive.path("A001")].file.isEmpty());
    EXPECT_FALSE(result.destinations[roll].error);
    EXPECT_FALSE(QFileInfo::exists(drive.path("A001/ascmhl")));
    // The folder was made where the drive had been, outside the fixture's temporary folder, so
    // nothing else removes it.
    QDir(drive.path()).removeRecursively();
}
