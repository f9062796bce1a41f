/*
 * Checks how copies of a card that already lie on a drive are recognised from the hash lists
 * beside them. The fixture builds a small card in a temporary folder, copies its first files to
 * roll folders under "drive" and writes a hash list into each one. matches() then scans the card
 * anew, asks ExistingCopies::check and boils the answer down to roll name and number of matched
 * files, so a test changes card, copies or lists and compares the map. The last two tests fill a
 * Result by hand and need no disk.
 */
#include "MHL/ExistingCopies.h"

#include <gtest/gtest.h>

#include <QDir>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestHashLists.h"
#include "Scan/FileScanner.h"

namespace {

class ExistingCopiesTests : public testing::Test {
protected:
    // Copies the first files of the card to a roll folder and lists them.
    void copy(const QString& roll, int count, HashAlgorithm algorithm = HashAlgorithm::xxh64,
              MHLAction action = MHLAction::original) {
        QList<MHLWriter::FileInput> entries;
        for (const ScannedFile& file : scan().files.first(count)) {
            const QString path = file.relativePath;
            TestFiles::write(drive(roll) + '/' + path, TestFiles::read(card + '/' + path));
            entries << TestHashLists::entry(drive(roll), path, algorithm, action);
        }
        TestHashLists::writeEntries(drive(roll), entries);
    }

    QString drive(const QString& path) const { return disk.path("drive/" + path); }
    ScanResult scan() const { return FileScanner().scan(card); }

    // Rolls that check() does not report are absent from the map, they do not appear with a zero.
    // Each reported match must have a total of 4, so a test has to keep exactly four files on the
    // card whenever it expects a match.
    QMap<QString, qint64> matches() const {
        QMap<QString, qint64> found;
        for (const auto& match : ExistingCopies::check(scan(), card, {{"D1", disk.path("drive")}}).matches) {
            EXPECT_EQ(match.driveName, "D1");
            EXPECT_EQ(match.total, 4);
            // drive("") ends in a slash, so cutting off its length leaves the bare roll name, such
            // as "whole".
            found[match.rollFolder.mid(drive("").size())] = match.matched;
        }
        return found;
    }

    void SetUp() override {
        TestFiles::make(card, {{"CLIP/1.mov", 10}, {"CLIP/2.mov", 20}, {"CLIP/3.mov", 30}, {"Käthe", 0}});
    }

    // Must stay before card: members are initialised in the order of their declaration, and card
    // takes its path from disk.
    const TemporaryFolder disk;
    const QString card = disk.path("card");
};

}  // namespace

TEST_F(ExistingCopiesTests, CountsWhatStillLiesThere) {
    EXPECT_EQ(matches(), (QMap<QString, qint64>()));
    copy("whole", 4);
    copy("half", 2);
    // One file of four is too little to be reported, while the two of "half" are enough.
    copy("less", 1);
    copy("md5", 4, HashAlgorithm::md5);
    // All four files lie there and are listed, but the list says that their check failed, so this
    // roll counts for nothing.
    copy("unproved", 4, HashAlgorithm::xxh64, MHLAction::failed);
    copy("partly", 4);
    // Only the empty "Käthe" is left here, which is no sign of a copy.
    QDir(drive("partly/CLIP")).removeRecursively();
    copy("deleted", 4);
    QDir(drive("deleted/CLIP")).removeRecursively();
    QFile::remove(drive("deleted/Käthe"));
    copy("other", 4);
    // The clip keeps its size of 30 bytes but gets other content. "whole" and "other" were copied
    // before and drop to 3 of 4, "half" does not hold this clip and stays at 2, and "new" is
    // copied afterwards and reaches 4.
    TestFiles::make(card, {{"CLIP/3.mov", 30, {}, 1}});
    copy("new", 4);
    EXPECT_EQ(matches(), (QMap<QString, qint64>{{"whole", 3}, {"half", 2}, {"other", 3}, {"new", 4}}));

    // Lists are kept in memory: what changed on the drive is noticed all the same.
    QFile::remove(drive("new/CLIP/1.mov"));
    TestFiles::make(drive("whole"), {{"CLIP/3.mov", 30, {}, 1}});
    // A second list with the new checksum lifts "whole" from 3 to 4, and the clip deleted from
    // "new" lowers that one from 4 to 3.
    copy("whole", 4);
    EXPECT_EQ(matches(), (QMap<QString, qint64>{{"whole", 4}, {"half", 2}, {"other", 3}, {"new", 3}}));
}

// Each card of a camera has them, and the next one shall not wait for an answer because of that.
TEST_F(ExistingCopiesTests, SmallAndEmptyFilesAloneAreNoCopy) {
    QFile::remove(card + "/Käthe");
    TestFiles::make(card, {{"version.txt", 30}, {"settings.sav", 40}, {"CLIP/0.mov", 0}});
    copy("A001", 6);
    QDir(card + "/CLIP").removeRecursively();
    // Three of the card's four files now match A001: the empty clip, version.txt and settings.sav.
    // That is more than half and must still give no match.
    TestFiles::make(card, {{"CLIP/4.mov", 40}, {"CLIP/0.mov", 0}});
    EXPECT_EQ(matches(), (QMap<QString, qint64>()));
    QFile::remove(card + "/CLIP/4.mov");
    TestFiles::make(card, {{"CLIP/3.mov", 30}});
    EXPECT_EQ(matches(), (QMap<QString, qint64>{{"A001", 4}}));
}

// The file may have kept its size, and the older list still has its right checksum.
TEST_F(ExistingCopiesTests, ACopyThatFailedALaterCheckDoesNotCount) {
    for (const HashAlgorithm algorithm : {HashAlgorithm::xxh64, HashAlgorithm::md5}) {
        const QString roll = rawValue(algorithm);
        // Both rolls are listed with xxh64 here, whatever their name says. Only the failed check
        // below uses the algorithm of the loop, so a failure found with md5 must also outweigh an
        // older xxh64 checksum.
        copy(roll, 4);
        const MHLWriter::FileInput damaged{"CLIP/1.mov", 10, {}, {{algorithm, "00"}}, MHLAction::failed, {}};
        TestHashLists::writeEntries(drive(roll), {damaged}, "in-place");
    }
    EXPECT_EQ(matches(), (QMap<QString, qint64>{{"xxh64", 3}, {"md5", 3}}));
    // Copying and listing the files again makes up for the failure, because the newer list counts.
    copy("md5", 4);
    EXPECT_EQ(matches(), (QMap<QString, qint64>{{"xxh64", 3}, {"md5", 4}}));
}

TEST_F(ExistingCopiesTests, ReportsProgressAndStopsWhenCancelled) {
    copy("whole", 4);
    const auto cancel = std::make_shared<CancelToken>();
    std::vector<std::pair<qint64, qint64>> calls;
    const auto check = [&] {
        return ExistingCopies::check(scan(), card, {{"D1", disk.path("drive")}}, cancel,
                                     [&](qint64 done, qint64 total) { calls.emplace_back(done, total); });
    };
    EXPECT_TRUE(check().complete());
    // One call follows for each file of the card, starting with 1 and not with 0.
    EXPECT_EQ(calls, (std::vector<std::pair<qint64, qint64>>{{1, 4}, {2, 4}, {3, 4}, {4, 4}}));
    cancel->cancel();
    EXPECT_TRUE(check().matches.isEmpty());
}

TEST_F(ExistingCopiesTests, FindsRollFoldersUpToALimit) {
    // The hidden folder, the one inside another ascmhl folder and the one below "_Berichte" must
    // not turn up as rolls.
    TestFiles::make(drive(""), {{"B/ascmhl/"},
                                {"A/ascmhl/inner/ascmhl/"},
                                {"A/nested/ascmhl/"},
                                {"_Berichte/Prüfsummen/A/ascmhl/"},
                                {".hidden/ascmhl/"},
                                {"1/2/3/4/5/6/7/ascmhl/"},
                                {"1/2/3/4/5/6/7/8/ascmhl/"}});
    const auto rolls = [&](int depth, qint64 limit) {
        QStringList found;
        for (const QString& roll : ExistingCopies::rollFolders(drive(""), depth, limit))
            found << roll.mid(drive("").size());
        return found;
    };
    // The depth includes the ascmhl folder itself: that of "1/2/3/4/5/6/7" lies on level 8 and is
    // found, the next one on level 9 is not. Rolls nearer to the top come first.
    EXPECT_EQ(rolls(8, 1000), QStringList({"A", "B", "A/nested", "1/2/3/4/5/6/7"}));
    EXPECT_EQ(rolls(2, 1000), QStringList({"A", "B"}));
    // The limit is no number of rolls, as 5 yields a single one here. It bounds the search, which
    // then returns what it has found so far.
    EXPECT_EQ(rolls(8, 5), QStringList({"A"}));
    EXPECT_EQ(rolls(8, 0), QStringList());
}

TEST(ExistingCopiesResult, TheBestIsTheFirstWithTheMostFiles) {
    ExistingCopies::Result result;
    EXPECT_EQ(result.best(), std::nullopt);
    EXPECT_FALSE(result.complete());
    // The third value is the number of matched files and the fourth the total. "b" and "c" are
    // both complete, and the earlier one wins.
    result.matches = {{"a", "", 7, 9}, {"b", "", 9, 9}, {"c", "", 9, 9}};
    EXPECT_EQ(result.best(), result.matches[1]);
    EXPECT_EQ(result.completeDrives(), (QList<ExistingCopies::Match>{result.matches[1], result.matches[2]}));
}

TEST(ExistingCopiesResult, IsABackupOnlyOnTwoSeparateDrives) {
    // Two complete copies on one drive would be lost together. The third copy lies on another
    // drive but counts only once it has 9 of 9 files.
    ExistingCopies::Result result{{{"a", "", 9, 9, "drive 1"}, {"b", "", 9, 9, "drive 1"}}};
    EXPECT_FALSE(result.isBackedUp());
    result.matches << ExistingCopies::Match{"c", "", 8, 9, "drive 2"};
    EXPECT_FALSE(result.isBackedUp());
    result.matches.last().matched = 9;
    EXPECT_TRUE(result.isBackedUp());
}
