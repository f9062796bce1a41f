/*
 * Checks where the hash lists of a roll are looked for and written. They lie in the roll's own
 * ascmhl folder or in a side folder below a report folder further up, which repeats the path of
 * the roll. The tests create such trees and ask for the folder to read, the folder to write and
 * the way back from a list folder to its data. The last ones cover mirroring between the two
 * places and the lookup of listed files, which must stay inside the root.
 */
#include "MHL/MHLLocation.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <QDir>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "MHL/ListedFiles.h"
#include "MHL/MHLChain.h"

using Candidate = MHLLocation::Candidate;

namespace {

void makeList(const QString& folder, const char* name = "0001_A001.mhl") {
    TestFiles::write(folder + '/' + name, "<hashlist/>");
}

// The entries name lists that do not exist. Only their number matters to these tests.
void saveChain(const QString& folder, int entries) {
    MHLChain chain;
    for (int i = 1; i <= entries; ++i) chain.entries << MHLChain::Entry{i, QString::number(i), "c4"};
    chain.save(folder);
}

}  // namespace

TEST(MHLLocation, KnowsFoldersWithLists) {
    const TemporaryFolder folder;
    const struct {
        const char* file;
        bool hasLists;
    } cases[] = {{"a/ascmhl_chain.xml", true},
                 {"b/0001_A.mhl", true},
                 {"c/0001_A.MHL", false},
                 {"d/._0001_A.mhl", false},
                 {"e/notes.txt", false}};
    for (const auto& test : cases) {
        // The files are empty, so the answer rests on their names alone.
        TestFiles::write(folder.path(test.file), "");
        EXPECT_EQ(MHLLocation::hasMHL(QFileInfo(folder.path(test.file)).path()), test.hasLists) << test.file;
    }
    EXPECT_FALSE(MHLLocation::hasMHL(folder.path("nowhere")));
    // A link could lead anywhere, and lists are written there.
    ASSERT_EQ(symlink("a", qPrintable(folder.path("link"))), 0);
    EXPECT_FALSE(MHLLocation::hasMHL(folder.path("link")));
}

TEST(MHLLocation, TheFirstListGoesBesideTheReports) {
    const TemporaryFolder day;
    const QString root = day.path("A/A001");
    TestFiles::make(root, {{"CLIP/"}});
    EXPECT_EQ(MHLLocation::writeFolder(root), root + "/ascmhl");
    EXPECT_EQ(MHLLocation::sumListFolder(root), std::nullopt);

    TestFiles::make(day.path(), {{"Z_Copy_Report/"}, {"_Berichte/"}, {"_berichte/"}, {"A/Kopierbericht/"}});
    // The report folder nearest to the roll comes first, and "_Berichte" goes before
    // "Z_Copy_Report" on the same level. "_berichte" in small letters is not accepted. The second
    // value is the way from the report folder's parent down to the roll.
    EXPECT_EQ(MHLLocation::candidates(root), (QList<Candidate>{{day.path("A/Kopierbericht"), {"A001"}},
                                                               {day.path("_Berichte"), {"A", "A001"}},
                                                               {day.path("Z_Copy_Report"), {"A", "A001"}}}));
    QDir(day.path("A/Kopierbericht")).removeRecursively();

    const QString side = day.path("_Berichte/Prüfsummen/A/A001/ascmhl");
    // As long as no list exists, reading looks in the roll while the first list is to be written
    // to the side folder.
    EXPECT_EQ(MHLLocation::folder(root), root + "/ascmhl");
    EXPECT_EQ(MHLLocation::writeFolder(root), side);
    EXPECT_EQ(MHLLocation::allFolders(root), QStringList({root + "/ascmhl", side}));
    EXPECT_EQ(MHLLocation::sumListFolder(root), day.path("_Berichte/Prüfsummen/A/A001"));
    makeList(side);
    EXPECT_EQ(MHLLocation::folder(root), side);
    // With lists in both places the roll's own folder wins, for reading and for writing.
    makeList(root + "/ascmhl");
    EXPECT_EQ(MHLLocation::folder(root), root + "/ascmhl");
    EXPECT_EQ(MHLLocation::writeFolder(root), root + "/ascmhl");
}

TEST(MHLLocation, FindsTheSideFolderInAnotherUnicodeForm) {
    const TemporaryFolder day;
    const QString side =
        QString("_Berichte/Prüfsummen/Käthe/ascmhl").normalized(QString::NormalizationForm_D);
    makeList(day.path(side));
    TestFiles::make(day.path(), {{"Käthe/"}});
    EXPECT_EQ(MHLLocation::folder(day.path("Käthe")), day.path(side));
    // The way back takes the names as they stand in the path, so the result keeps the decomposed
    // form.
    EXPECT_EQ(MHLLocation::dataRoot(day.path(side)),
              day.path(QString("Käthe").normalized(QString::NormalizationForm_D)));
}

TEST(MHLLocation, FindsTheRootOfAFolder) {
    // None of these paths has to exist, as the answer comes from the text alone. In the third, no
    // roll follows after "Prüfsummen", and in the fourth no report folder comes before it, so both
    // count as ordinary folders.
    const QMap<QString, QString> roots{
        {"/D1/Day1/A001/ascmhl", "/D1/Day1/A001"},
        {"/D1/Day1/_Berichte/Prüfsummen/A/A001/ascmhl/", "/D1/Day1/A/A001"},
        {"/D1/_Berichte/Prüfsummen/ascmhl", "/D1/_Berichte/Prüfsummen"},
        {"/D1/Other/Prüfsummen/A/A001/ascmhl", "/D1/Other/Prüfsummen/A/A001"},
    };
    for (auto root = roots.begin(); root != roots.end(); ++root)
        EXPECT_EQ(MHLLocation::dataRoot(root.key()), *root);
}

TEST(MHLLocation, TheSearchEndsAtTheDrivesOwnRoot) {
    NEEDS_DISKS();
    const TestDrive drive;
    // This report folder lies beside the mount point and thus on another volume. Lists of the
    // drive must not end up there.
    const QString above = QFileInfo(drive.path()).path() + "/_Berichte";
    ASSERT_TRUE(QDir().mkpath(above));
    TestFiles::make(drive.path(), {{"A001/"}});
    EXPECT_TRUE(MHLLocation::candidates(drive.path("A001")).isEmpty());
    EXPECT_TRUE(MHLLocation::candidates(drive.path()).isEmpty());
    // Lies outside the test drive and would otherwise stay behind.
    QDir().rmdir(above);
    TestFiles::make(drive.path(), {{"_Berichte/"}});
    EXPECT_EQ(MHLLocation::candidates(drive.path("A001")),
              (QList<Candidate>{{drive.path("_Berichte"), {"A001"}}}));
}

TEST(MHLLocation, MirrorsWhatIsNew) {
    const TemporaryFolder day;
    const QString root = day.path("A001");
    const QString own = root + "/ascmhl";
    const QString side = day.path("_Berichte/Prüfsummen/A001/ascmhl");
    TestFiles::make(day.path(), {{"A001/"}, {"_Berichte/"}});
    makeList(side, "0001_A001.mhl");
    makeList(side, "._0001_A001.mhl");
    saveChain(side, 1);
    // Mirroring adds what is missing and does not overwrite, so this content has to survive. The
    // chain is copied, the "._" file is not.
    TestFiles::write(own + "/0001_A001.mhl", "kept");
    EXPECT_EQ(MHLLocation::mirror(side, root), QStringList());
    EXPECT_EQ(QDir(own).entryList(QDir::Files | QDir::Hidden),
              QStringList({"0001_A001.mhl", "ascmhl_chain.xml"}));
    EXPECT_EQ(TestFiles::read(own + "/0001_A001.mhl"), "kept");
    EXPECT_EQ(MHLChain::load(own).entries.size(), 1);

    // The target now has two entries and the source only one. Copying would lose an entry, so the
    // target is left as it is and reported back. The other way round the shorter chain is
    // replaced.
    saveChain(own, 2);
    EXPECT_EQ(MHLLocation::mirror(side, root), QStringList({own}));
    EXPECT_EQ(MHLChain::load(own).entries.size(), 2);
    EXPECT_EQ(MHLLocation::mirror(own, root), QStringList());
    EXPECT_EQ(MHLChain::load(side).entries.size(), 2);
}

TEST(ListedFiles, NeverLeaveTheRoot) {
    const TemporaryFolder folder;
    const QString decomposed = QString("Käthe/clip.mov").normalized(QString::NormalizationForm_D);
    TestFiles::make(folder.path("root"), {{decomposed, 5}, {"A/"}});
    TestFiles::make(folder.path(), {{"secret", 7}});
    // Leads to the folder above the root, so "up/secret" would reach a file that really exists.
    ASSERT_EQ(symlink("..", qPrintable(folder.path("root/up"))), 0);
    ASSERT_EQ(symlink("../secret", qPrintable(folder.path("root/link"))), 0);
    ListedFiles files(folder.path("root"));
    EXPECT_EQ(files.find("Käthe/clip.mov")->path, folder.path("root/" + decomposed));
    EXPECT_EQ(files.find("Käthe/clip.mov")->size, 5);
    // A file that does not exist is no error: it gets the path where it would lie, but no size.
    EXPECT_EQ(files.find("B/new.mov")->path, folder.path("root/B/new.mov"));
    EXPECT_EQ(files.find("B/new.mov")->size, std::nullopt);
    // Refused are ways out of the root, links, folders, absolute paths, empty or "." parts and a
    // path a million folders deep. Only its first 20 characters go into the message.
    for (const QString& path :
         {QString("../secret"), QString("up/secret"), QString("link"), QString("A"), QString("/etc/passwd"),
          QString("A/./x"), QString("A//x"), QString(""), QString("a/").repeated(1'000'000) + "b"})
        EXPECT_FALSE(files.find(path)) << path.left(20).toStdString();
}
