/*
 * Builds real trees of files in a temporary folder, scans them and checks the lists that come
 * back; where paths are compared, their order counts too. The fixture makes names from raw bytes
 * with POSIX calls, since some of them are not valid text. A test writes its tree first and scans
 * after that, as the result is a picture of that moment. The last test does without the fixture
 * and reads a drive that fails on demand.
 */
#include "Scan/FileScanner.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QTemporaryDir>
#include <filesystem>

#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"

namespace {

class FileScannerTests : public testing::Test {
protected:
    // Qt leaves names behind that are not text.
    ~FileScannerTests() override { std::filesystem::remove_all(folder.path().toStdString()); }

    // Makes missing parents first and ignores what mkdir returns, because a parent may be there
    // from an earlier call. A failed assertion ends this helper but not the test that called it.
    void write(const QByteArray& name, const QByteArray& content = "x") {
        const QByteArray path = root() + '/' + name;
        // The search starts behind the slash that follows the root: a/b/c makes root/a and then
        // root/a/b, and a name without a slash makes nothing.
        for (auto slash = path.indexOf('/', root().size() + 1); slash > 0;
             slash = path.indexOf('/', slash + 1))
            mkdir(path.left(slash), 0755);
        const int fd = open(path, O_CREAT | O_WRONLY, 0644);
        ASSERT_GE(fd, 0) << path.toStdString();
        ASSERT_EQ(::write(fd, content.data(), size_t(content.size())), content.size());
        close(fd);
    }
    void makeFolder(const QByteArray& name) { ASSERT_EQ(mkdir(root() + '/' + name, 0755), 0); }
    void link(const QByteArray& target, const QByteArray& name) {
        ASSERT_EQ(symlink(target, root() + '/' + name), 0);
    }
    QByteArray root() const { return QFile::encodeName(folder.path()); }

    ScanResult scan() const { return FileScanner().scan(folder.path()); }
    static QList<QString> paths(const ScanResult& result) {
        QList<QString> paths;
        for (const ScannedFile& file : result.files) paths << file.relativePath;
        return paths;
    }

    QTemporaryDir folder;
};

}  // namespace

TEST_F(FileScannerTests, ListsInByteOrderWithEachFoldersContentBehindIt) {
    write("a/z.mov");
    write("a/.hidden");
    write("a.txt");
    write("C");
    write("B", "12345");
    makeFolder("empty");
    const ScanResult result = FileScanner().scan(folder.path() + "/a/../");
    EXPECT_EQ(result.root, folder.path());
    // A folder's content stands where its name sorts: a comes before a.txt, so a/z.mov does too,
    // although '.' is lower than '/' when whole paths are compared.
    EXPECT_EQ(paths(result), (QList<QString>{"B", "C", "a/.hidden", "a/z.mov", "a.txt"}));
    EXPECT_EQ(result.directories, (QList<QString>{"a", "empty"}));
    // 5 bytes in B and 1 in each of the other four files.
    EXPECT_EQ(result.totalBytes(), 9u);

    struct stat status {};
    ASSERT_EQ(stat(root() + "/B", &status), 0);
    const ScannedFile& file = result.files[0];
    EXPECT_EQ(file.inode, status.st_ino);
    // The fraction of the second has to survive the scan, as the values are compared without a
    // tolerance.
    EXPECT_EQ(secondsSince1970(file.modificationDate),
              double(status.st_mtim.tv_sec) + status.st_mtim.tv_nsec / 1e9);
    ASSERT_TRUE(file.creationDate);
    EXPECT_LE(*file.creationDate, file.modificationDate);
}

TEST_F(FileScannerTests, LeavesSystemFilesAndHashListsAside) {
    write(".DS_Store");
    write(".Trashes/clip.mov");
    write("._clip.mov");
    write("lost+found/1");
    write(".Trash-1000/files/old.mov");
    write("dcim/.clip.mov.tmpart");
    write("dcim/ascmhl/0001.mhl");
    write("ascmhl");
    write(".Trash-notes");
    const ScanResult result = scan();
    EXPECT_EQ(result.skipped, (QList<QString>{".DS_Store", ".Trash-1000", ".Trashes", "._clip.mov",
                                              "dcim/.clip.mov.tmpart", "lost+found"}));
    // The folder ascmhl is in none of the lists, not even among the skipped, while a plain file of
    // that name is listed.
    EXPECT_EQ(paths(result), (QList<QString>{".Trash-notes", "ascmhl"}));
    EXPECT_EQ(result.directories, (QList<QString>{"dcim"}));
}

TEST_F(FileScannerTests, FollowsNoLinksAndOpensNoPipes) {
    write("real/clip.mov");
    link("real", "folder");
    link("/", "outside");
    link("gone", "broken");
    // Opening a pipe to read waits for a writer, and none comes here, so a scanner that opened it
    // would hang.
    ASSERT_EQ(mkfifo(root() + "/pipe", 0644), 0);
    const ScanResult result = scan();
    EXPECT_EQ(result.symlinks, (QList<QString>{"broken", "folder", "outside"}));
    EXPECT_EQ(result.skipped, (QList<QString>{"pipe"}));
    EXPECT_EQ(paths(result), (QList<QString>{"real/clip.mov"}));
}

TEST_F(FileScannerTests, ReportsEverythingItCannotRead) {
    const ScanResult missing = FileScanner().scan(folder.path() + "/missing");
    EXPECT_EQ(missing.root, folder.path() + "/missing");
    EXPECT_EQ(missing.unreadable, (QList<QString>{"."}));
    EXPECT_EQ(FileScanner().scan("").unreadable, (QList<QString>{"."}));

    write("clip\xff.mov");  // not UTF-8
    write("roll\xc3/clip.mov");
    write(
        "\xef\xbb\xbf"
        "bom.mov");  // loses its first character on the way through a text
    write("good.mov");
    const ScanResult result = scan();
    // One each for the clip, the folder and the bom file. The clip inside the folder adds none,
    // and the folder is not among the directories.
    EXPECT_EQ(result.unreadable.size(), 3);
    EXPECT_EQ(paths(result), (QList<QString>{"good.mov"}));
    EXPECT_TRUE(result.directories.isEmpty());
}

TEST_F(FileScannerTests, AFolderThatCannotBeOpenedIsListedAndUnreadable) {
    write("closed/clip.mov");
    write("open/clip.mov");
    ASSERT_EQ(chmod(root() + "/closed", 0), 0);
    // A QTemporaryDir is private to its owner, so the other user below could not even enter it.
    ASSERT_EQ(chmod(root(), 0755), 0);
    const uid_t user = geteuid();
    ASSERT_EQ(seteuid(user == 0 ? 65534 : user), 0);  // root could open every folder
    const ScanResult result = scan();
    // Comes before the checks, so that none of them can end the test while the process still runs
    // as the other user.
    ASSERT_EQ(seteuid(user), 0);
    // An ordinary user could not empty the folder in the destructor without this.
    chmod(root() + "/closed", 0755);
    EXPECT_EQ(result.directories, (QList<QString>{"closed", "open"}));
    EXPECT_EQ(result.unreadable, (QList<QString>{"closed"}));
    EXPECT_EQ(paths(result), (QList<QString>{"open/clip.mov"}));
}

TEST_F(FileScannerTests, EndsWellInATreeWithoutABottom) {
    QByteArray path;
    for (int level = 0; level < 160; ++level) {
        write(path + "f");
        path += "d/";
    }
    const ScanResult result = scan();
    EXPECT_GT(result.files.size(), 100);
    // A level that is read gives one file and one folder. Without a limit there would be 160 files
    // but 159 folders.
    EXPECT_EQ(result.files.size(), result.directories.size());
    EXPECT_EQ(result.unreadable.size(), 2);  // the first file and the first folder that lie too deep
}

TEST(FileScanner, TellsWhenTheListOfAFolderBreaksOff) {
    NEEDS_DISKS();
    TestDrive card({.name = "CARD", .faulty = true});
    QList<TestFile> files;
    for (int i = 100; i < 500; ++i) files << TestFile{u"DCIM/A001C%1.MOV"_s.arg(i)};
    TestFiles::make(card.path(), files);
    card.eject();  // with everything that the system remembers of it
    card.connect();
    // The name lies in the middle of the 400, so the list breaks off on the way and not at its
    // start.
    card.faults().strike(Fault::Fail, Transfer::Read, "A001C300.MOV");
    const ScanResult result = FileScanner().scan(card.path());
    EXPECT_LT(result.files.size(), files.size());
    EXPECT_EQ(result.unreadable, (QList<QString>{"DCIM"}));
}
