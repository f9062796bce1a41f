/*
 * Runs MHLVerifier on real files: a test makes files, seals them with a list, changes something on
 * the disk and then looks at which group of the result each file landed in. The fixture's tests
 * share one temporary folder, where every call of list() adds a generation, so the order of
 * making, listing and damaging files matters. The tests on drives inject read faults, to tell a
 * damaged file from a drive that can no longer answer. The last tests look for the folders below a
 * starting point that should be checked on their own.
 */
#include "MHL/MHLVerifier.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <QDir>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestHashLists.h"
#include "MHL/MHLChain.h"
#include "MHL/MHLLocation.h"
#include "MHL/MHLReader.h"

namespace {

class MHLVerifierTests : public testing::Test {
protected:
    // Lists files as they are, with one checksum each.
    QString list(const QMap<QString, HashAlgorithm>& files, const QStringList& ignore = {},
                 const QString& process = "transfer") {
        QList<MHLWriter::FileInput> entries;
        for (auto file = files.begin(); file != files.end(); ++file)
            entries << TestHashLists::entry(folder.path(), file.key(), *file);
        return TestHashLists::writeEntries(folder.path(), entries, process, ignore);
    }

    // Without write the check leaves the history alone, so a test can call this repeatedly and
    // still know how many generations there are.
    MHLVerifyResult verify(bool write = false) const {
        return MHLVerifier().verify(folder.path(), write, MHLCreator());
    }

    const TemporaryFolder folder;
};

constexpr auto xxh64 = HashAlgorithm::xxh64;

}  // namespace

TEST_F(MHLVerifierTests, SortsEveryFile) {
    TestFiles::make(folder.path(), {{"A/good.mov", 20'000'000},
                                    {"A/damaged.mov", 5'000'000},
                                    {"A/shorter.mov", 300},
                                    {"empty", 0},
                                    {"gone.mov", 10},
                                    {"another.mov", 10},
                                    {QString("Käthe").normalized(QString::NormalizationForm_D), 10}});
    list({{"A/good.mov", HashAlgorithm::c4},
          {"A/damaged.mov", xxh64},
          {"A/shorter.mov", xxh64},
          {"empty", HashAlgorithm::md5},
          {"gone.mov", xxh64},
          {"another.mov", HashAlgorithm::sha1},
          {QString("Käthe").normalized(QString::NormalizationForm_D), HashAlgorithm::xxh3}});
    // Shows that the lists fit before anything is changed, so the findings further down come from
    // the changes.
    EXPECT_TRUE(verify().passed());

    QFile::remove(folder.path("gone.mov"));
    // The content survives under a new name, with a link in its old place. Following the link
    // would find the right bytes, but another.mov has to count as missing and the renamed file as
    // not listed.
    ASSERT_EQ(rename(qPrintable(folder.path("another.mov")), qPrintable(folder.path("outside"))), 0);
    ASSERT_EQ(symlink("outside", qPrintable(folder.path("another.mov"))), 0);
    // One file keeps its size and gets other bytes, which only the checksum can show. The other
    // loses a single byte.
    TestFiles::make(folder.path(), {{"A/damaged.mov", 5'000'000, {}, 1}, {"A/shorter.mov", 299}});
    const MHLVerifyResult result = verify();
    EXPECT_FALSE(result.passed());
    EXPECT_EQ(result.checkedFiles, 5);
    // 20,000,000 + 5,000,000 + 299 + 10, and 0 for the empty file. The shorter file counts with
    // the size it has now, not the 300 that were listed.
    EXPECT_EQ(result.checkedBytes, 25'000'309u);
    // Sorted by code units, so the capital K comes before the small e.
    EXPECT_EQ(result.ok, QStringList({"A/good.mov", QString("Käthe").normalized(QString::NormalizationForm_D),
                                      "empty"}));
    EXPECT_EQ(result.mismatched, QStringList({"A/damaged.mov", "A/shorter.mov"}));
    // A wrong size is a closer description of a mismatch, not a group of its own: the file is in
    // both lists.
    EXPECT_EQ(result.sizeMismatch, QStringList({"A/shorter.mov"}));
    EXPECT_EQ(result.missing, QStringList({"another.mov", "gone.mov"}));
    EXPECT_EQ(result.notInMHL, QStringList({"outside"}));
    EXPECT_EQ(result.chainProblems, QStringList());
}

TEST_F(MHLVerifierTests, ReportsBytesBlockByBlock) {
    TestFiles::make(folder.path(), {{"a", 16 << 20}, {"b", 0}, {"new", 100}});
    list({{"a", xxh64}, {"b", xxh64}});
    MHLVerifier verifier;
    std::vector<std::pair<quint64, quint64>> calls;
    verifier.onProgress = [&](quint64 done, quint64 planned) { calls.emplace_back(done, planned); };
    // The file "new" is in no list and does not make the check fail.
    EXPECT_TRUE(verifier.verify(folder.path(), false, {}).passed());
    const quint64 planned = (16 << 20) + 100;
    // One call for each block of 8 MiB, and none for the empty file. The planned total also counts
    // the 100 bytes of the file that is not listed.
    EXPECT_EQ(calls, (std::vector<std::pair<quint64, quint64>>{{8 << 20, planned}, {16 << 20, planned}}));

    verifier.cancel = std::make_shared<CancelToken>();
    // Cancels from within the first report, so the check is stopped at a known point in the middle
    // of a file. It has to end with an error, since a partial result could be taken for a finished
    // one.
    verifier.onProgress = [&](quint64, quint64) { verifier.cancel->cancel(); };
    try {
        verifier.verify(folder.path(), false, {});
        ADD_FAILURE();
    } catch (const TMError& error) {
        EXPECT_TRUE(error.isCancelled());
    }
}

// "*.MXF" from a camera's list would otherwise leave no clip checked, and the check would pass.
TEST_F(MHLVerifierTests, OldPatternsHideNoFileThatWasListedLater) {
    TestFiles::make(folder.path(),
                    {{"clip.MXF", 10}, {"index.xml", 10}, {"new.MXF", 10}, {"Proxy/p.mov", 10}});
    // The patterns match index.xml, which this very list names, and clip.MXF, which is only listed
    // by the next one.
    list({{"index.xml", xxh64}, {"Proxy/p.mov", xxh64}},
         {"*.MXF", "index*"});  // read as another tool means it
    list({{"clip.MXF", xxh64}});
    // Here the pattern is newer than the last list that names Proxy/p.mov, so that file is given
    // up.
    list({{"index.xml", xxh64}}, {"Proxy/"}, "in-place");
    TestFiles::make(folder.path(), {{"clip.MXF", 10, {}, 1}});
    QDir(folder.path("Proxy")).removeRecursively();
    // clip.MXF and index.xml are checked because a list after the old patterns names them.
    // Proxy/p.mov is gone but not missing, as it was ignored later. new.MXF was never listed, so
    // "*.MXF" still keeps it out of notInMHL.
    const MHLVerifyResult result = verify();
    EXPECT_EQ(result.mismatched, QStringList({"clip.MXF"}));
    EXPECT_EQ(result.ok, QStringList({"index.xml"}));
    EXPECT_EQ(result.missing, QStringList());
    EXPECT_EQ(result.notInMHL, QStringList());
}

TEST_F(MHLVerifierTests, RecordsWhatItFoundAndStillKnowsWhatIsRight) {
    TestFiles::make(folder.path(), {{"a", 10}, {"b", 10}});
    list({{"a", xxh64}, {"b", xxh64}});
    TestFiles::make(folder.path(), {{"b", 9, {}, 1}});
    // The first round writes a list in which b has failed. The second must compare with the
    // original list again; if it took the newest entry as the truth, the damaged file would pass.
    for (int i = 0; i < 2; ++i) {
        const MHLVerifyResult result = verify(true);
        EXPECT_EQ(result.mismatched, QStringList({"b"}));
        EXPECT_EQ(result.sizeMismatch, QStringList({"b"}));
        // The list written by the first round has to fit the chain, or the second would report it.
        EXPECT_EQ(result.chainProblems, QStringList());
    }
    const auto history = MHLReader::history(folder.path());
    // The first list and one for each round.
    ASSERT_EQ(history.size(), 3);
    EXPECT_EQ(history[2].process, "in-place");
    ASSERT_EQ(history[2].files.size(), 2);
    EXPECT_EQ(history[2].files[0].hashes[0].action, MHLAction::verified);
    EXPECT_EQ(history[2].files[1].hashes[0].action, MHLAction::failed);
}

TEST_F(MHLVerifierTests, ChecksTheListsThemselves) {
    TestFiles::make(folder.path(), {{"a", 10}});
    // A folder without lists must not come back as passed, because nothing was checked.
    try {
        verify();
        ADD_FAILURE();
    } catch (const TMError& error) {
        EXPECT_EQ(error.text().en, "No MHL in " + folder.path());
    }
    const QString first = list({{"a", xxh64}});
    const QString second = list({{"a", xxh64}});
    // Damages only the second list. The first still names the same file with its checksum, so "a"
    // can be checked all the same.
    TestFiles::write(second, "damaged");
    MHLChain chain = MHLChain::load(folder.path("ascmhl"));
    // Added to the loaded chain, so that the entries of the two real lists stay.
    chain.entries << MHLChain::Entry{7, "gone.mhl", "c4"};
    chain.save(folder.path("ascmhl"));
    const MHLVerifyResult result = verify();
    EXPECT_EQ(result.ok, QStringList({"a"}));
    // The file itself is fine; problems with the lists are enough to fail the check.
    EXPECT_FALSE(result.passed());
    const QString name = QFileInfo(second).fileName();
    // The damaged list is reported twice, once because its bytes do not match the chain and once
    // because it cannot be parsed.
    EXPECT_EQ(result.chainProblems,
              QStringList({"c4 mismatch " + name, "missing gone.mhl", "unreadable " + name}));
}

TEST(MHLVerifierOnDrives, ADriveThatFailsOrHangsEndsTheCheck) {
    NEEDS_DISKS();
    TestDrive drive({.faulty = true});
    const TestFile clip{"A001/clip.mov", 5'000'000};
    TestFiles::make(drive.path(), {clip, {"A001/other.mov", 5'000'000, {}, 1}});
    const QString roll = drive.path("A001");
    const QString list = TestHashLists::write(roll, {{"clip.mov"}, {"other.mov"}});
    MHLVerifier verifier;
    verifier.cancel = std::make_shared<CancelToken>();
    // Hands the error back as a value. A check that ends without one yields the text "no error",
    // so the expectation that follows has something to look at.
    const auto error = [&] {
        try {
            verifier.verify(drive.path("A001"), false, {});
        } catch (const TMError& error) {
            return error;
        }
        return TMError::message({"", "no error"});
    };
    // One bad place: the other files are checked all the same. It is read twice, in case it was the cable.
    const QByteArray place = TestFiles::bytesAt(clip, 3'000'000);
    // The fault is tied to the bytes found there. other.mov is made with different content, so its
    // reads go through.
    drive.faults().strike(Fault::Fail, Transfer::Read, place);
    const MHLVerifyResult damaged = verifier.verify(drive.path("A001"), false, {});
    // A place that stays unreadable counts as a mismatch of this file and does not throw.
    EXPECT_EQ(damaged.mismatched, QStringList{"clip.mov"});
    EXPECT_EQ(damaged.ok, QStringList{"other.mov"});
    drive.faults().heal();
    // Limited to one strike: the first read fails, the second gets the data, and the check passes.
    drive.faults().strike(Fault::Fail, Transfer::Read, place, 1);
    EXPECT_TRUE(verifier.verify(drive.path("A001"), false, {}).passed());
    // Nothing can be read any more, except for what is in memory. That says nothing about the clip.
    TestFiles::read(list);
    // No place is given, so every read that reaches the drive fails. Now the error must come out
    // instead of a list of damaged files.
    drive.faults().strike(Fault::Fail, Transfer::Read);
    EXPECT_EQ(error().errorNumber(), EIO);
    drive.faults().heal();

    // The counter includes the earlier faults, so the wait below has to start from here.
    const int before = drive.faults().struck();
    drive.faults().strike(Fault::Hang, Transfer::Read, place);
    // The check blocks this thread, so another one cancels, and only after the read is known to
    // hang.
    std::thread user([&] {
        EXPECT_TRUE(drive.faults().waitUntilStruck(before + 1));
        verifier.cancel->cancel();
    });
    EXPECT_TRUE(error().isCancelled());
    // The drive is healed only after the check has returned. Healing it earlier would let the read
    // finish and hide whether cancelling gets past a hanging drive.
    user.join();
    drive.faults().heal();
}

// All clips of many cameras lie in one folder. If a drive goes before that is opened, none is missing.
TEST(MHLVerifierOnDrives, AFolderThatCannotBeOpenedHasLostNothing) {
    NEEDS_DISKS();
    TestDrive drive({.faulty = true});
    const QString roll = drive.path("A001");
    TestFiles::make(roll, {{"PRIVATE/clip.mov", 1000}});
    TestHashLists::write(roll, {{"PRIVATE/clip.mov"}});
    // Reconnecting empties the cache. After that only the lists and the listing of ascmhl are read
    // on purpose, so opening PRIVATE is what meets the fault.
    drive.eject();
    drive.connect();
    const MHLVerifier verifier;
    EXPECT_EQ(MHLReader::fullHistory(roll).generations.size(), 1);  // from memory the next time
    TestFiles::listing(roll + "/ascmhl");
    drive.faults().strike(Fault::Fail, Transfer::Read);
    EXPECT_THROW(verifier.verify(roll, false, {}), TMError);
    drive.faults().heal();
    // The same check passes once the drive answers, so nothing was really gone.
    EXPECT_TRUE(verifier.verify(roll, false, {}).passed());
}

TEST_F(MHLVerifierTests, FindsTheRootsOfADrive) {
    TestFiles::make(folder.path(), {{"Day/B/ascmhl/1.mhl"},
                                    {"Day/A/ascmhl/1.mhl"},
                                    {"Day/_Berichte/Prüfsummen/A/ascmhl/1.mhl"},
                                    {"Day/_Berichte/Prüfsummen/C/ascmhl/1.mhl"},
                                    {"Day/_Berichte/Prüfsummen/gone/ascmhl/1.mhl"},
                                    {"Day/C/clip.mov"},
                                    {"Day/.hidden/ascmhl/1.mhl"},
                                    {"Day/empty/ascmhl/"}});
    // Following the link would find B a second time.
    ASSERT_EQ(symlink("B", qPrintable(folder.path("Day/link"))), 0);
    const auto roots = [&](int depth) {
        QStringList found;
        for (const QString& root : MHLVerifier::mhlRoots(folder.path(), depth).folders)
            found << root.mid(folder.path().size() + 1);
        return found;
    };
    // C has no lists of its own and is found through those in the reports folder. "gone" has lists
    // there but no folder any more, the hidden folder is skipped, and an ascmhl folder without a
    // list is not enough.
    EXPECT_EQ(roots(10), QStringList({"Day/A", "Day/B", "Day/C"}));
    // Day is at depth 1 and its rolls at depth 2. The lists of C lie deeper than that, so it is
    // not found.
    EXPECT_EQ(roots(2), QStringList({"Day/A", "Day/B"}));
    EXPECT_EQ(roots(1), QStringList());
    // At depth 0 the starting folder itself is still looked at.
    EXPECT_EQ(MHLVerifier::mhlRoots(folder.path("Day/B"), 0).folders, QStringList({folder.path("Day/B")}));
}

// Another tool has sealed a whole day. Then one of the rolls got a new clip.
TEST_F(MHLVerifierTests, RollsInASealedFolderAreStillChecked) {
    TestFiles::make(folder.path(), {{"A001/a.mov", 10}, {"A002/a.mov", 10}, {"A002/new.mov", 10}});
    const QList<TestFile> clip{{"a.mov"}};
    TestHashLists::write(folder.path("A001"), clip);
    TestHashLists::write(folder.path("A002"), clip);
    list({{"A001/a.mov", xxh64}, {"A002/a.mov", xxh64}}, {}, "in-place");
    // The list of the day names everything that the lists of the rolls name, so checking the rolls
    // again would add nothing.
    EXPECT_EQ(MHLVerifier::mhlRoots(folder.path(), 10).folders, QStringList{folder.path()});
    TestHashLists::write(folder.path("A002"), clip + QList<TestFile>{{"new.mov"}});
    // new.mov is known only to the list of A002, so that roll is checked too. A001 is still
    // covered by the day.
    EXPECT_EQ(MHLVerifier::mhlRoots(folder.path(), 10).folders,
              QStringList({folder.path(), folder.path("A002")}));
}
