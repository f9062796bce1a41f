// A new version takes the place of the running program.
#include <gtest/gtest.h>
#include <signal.h>

#include <QDir>
#include <QFileInfo>

#include "DrivenApp.h"
#include "Kit/DesktopNotices.h"
#include "Kit/Eventually.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"
#include "Kit/TestReleases.h"
#include "Platform/Preferences.h"

namespace {

// The first release is installed, and the next one published.
class UpdateRoadTests : public testing::Test {
protected:
    // The order matters. The server address is flushed before a test starts the program, because
    // that is another process and can't see what this one still holds in memory. Release 1 is made
    // before setProgram() and release 2 after it, so the two releases carry different programs.
    // Only the first is unpacked into "apps"; the second has to arrive by the update.
    UpdateRoadTests() {
        Preferences::set(u"account.server"_s, server.url().toString());
        Preferences::flush();
        TestReleases::unpack(releases.make(1), releases.folder.path(u"apps"_s));
        releases.setProgram(QStringLiteral(TEST_BIN_DIR "/NextDrivenApp"));
        releases.make(2);
    }
    // A test that succeeds leaves the new version running, so it is ended here and its end
    // awaited. The condition matters: processOf() gives 0 when nothing runs, and kill() with 0
    // would signal the process group of the tests themselves.
    ~UpdateRoadTests() override {
        if (const pid_t next = processOf(program)) kill(next, SIGTERM);
        EXPECT_TRUE(eventually([&] { return processOf(program) == 0; }));
    }

    // The process that runs a program; 0 when there is none.
    static pid_t processOf(const QString& program) {
        // The link /proc/<number>/exe names the file that a process runs. Entries that are no
        // process have no such link or another target, and don't match.
        for (const QString& process : QDir(u"/proc"_s).entryList(QDir::Dirs))
            if (QFileInfo(u"/proc/%1/exe"_s.arg(process)).symLinkTarget() == program) return process.toInt();
        return 0;
    }
    // Whether a script waits for the end of this test's program. It does so for a minute at most.
    static bool scriptWaits() {
        const QStringList processes = QDir(u"/proc"_s).entryList(QDir::Dirs);
        // Both facts have to hold for the same process. The command line finds an update script,
        // the environment tells whether it belongs to this test's folder and not to another test
        // that runs at the same time. A process that ends during the search can't be opened and
        // counts as no match.
        return std::ranges::any_of(processes, [](const QString& process) {
            const auto says = [&](const QString& fact, const QByteArray& text) {
                QFile file(u"/proc/%1/%2"_s.arg(process, fact));
                return file.open(QIODevice::ReadOnly) && file.readAll().contains(text);
            };
            return says(u"cmdline"_s, "/tallowmere-update-") &&
                   says(u"environ"_s, "TEST_FOLDER=" + TestFolder::path().toUtf8());
        });
    }
    // Call it after the old program has ended: both versions run from the same path, so
    // processOf() can't tell them apart. The wait also protects the last() calls below, which need
    // a list that is not empty. A failed ASSERT leaves this method, not the test that called it.
    void expectTheNextVersion() const {
        ASSERT_TRUE(eventually([&] { return !notices.all().isEmpty(); }, std::chrono::seconds(60)));
        EXPECT_EQ(notices.all().last().title, u"Vasterline is up to date"_s);
        EXPECT_TRUE(notices.all().last().body.startsWith(u"Version 1.1 is running."_s));
        EXPECT_GT(processOf(program), 0);
    }

    const DesktopNotices notices;
    // Members are made in the order of their declaration: the releases need the server, and the
    // program's path needs the folder of the releases.
    AccountServer server;
    TestReleases releases{server, DrivenApp::program()};
    const QString program = releases.folder.path(u"apps/Vasterline.app/Vasterline"_s);
};

}  // namespace

// A macro and not a function, so that a failed ASSERT_TRUE ends the test itself. It expects a
// variable named app and leaves the last semicolon to the caller.
#define LOADS_THE_UPDATE()             \
    ASSERT_TRUE(app.press("Alt+H"));   \
    CLICKS("Check for Updates …");     \
    SEES("Software Update Available"); \
    CLICKS("Update Now")

TEST_F(UpdateRoadTests, ASignedReleaseReplacesTheProgram) {
    DrivenApp app(program);
    SEES("Create a project first.");
    LOADS_THE_UPDATE();
    CLICKS("Restart and Install");
    ASSERT_TRUE(app.hasEnded());
    expectTheNextVersion();
}

// Two rounds with unsaved edits: first the restart is refused and the program quits later in the
// ordinary way, which must install nothing. Then the same question is answered with "Quit anyway",
// and the update has to go through.
TEST_F(UpdateRoadTests, InstallsHoweverLateSomebodyAgreesToQuit) {
    DrivenApp app(program);
    SEES("Create a project first.");
    ASSERT_TRUE(app.press("Ctrl+2"));
    ASSERT_TRUE(app.createProject("Film")) << app.texts().toStdString();
    const auto edit = [&] { return app.click("Production") && app.type("Nord") && app.shows("Not saved"); };
    ASSERT_TRUE(edit()) << app.texts().toStdString();
    LOADS_THE_UPDATE();
    CLICKS("Restart and Install");
    SEES("The project “Film” is not saved.");
    // The question is still open. A script that started now could run out of its minute before
    // somebody answers.
    EXPECT_FALSE(scriptWaits());

    // Whoever stays quits like on any day.
    CLICKS("Keep running");
    ASSERT_TRUE(app.press("Ctrl+Q"));
    SEES("The project “Film” is not saved.");
    CLICKS("Quit anyway");
    ASSERT_TRUE(app.hasEnded());
    EXPECT_FALSE(scriptWaits());
    app.start();

    SEES("Connect two destination drives");
    // An update that was called off is no failed one, so the next start has nothing to report.
    EXPECT_FALSE(app.texts().contains("was not installed"));
    ASSERT_TRUE(app.press("Ctrl+2"));
    ASSERT_TRUE(edit()) << app.texts().toStdString();
    LOADS_THE_UPDATE();
    CLICKS("Restart and Install");
    SEES("The project “Film” is not saved.");
    EXPECT_FALSE(scriptWaits());
    CLICKS("Quit anyway");
    ASSERT_TRUE(app.hasEnded());
    expectTheNextVersion();
}

TEST_F(UpdateRoadTests, GoesOnWhenTheNewVersionCantBePutInPlace) {
    const QString temporary = releases.folder.path(u"temporary"_s);
    QDir().mkpath(temporary);
    // The program takes its environment along when it starts. The variable is therefore set just
    // around the start and does not stay in the test's own process.
    qputenv("TMPDIR", temporary.toUtf8());
    DrivenApp app(program);
    qunsetenv("TMPDIR");
    SEES("Day close");
    LOADS_THE_UPDATE();
    SEES("Restart and Install");
    // A plain file now stands where the folder was, so whatever is to be created below that path
    // fails with "Not a directory".
    QDir(temporary).removeRecursively();
    TestFiles::write(temporary, "in the way");
    CLICKS("Restart and Install");
    SEES("Not a directory");

    QFile::remove(temporary);
    QDir().mkpath(temporary);
    CLICKS("Retry");
    CLICKS("Restart and Install");
    ASSERT_TRUE(app.hasEnded());
    expectTheNextVersion();
}
