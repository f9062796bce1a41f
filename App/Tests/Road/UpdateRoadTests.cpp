// A new version takes the place of the running program.
#include <gtest/gtest.h>
#include <signal.h>

#include <QDir>
#include <QFileInfo>

#include "DrivenApp.h"
#include "Kit/DesktopNotices.h"
#include "Kit/Eventually.h"
#include "Kit/TestReleases.h"
#include "Platform/Preferences.h"

namespace {

// The process that runs a program; 0 when there is none.
pid_t processOf(const QString& program) {
    for (const QString& process : QDir(u"/proc"_s).entryList(QDir::Dirs))
        if (QFileInfo(u"/proc/%1/exe"_s.arg(process)).symLinkTarget() == program) return process.toInt();
    return 0;
}

}  // namespace

TEST(Road, ASignedReleaseReplacesTheProgram) {
    const DesktopNotices notices;
    AccountServer server;
    Preferences::set(u"account.server"_s, server.url().toString());
    Preferences::flush();
    TestReleases releases(server, DrivenApp::program());
    const QString folder = releases.folder.path(u"apps"_s),
                  program = folder + u"/Vasterline.app/Vasterline"_s;
    TestReleases::unpack(releases.make(1), folder);
    releases.setProgram(QStringLiteral(TEST_BIN_DIR "/NextDrivenApp"));
    releases.make(2);

    DrivenApp app(program);
    SEES("Create a project first.");
    ASSERT_TRUE(app.press("Alt+H"));
    CLICKS("Check for Updates …");
    SEES("Software Update Available");
    CLICKS("Update Now");
    CLICKS("Restart and Install");
    ASSERT_TRUE(app.hasEnded());
    ASSERT_TRUE(eventually([&] { return !notices.all().isEmpty(); }, std::chrono::seconds(60)));
    EXPECT_EQ(notices.all().last().title, u"Vasterline is up to date"_s);
    EXPECT_TRUE(notices.all().last().body.startsWith(u"Version 1.1 is running."_s));

    const pid_t next = processOf(program);
    ASSERT_GT(next, 0);
    kill(next, SIGTERM);
    EXPECT_TRUE(eventually([&] { return processOf(program) == 0; }));
}
