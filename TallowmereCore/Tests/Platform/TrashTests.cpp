/*
 * Moves files to the trash and checks where they end up, what their .trashinfo notes say and when
 * a move is refused. On a separate drive the item stays on that drive, in a trash folder of the
 * user or in a shared one, and on the disk of the home folder it goes to the user's own trash. The
 * refusal tests put links or another owner in the way and make sure that the item stays where it
 * was.
 */
#include "Platform/Trash.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDir>
#include <QFileInfo>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Platform/Host.h"
#include "Support/TMError.h"

namespace {

const QString ownTrash = "/.Trash-" + QString::number(getuid());

// The path is on the second line of a note, after the heading. A missing note gives an empty
// string, so the comparison fails without a crash.
QString notePath(const QString& note) {
    return TestFiles::read(note).split('\n').value(1);
}

void expectRefusal(const QString& path) {
    EXPECT_THROW(Trash::move(path), TMError);
    EXPECT_TRUE(QFileInfo::exists(path));
}

class TrashTests : public testing::TestWithParam<const char*> {};

}  // namespace

TEST_P(TrashTests, KeepsItemsOnTheirDriveAndNotesWhereTheyWere) {
    NEEDS_DISKS();
    const TestDrive drive({.fileSystem = GetParam()});
    // 80 characters of 3 bytes each and 4 for the ending. With .trashinfo added the name has 254
    // bytes, one below the limit of ext4.
    const QString longName = QString(80, QChar(0x3042)) + ".mov";  // 244 bytes
    TestFiles::make(drive.path(), {{"Tag 1/Ä %.mov", 5}, {"Tag 2/Ä %.mov", 6}, {longName, 7}});
    Trash::move(drive.path("Tag 1/Ä %.mov"));
    Trash::move(drive.path("Tag 2/./Ä %.mov"));
    Trash::move(drive.path(longName));
    // The folder is empty by now and goes as an item of its own: that makes three files and one
    // folder, but four notes.
    Trash::move(drive.path("Tag 2"));

    const QString trash = drive.path() + ownTrash;
    EXPECT_EQ(QFileInfo(trash + "/files/Ä %.mov").size(), 5);
    EXPECT_EQ(QFileInfo(trash + "/files/Ä % 2.mov").size(), 6);
    EXPECT_TRUE(QFileInfo(trash + "/files/Tag 2").isDir());
    // The path is relative to the top of the drive and percent-encoded byte by byte in UTF-8, with
    // its slashes kept. The second note shows that the "./" is dropped and that it keeps the
    // original name, although the stored file got a 2.
    EXPECT_EQ(notePath(trash + "/info/Ä %.mov.trashinfo"), "Path=Tag%201/%C3%84%20%25.mov");
    EXPECT_EQ(notePath(trash + "/info/Ä % 2.mov.trashinfo"), "Path=Tag%202/%C3%84%20%25.mov");
    EXPECT_EQ(QDir(trash + "/files").entryList(QDir::Files).size(), 3);
    EXPECT_EQ(QDir(trash + "/info").entryList(QDir::Files).size(), 4);
    EXPECT_FALSE(QFileInfo::exists(drive.path(longName)));
}

INSTANTIATE_TEST_SUITE_P(FileSystems, TrashTests, testing::Values("ext4", "exfat"));

TEST(Trash, TakesNoFolderThatIsNotTheUsersOwn) {
    NEEDS_DISKS();
    const TestDrive drive;
    const TemporaryFolder elsewhere;
    const QByteArray trash = QFile::encodeName(drive.path() + ownTrash);
    TestFiles::write(drive.path("a.mov"), "a");

    // Three traps in turn: the trash is a link, then its files folder is one, then the trash
    // belongs to another user. Each link is removed before the next step, so that every refusal
    // has just one cause.
    ASSERT_EQ(symlink(QFile::encodeName(elsewhere.path()), trash), 0);
    expectRefusal(drive.path("a.mov"));
    unlink(trash);

    mkdir(trash, 0777);
    ASSERT_EQ(symlink(QFile::encodeName(elsewhere.path()), trash + "/files"), 0);
    expectRefusal(drive.path("a.mov"));
    unlink(trash + "/files");

    ASSERT_EQ(chown(trash, getuid() + 1, getgid()), 0);
    expectRefusal(drive.path("a.mov"));
    EXPECT_TRUE(QDir(elsewhere.path()).isEmpty());
}

TEST(Trash, UsesTheSharedFolderOnlyWhenItIsSafe) {
    NEEDS_DISKS();
    const TestDrive drive;
    const QByteArray shared = QFile::encodeName(drive.path("/.Trash"));
    TestFiles::make(drive.path(), {{"a.mov", 1}, {"b.mov", 1}});
    mkdir(shared, 0777);
    Trash::move(drive.path("a.mov"));  // anybody could replace a folder in there
    EXPECT_TRUE(QFileInfo::exists(drive.path() + ownTrash + "/files/a.mov"));
    // With the sticky bit only the owner of an entry can rename or delete it, so the shared folder
    // is now used, with a subfolder named after the user's number.
    chmod(shared, 01777);
    Trash::move(drive.path("b.mov"));
    EXPECT_TRUE(QFileInfo::exists(drive.path("/.Trash/" + QString::number(getuid()) + "/files/b.mov")));
}

TEST(Trash, UsesTheUsersTrashOnTheDiskOfTheirHome) {
    const TemporaryFolder folder;
    TestFiles::write(folder.path("roll/a.mov"), "a");
    ASSERT_EQ(symlink("a.mov", QFile::encodeName(folder.path("roll/link"))), 0);
    ASSERT_EQ(symlink("roll", QFile::encodeName(folder.path("way"))), 0);
    // Links in the folders on the way are followed, but the last part is not: the link itself goes
    // to the trash and a.mov stays for the next move.
    Trash::move(folder.path("way/link"));
    Trash::move(folder.path("way/a.mov"));
    const QString trash = Host::dataFolder() + "/Trash";
    // Here the note holds the absolute path, with the linked folder resolved to roll. It is
    // compared without encoding, which works only while the temporary path has no characters to
    // encode.
    EXPECT_EQ(notePath(trash + "/info/a.mov.trashinfo"), "Path=" + folder.path("roll/a.mov"));
    EXPECT_TRUE(QFileInfo(trash + "/files/link").isSymLink());
    // The file is already gone. The failed move must not leave a note behind, so the count below
    // stays at two.
    EXPECT_THROW(Trash::move(folder.path("roll/a.mov")), TMError);
    EXPECT_EQ(QDir(trash + "/info").entryList(QDir::Files).size(), 2);
}
