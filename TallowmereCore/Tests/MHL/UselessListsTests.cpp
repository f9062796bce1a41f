/*
 * Checks when UselessLists::remove() clears away the hash lists of a roll: not while a file they
 * name is left, and not if another program wrote them. The tests make a roll with lists, delete
 * its clips and look at what remains in its ascmhl folder and in the reports folder.
 */
#include "MHL/UselessLists.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFileInfo>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestHashLists.h"
#include "MHL/MHLLocation.h"
#include "Support/Program.h"

// A copy was stopped, and its user takes it back.
TEST(UselessLists, GoWithTheLastFileThatTheyName) {
    const TemporaryFolder day;
    const QString root = day.path("A/A001"), reports = day.path("_Berichte");
    TestFiles::make(day.path(), {{"_Berichte/"}});
    const QList<TestFile> clips{{"CLIP/1.MXF", 10}, {"CLIP/2.MXF", 20}};
    TestFiles::make(root, clips);
    TestHashLists::write(root, clips);
    TestFiles::write(*MHLLocation::sumList(root), "");
    // Makes sure that lists exist in both places; without them the empty folders at the end would
    // prove nothing.
    ASSERT_TRUE(MHLLocation::hasMHL(root + "/ascmhl"));
    ASSERT_TRUE(MHLLocation::hasMHL(MHLLocation::allFolders(root).last()));

    QFile::remove(root + "/CLIP/1.MXF");
    // One of the two clips is still there, so its list is still needed.
    UselessLists::remove(root);
    EXPECT_TRUE(MHLLocation::hasMHL(root + "/ascmhl"));
    QDir(root + "/CLIP").removeRecursively();
    // What may be the only true copy of something stays.
    TestFiles::write(root + "/ascmhl/older/CLIP/1.MXF.abc.old", "film");
    UselessLists::remove(root);
    // The chain file has to go along with the lists.
    EXPECT_EQ(QDir(root + "/ascmhl").entryList(QDir::AllEntries | QDir::NoDotAndDotDot),
              QStringList{"older"});
    EXPECT_EQ(QDir(reports).entryList(QDir::AllEntries | QDir::NoDotAndDotDot), QStringList());
}

TEST(UselessLists, ThoseOfOtherToolsStay) {
    const TemporaryFolder day;
    const QList<TestFile> clips{{"1.MXF", 10}};
    TestFiles::make(day.path("A001"), clips);
    const QString list = TestHashLists::write(day.path("A001"), clips);
    // Changes just the program's name in the list. With the only clip deleted as well, this name
    // is all that keeps the list from being removed.
    TestFiles::write(list, TestFiles::read(list).replace(Program::name().toUtf8(), "Another"));
    QFile::remove(day.path("A001/1.MXF"));
    UselessLists::remove(day.path("A001"));
    EXPECT_TRUE(QFileInfo::exists(list));
}
