/*
 * Checks that JSONStore does not lose data without saying so: each save keeps the previous version
 * as a backup, and a load falls back to it. A file that cannot be read is kept under another name,
 * and the loss is remembered. That memory belongs to the process and survives from one test to the
 * next, so tests reset it or compare it with its earlier value. The last tests cover the lock on
 * the support folder and the size of the log.
 */
#include "Files/JSONStore.h"

#include <gtest/gtest.h>
#include <sys/fsuid.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <csignal>

#include "Files/AppLog.h"
#include "Files/AppPaths.h"
#include "Files/SaveProblems.h"
#include "Files/SupportLock.h"
#include "Support/LText.h"

namespace {

class JSONStoreTest : public testing::Test {
protected:
    QTemporaryDir folder;
    QString path(const QString& name) const { return folder.filePath(name); }
    void put(const QString& name, const QByteArray& content) {
        QFile file(path(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }
    // Gives "(none)" for a file that cannot be opened, which tells it from an empty one.
    QByteArray get(const QString& name) {
        QFile file(path(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("(none)");
    }
    QStringList names() { return QDir(folder.path()).entryList(QDir::Files | QDir::Hidden, QDir::Name); }
};

TEST_F(JSONStoreTest, KeepsThePreviousVersion) {
    const QString file = path("new/folder/history.json");
    // The missing folders are made by the save. There is no earlier version yet, hence no backup.
    JSONStore::save(LText{"eins", "one"}, file);
    EXPECT_FALSE(QFile::exists(file + ".bak"));
    JSONStore::save(LText{"zwei", "two"}, file);
    EXPECT_EQ(JSONStore::load<LText>(file).en, "two");
    EXPECT_EQ(JSONStore::load<LText>(file + ".bak").en, "one");
    EXPECT_EQ(QDir(path("new/folder")).entryList(QDir::Files | QDir::Hidden).size(), 2);
}

TEST_F(JSONStoreTest, ADamagedFileIsKeptAndNeverReplacesTheGoodBackup) {
    JSONStore::save(LText{"", "one"}, path("history.json"));
    JSONStore::save(LText{"", "two"}, path("history.json"));
    put("history.json", "{\"de\": ");
    // The first load sets the damaged file aside and answers from the backup; the second must give
    // the same answer without setting it aside again.
    EXPECT_EQ(JSONStore::load<LText>(path("history.json")).en, "one");
    EXPECT_EQ(JSONStore::load<LText>(path("history.json")).en, "one");
    EXPECT_FALSE(JSONStore::lost().contains(path("history.json")));
    EXPECT_TRUE(JSONStore::essentialDataLost());  // nobody knows what the newest state said

    const auto aside = QDir(folder.path()).entryList({"history.json.unlesbar-*"}, QDir::Files);
    ASSERT_EQ(aside.size(), 2);  // the damaged file once, with the backup copy beside it
    EXPECT_EQ(get(aside[0]), "{\"de\": ");
    EXPECT_EQ(aside[1], aside[0] + ".bak");
    EXPECT_EQ(JSONStore::unreadable().count(path(aside[0])), 1);

    // The damaged version must not become the backup, so "one" stays there for this save. The next
    // save finds a good file again and moves "three" into the backup.
    JSONStore::save(LText{"", "three"}, path("history.json"));
    EXPECT_EQ(JSONStore::load<LText>(path("history.json.bak")).en, "one");
    JSONStore::save(LText{"", "four"}, path("history.json"));
    EXPECT_EQ(JSONStore::load<LText>(path("history.json.bak")).en, "three");
}

TEST_F(JSONStoreTest, AFullDiskLeavesBothVersions) {
    JSONStore::save(LText{"", "one"}, path("a.json"));
    JSONStore::save(LText{"", "two"}, path("a.json"));
    const auto before = names();
    rlimit old;
    getrlimit(RLIMIT_FSIZE, &old);
    // Writing past the file size limit raises SIGXFSZ, which would end the process. Ignored, it
    // lets the write fail with an error, much as on a full disk.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    const rlimit full{20'000, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    // The text of 100,000 characters cannot fit into the 20,000 bytes allowed, so the save breaks
    // off midway. The list of names below shows that it leaves no partial file.
    EXPECT_THROW(JSONStore::save(LText{QString(100'000, 'x'), ""}, path("a.json")), TMError);
    // Limit and handler apply to the whole process and are put back before anything else is
    // written.
    setrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, handler);
    EXPECT_EQ(JSONStore::load<LText>(path("a.json")).en, "two");
    EXPECT_EQ(JSONStore::load<LText>(path("a.json.bak")).en, "one");
    EXPECT_EQ(names(), before);
}

TEST_F(JSONStoreTest, KnowsAtTheNextStartWhatCouldNotBeSaved) {
    JSONStore::save(LText{"", "one"}, path("seen-cards.json"));
    SaveProblems::report(path("seen-cards.json"), TMError::io("write", ENOSPC));
    EXPECT_TRUE(SaveProblems::concernCards());
    JSONStore::acceptLoss();  // of other tests of this process
    EXPECT_FALSE(JSONStore::onlyUnsavedLost());
    // The file is intact and loads, but a newer state failed to reach the disk, so the loss is
    // reported as one of unsaved data only.
    EXPECT_EQ(JSONStore::load<LText>(path("seen-cards.json")).en, "one");
    EXPECT_TRUE(JSONStore::essentialDataLost());
    EXPECT_TRUE(JSONStore::onlyUnsavedLost());
    SaveProblems::clear(path("seen-cards.json"));
    EXPECT_FALSE(SaveProblems::concernCards());
    EXPECT_EQ(names(), QStringList{"seen-cards.json"});

    JSONStore::save(LText{"", "two"}, path("seen-cards.json"));
    // Now a stored version is damaged as well, and the milder verdict no longer holds.
    put("seen-cards.json", "{");  // that is worse
    EXPECT_EQ(JSONStore::load<LText>(path("seen-cards.json")).en, "one");
    EXPECT_FALSE(JSONStore::onlyUnsavedLost());
}

// A store that does not exist is not lost, even with a useless backup beside it. One that exists
// but cannot be read is, and its name decides whether the loss is essential: job.json is not,
// projects.json is.
TEST_F(JSONStoreTest, OnlyALostStoreIsLost) {
    const bool before = JSONStore::essentialDataLost();  // by another test of this process
    EXPECT_THROW(JSONStore::load<LText>(path("none.json")), TMError);
    put("other.json.bak", "{}");
    EXPECT_THROW(JSONStore::load<LText>(path("other.json")), TMError);
    put("job.json", "{}");
    EXPECT_THROW(JSONStore::load<LText>(path("job.json")), TMError);
    EXPECT_TRUE(JSONStore::lost().contains(path("job.json")));
    EXPECT_EQ(JSONStore::essentialDataLost(), before);

    // Valid JSON, but a list where an object is expected, which counts as unreadable too.
    put("projects.json", "[]");
    EXPECT_THROW(JSONStore::load<LText>(path("projects.json")), TMError);
    EXPECT_TRUE(JSONStore::essentialDataLost());
}

// A file that could not even be read may be good all the same.
TEST_F(JSONStoreTest, ASaveNeverDestroysWhatCouldNotBeLoaded) {
    put("history.json", "{\"de\": \"\", \"en\": \"one\"}");
    chmod(path("history.json").toUtf8(), 0);
    // The other user must still be able to rename and create files here, or the save would fail
    // for the wrong reason.
    chmod(folder.path().toUtf8(), 0777);
    // Changes the user for file access only, so the process stays root and can switch back.
    // Without root the call has no effect, but mode 0 then shuts out the owner as well.
    setfsuid(65534);  // root may read everything, nobody may not
    EXPECT_THROW(JSONStore::load<LText>(path("history.json")), TMError);
    JSONStore::save(LText{"", "two"}, path("history.json"));
    setfsuid(geteuid());
    // No load has noticed the damage, so the save itself must look at the old file before it
    // replaces it.
    put("other.json", "damaged, and never loaded");
    JSONStore::save(LText{"", "two"}, path("other.json"));
    for (const char* name : {"history.json", "other.json"}) {
        EXPECT_EQ(JSONStore::load<LText>(path(name)).en, "two");
        EXPECT_EQ(QDir(folder.path()).entryList({QString(name) + ".unlesbar-*"}, QDir::Files).size(), 1);
    }
}

TEST_F(JSONStoreTest, AStoreMayLieBehindALink) {
    QDir(folder.path()).mkdir("elsewhere");
    JSONStore::save(LText{"", "one"}, path("elsewhere/kept.json"));
    // The link target is relative, so it breaks when the folder it names is renamed below.
    ASSERT_TRUE(QFile::link("elsewhere/kept.json", path("history.json")));
    EXPECT_EQ(JSONStore::load<LText>(path("history.json")).en, "one");
    // The save must write through the link. Replacing the link by a file would leave the real
    // store at its old state.
    JSONStore::save(LText{"", "two"}, path("history.json"));
    EXPECT_TRUE(QFileInfo(path("history.json")).isSymLink());
    EXPECT_EQ(JSONStore::load<LText>(path("elsewhere/kept.json")).en, "two");

    // The drive is away: nothing is made in its place.
    ASSERT_TRUE(QDir().rename(path("elsewhere"), path("away")));
    EXPECT_ANY_THROW(JSONStore::load<LText>(path("history.json")));
    EXPECT_TRUE(JSONStore::lost().contains(path("history.json")));
    // The save must fail rather than create the missing folder, or a second store would grow where
    // the drive belongs.
    EXPECT_ANY_THROW(JSONStore::save(LText{"", "three"}, path("history.json")));
    EXPECT_FALSE(QFile::exists(path("elsewhere")));
}

// The three calls normally fall within one second, so a name made from the time alone would let a
// later file overwrite an earlier one.
TEST_F(JSONStoreTest, TwoDamagedVersionsOfOneSecondAreBothKept) {
    for (const char* content : {"1", "2", "3"}) {
        put("x.json", content);
        JSONStore::keepAside(path("x.json"));
    }
    EXPECT_EQ(QDir(folder.path()).entryList({"x.json.unlesbar-*"}, QDir::Files).size(), 3);
}

TEST_F(JSONStoreTest, OneProcessOwnsTheSupportFolder) {
    SupportLock first, second;
    EXPECT_TRUE(first.take(folder.path()));
    EXPECT_FALSE(second.take(folder.path()));
    // A folder that is missing is an error, unlike a lock that somebody else holds, which gives
    // false.
    EXPECT_THROW(second.take(folder.path() + "/missing"), TMError);
}

TEST_F(JSONStoreTest, TheLogStaysSmall) {
    AppPaths::setOverride(folder.path());
    put("vasterline.log", QByteArray(1'048'576, 'x'));
    AppLog::write("one\ntwo");
    AppLog::write("three");
    AppLog::flush();
    AppPaths::setOverride(std::nullopt);
    // The first message still goes into the full log, which is then put away; the second starts a
    // new one. A line has 19 characters, two spaces, the text and a line break: 29 for "one two",
    // whose own line break became a space, and 27 for "three".
    EXPECT_EQ(get("vasterline-old.log").size(), 1'048'576 + 29);
    EXPECT_TRUE(get("vasterline-old.log").endsWith("  one two\n"));
    EXPECT_EQ(get("vasterline.log").size(), 27);
}

}  // namespace
