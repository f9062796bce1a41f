/*
 * Takes updates through their whole course: a release is built and published, found by
 * UpdateCheck, downloaded and staged beside the installed application by UpdateInstaller, and put
 * in its place by UpdateSwap once the old process has ended. Staging reports trouble as a TMError,
 * whose text the tests compare. The swap goes on after launchSwap has returned, so its result is
 * read from a file that the restarted program writes. Each staging works on the same folder of
 * applications, so what one step leaves there matters to the next.
 */
#include "Account/UpdateInstaller.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QDir>
#include <QFile>

#include "Account/UpdateSwap.h"
#include "Kit/Command.h"
#include "Kit/Eventually.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestReleases.h"
#include "Platform/Preferences.h"
#include "Support/TimedCall.h"

using namespace std::chrono_literals;

namespace {

// With a small program in the place of the application, of which the first release is installed.
class UpdateInstallerTests : public testing::Test {
protected:
    UpdateInstallerTests() {
        Preferences::set(u"app.language"_s, u"en"_s);
        Preferences::set(u"account.server"_s, server.url().toString());
        unpack(make(1), folder.path(u"apps"_s));
        // The program that the swap starts inherits this variable and reports into the file it
        // names, for which restarted() waits.
        qputenv("VASTERLINE_STARTED", QFile::encodeName(folder.path(u"started"_s)));
    }
    ~UpdateInstallerTests() override {
        qunsetenv("VASTERLINE_STARTED");
        Preferences::remove(u"account.server"_s);
    }

    QString make(int build, const QString& identifier = u"vasterline"_s) {
        return releases.make(build, identifier);
    }
    static void unpack(const QString& release, const QString& folder) {
        TestReleases::unpack(release, folder);
    }

    QString stage(const QString& image) {
        // The installed build is given as 1, so release 1 is not newer and release 2 is.
        return UpdateInstaller::stage(image, installed, u"vasterline"_s, u"1"_s);
    }
    QString failure(const QString& image) {
        try {
            // On success the path of the staged application comes back instead of a message, and
            // the staged folder stays. The caller has to remove it before another refusal is
            // checked.
            return stage(image);
        } catch (const TMError& error) {
            // A refusal must leave nothing behind, not even a hidden folder beside the installed
            // application.
            EXPECT_EQ(QDir(folder.path(u"apps"_s))
                          .entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
                      QStringList{u"Vasterline.app"_s});
            return error.description();
        }
    }

    // As somebody can who has the download server, but not the maker's key.
    QString packedAnew(const QString& release, const std::function<void(const QString& app)>& change,
                       const QStringList& options = {}) {
        // Neither the list of checksums nor its signature is renewed after the change, so the
        // check during staging has to notice it. Both paths are reused, so each call overwrites
        // the archive of the one before.
        const QString work = folder.path(u"changed"_s), packed = folder.path(u"changed.tar"_s);
        QDir(work).removeRecursively();
        unpack(release, work);
        change(work + u"/Vasterline.app"_s);
        // Holes in a file are stored as holes, which keeps the archive small even with a file of
        // 30 GB in it.
        runTool(u"tar"_s, options + QStringList{u"--sparse"_s, u"-cf"_s, packed, u"-C"_s, work, u"."_s});
        return packed;
    }

    // Ends soon after the work has begun to wait for it.
    void whileRunning(const std::function<void(pid_t)>& work) {
        const QString file = folder.path(u"process"_s);
        // The number of an earlier process would otherwise be taken for the new one.
        QFile::remove(file);
        // The shell writes its own process number and lives for another second. It runs in a
        // thread because the work has to happen in the meantime.
        std::thread program([&] { runTool(u"sh"_s, {u"-c"_s, u"echo $$ >%1; sleep 1"_s.arg(file)}); });
        // The file exists before the number is in it, so the line break at its end is awaited as
        // well.
        EXPECT_TRUE(eventually([&] { return QFile::exists(file) && TestFiles::read(file).endsWith('\n'); }));
        work(TestFiles::read(file).trimmed().toInt());
        program.join();
    }
    // What the application said when it was started again: its path and its release.
    QString restarted() {
        const QString file = folder.path(u"started"_s);
        EXPECT_TRUE(eventually([&] { return QFile::exists(file); }));
        const QString told = QString::fromUtf8(TestFiles::read(file));
        // Removed so that the next call waits for a new start and does not read the old report.
        QFile::remove(file);
        return told;
    }

    AccountServer server;
    // The order of these members counts, as they are initialised from top to bottom: the releases
    // need the server, folder refers into the releases, and installed is built from folder.
    TestReleases releases{server, QStringLiteral(TEST_BIN_DIR "/FakeApplication")};
    const TemporaryFolder& folder = releases.folder;
    const QString installed = folder.path(u"apps/Vasterline.app"_s);
};

}  // namespace

TEST_F(UpdateInstallerTests, RenewsTheApplicationWhenItHasQuit) {
    make(2);
    const auto info = UpdateCheck::fetch(u"1.0"_s, u"1"_s).value();
    QString image;
    {
        // The inner block limits the life of the download. Its folder goes with it, so the image
        // must be gone afterwards, while the staged copy lives on without it.
        const auto downloaded = UpdateInstaller::download(info);
        image = downloaded.path;
        // Neither the group nor other users may read the folder of the download.
        EXPECT_EQ(QFile::permissions(downloaded.folder->path()) & (QFile::ReadGroup | QFile::ReadOther), 0);
        const QString staged = stage(image);
        whileRunning([&](pid_t process) {
            UpdateSwap::launchSwap(process, installed, staged, std::nullopt);
            // The old process lives for about a second, so a start within these 300 ms would mean
            // that the swap had not waited.
            std::this_thread::sleep_for(300ms);
            EXPECT_FALSE(QFile::exists(folder.path(u"started"_s))) << "It still runs";
        });
    }
    EXPECT_FALSE(QFile::exists(image));
    const QString told = restarted();
    EXPECT_TRUE(told.startsWith(installed + u"/Vasterline\n"_s)) << told.toStdString();
    EXPECT_TRUE(told.contains(u"\"build\": \"2\""_s)) << told.toStdString();
    // The staged folder has become the application, and no hidden copy of either version is left.
    EXPECT_EQ(QDir(folder.path(u"apps"_s)).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
              QStringList{u"Vasterline.app"_s});
    EXPECT_FALSE(UpdateCheck::fetch(u"1.0"_s, u"2"_s));
}

TEST_F(UpdateInstallerTests, RefusesWhatIsNotNewerNotWholeOrNotFromTheSameMaker) {
    EXPECT_EQ(failure(make(1)), u"The downloaded version is not newer than the installed one."_s);
    EXPECT_EQ(failure(make(2, u"other"_s)), u"The DMG contains another app (other)."_s);
    EXPECT_TRUE(failure(folder.path(u"build/release.json"_s)).startsWith(u"The DMG could not be opened: "_s));

    const QString release = make(2);
    const auto changed = [&](const std::function<void(const QString&)>& change) {
        return failure(packedAnew(release, change));
    };
    const QString damaged = u"The new version's signature is damaged."_s;
    // A changed, an added, a missing and a linked file must all be noticed, and so must an empty
    // list of checksums. The added ones matter because the list does not name them.
    EXPECT_EQ(changed([](const QString& app) { TestFiles::write(app + u"/Vasterline"_s, "#!/bin/sh\n"); }),
              damaged);
    EXPECT_EQ(changed([](const QString& app) { TestFiles::write(app + u"/more"_s, ""); }), damaged);
    EXPECT_EQ(changed([](const QString& app) { QFile::remove(app + u"/SwapHelper"_s); }), damaged);
    EXPECT_EQ(changed([](const QString& app) { QFile::link(u"/bin/sh"_s, app + u"/more"_s); }), damaged);
    EXPECT_EQ(changed([](const QString& app) { TestFiles::write(app + u"/SHA256SUMS"_s, ""); }), damaged);
    EXPECT_EQ(changed([](const QString& app) { QDir(app).removeRecursively(); }),
              u"There is no Vasterline app in the DMG."_s);
    // Packing anew without a change is accepted, so the refusals above come from the changes and
    // not from the packing.
    EXPECT_EQ(changed([](const QString&) {}), folder.path(u"apps/.Vasterline-Update.app"_s));
    QDir(folder.path(u"apps/.Vasterline-Update.app"_s)).removeRecursively();

    // Release 2 was made before this and still comes from the first maker, while release 3 comes
    // from another one.
    releases.changeMaker();
    EXPECT_EQ(failure(make(3)), u"The new version is not signed by the same developer and was discarded."_s);
    // Release 2 has the right maker, but without the signature of the installed application it is
    // refused too, with the advice to install by hand.
    QFile::remove(installed + u"/SHA256SUMS.sig"_s);
    EXPECT_EQ(failure(release),
              u"No write access to %1. Please download in the browser and install by hand."_s.arg(
                  folder.path(u"apps"_s)));
}

TEST_F(UpdateInstallerTests, GivesTheFilesTheirModesWhateverTheArchiveSays) {
    const QString release = make(2);
    // The first mode takes away the right to execute, the second takes every right, and the third
    // adds setuid, setgid and writing for everybody. Folder and programs must still come out as
    // 755 and the data file as 644.
    for (const char* mode : {"a-x", "0", "6777"}) {
        // The staged copy of the round before is still there, so this also shows that staging
        // replaces it.
        const QString staged =
            stage(packedAnew(release, [](const QString&) {}, {u"--mode=%1"_s.arg(QLatin1String(mode))}));
        const auto modeOf = [&](const char* name) {
            return runTool(u"stat"_s, {u"-c"_s, u"%a"_s, staged + QLatin1String(name)}).trimmed();
        };
        for (const char* name : {"", "/Vasterline", "/SwapHelper"}) EXPECT_EQ(modeOf(name), "755") << mode;
        EXPECT_EQ(modeOf("/release.json"), "644") << mode;
    }
}

TEST_F(UpdateInstallerTests, RefusesAReleaseWithoutAProgram) {
    TestFiles::write(folder.path(u"Vasterline"_s), "only a text");
    // make() installs by this script, so the text gets into a release that is properly signed.
    // Only a look at the program itself can refuse it.
    TestFiles::write(
        folder.path(u"build/cmake_install.cmake"_s),
        "file(INSTALL DESTINATION \"${CMAKE_INSTALL_PREFIX}/lib/vasterline\" TYPE PROGRAM FILES \"" +
            folder.path(u"Vasterline"_s).toUtf8() + "\")\n");
    EXPECT_EQ(failure(make(2)), u"There is no Vasterline app in the DMG."_s);
}

// A few kilobytes can unpack to a file that takes minutes to read.
TEST_F(UpdateInstallerTests, ReadsNoFileThatIsNotTheMakers) {
    const QString release = make(2);
    // One name is unknown to the list of checksums, the other is in it, so neither an extra file
    // nor a listed one may be read at this size.
    for (const char* name : {"/more", "/Vasterline"}) {
        const QString image = packedAnew(release, [&](const QString& app) {
            QFile file(app + QLatin1String(name));
            // Growing the file adds a hole and takes hardly any space on the disk.
            EXPECT_TRUE(file.open(QIODevice::ReadWrite) && file.resize(30'000'000'000));
        });
        const auto start = std::chrono::steady_clock::now();
        EXPECT_EQ(failure(image), u"The new version's signature is damaged."_s);
        // Reading 30 GB in 5 seconds would take 6 GB a second, so the refusal has to come before
        // the content is read.
        EXPECT_LT(std::chrono::steady_clock::now() - start, 5s) << name;
    }
}

TEST_F(UpdateInstallerTests, SaysThatTheDiskIsFull) {
    NEEDS_DISKS();
    TestDrive drive;
    const QString there = drive.path(u"apps/Vasterline.app"_s), release = make(2);
    unpack(release, drive.path(u"apps"_s));
    // Filled only after the installed application has been unpacked there, so that it is the
    // staging that runs out of space.
    drive.fillUp(20'000);
    try {
        UpdateInstaller::stage(release, there, u"vasterline"_s, u"1"_s);
        // Reached only if staging succeeds in spite of the full drive.
        ADD_FAILURE();
    } catch (const TMError& error) {
        EXPECT_EQ(error.description(), u"There is no space left in “%1”."_s.arg(drive.path(u"apps"_s)));
    }
}

TEST_F(UpdateInstallerTests, ClearsOnlyWhatIsItsOwn) {
    TestFiles::write(folder.path(u"films/film"_s), "film");
    // Both links have names that staging clears away, but they lead to a folder of the user.
    // Clearing must remove the links and not follow them, or the film would be lost.
    for (const char* name : {"/.Vasterline-Update.app", "/.Vasterline-Update-cut off"})
        QFile::link(folder.path(u"films"_s), folder.path(u"apps"_s) + QLatin1String(name));
    const QString staged = stage(make(2));
    EXPECT_TRUE(QFile::exists(folder.path(u"films/film"_s)));
    EXPECT_EQ(QDir(folder.path(u"apps"_s)).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
              (QStringList{u".Vasterline-Update.app"_s, u"Vasterline.app"_s}));
    // Had the link stayed, the new version would have been unpacked among the films.
    EXPECT_FALSE(QFileInfo(staged).isSymLink());
}

TEST_F(UpdateInstallerTests, RefusesAVersionThatWouldNotStartHere) {
    QByteArray program = TestFiles::read(QStringLiteral(TEST_BIN_DIR "/FakeApplication"));
    // Both names fill 15 bytes with their zeros, 14 and 1 here, 13 and 2 in the replacement, so
    // nothing in the program file moves.
    const QByteArray library("libstdc++.so.6\0", 15);
    // Without a match the replacement would do nothing and the program would start as usual.
    EXPECT_TRUE(program.contains(library));
    program.replace(library, QByteArray("libmissing.so\0\0", 15));
    TestFiles::write(folder.path(u"other"_s), program);
    // The altered program is built into a signed release, so its signature holds and the missing
    // library is what stops it.
    TestFiles::write(
        folder.path(u"build/cmake_install.cmake"_s),
        "file(INSTALL DESTINATION \"${CMAKE_INSTALL_PREFIX}/lib/vasterline\" TYPE PROGRAM FILES \"" +
            folder.path(u"other"_s).toUtf8() + "\")\n");
    const QString told = failure(make(2));
    EXPECT_TRUE(told.startsWith(u"The new version does not run on this system: libmissing.so"_s))
        << told.toStdString();
}

TEST_F(UpdateInstallerTests, ChecksDownloads) {
    make(2);
    const auto good = UpdateCheck::fetch(u"1.0"_s, u"1"_s).value();
    const auto told = [&](const std::function<void(UpdateCheck::Info&)>& change) {
        // Each case changes a copy of the good answer, and an empty text means that the download
        // succeeded.
        UpdateCheck::Info info = good;
        change(info);
        try {
            UpdateInstaller::download(info);
            return QString();
        } catch (const TMError& error) {
            return error.description();
        }
    };
    // The size may be missing, but if it is given it has to fit exactly: one byte more makes the
    // download incomplete, one byte less makes it too large.
    EXPECT_EQ(told([](auto& info) { info.size.reset(); }), QString());
    EXPECT_EQ(told([](auto& info) { ++*info.size; }), u"The download is incomplete."_s);
    EXPECT_EQ(told([](auto& info) { --*info.size; }), u"The answer is too large."_s);
    // 64 digits have the right form and fail only in the comparison, while 63 count as no checksum
    // at all.
    EXPECT_EQ(told([](auto& info) { info.sha256 = QString(64, u'0'); }),
              u"The download does not match its checksum and was discarded."_s);
    EXPECT_EQ(told([](auto& info) { info.sha256->chop(1); }),
              u"The download page gives no checksum. Please download in the browser."_s);
    // An address on another host is refused as such, while a wrong path on the right server fails
    // with its answer.
    EXPECT_EQ(told([](auto& info) { info.url = u"https://example.com/x"_s; }), u"URL"_s);
    EXPECT_EQ(told([](auto& info) { info.url += u"x"_s; }), u"HTTP"_s);
}

TEST_F(UpdateInstallerTests, MovesToThePresentName) {
    const QString legacy = folder.path(u"apps/Tallowmere.app"_s);
    EXPECT_EQ(UpdateSwap::installTarget(installed), installed);
    EXPECT_TRUE(QDir().rename(installed, legacy));
    // The old name leads to the present one only while nothing else has that name, as the end of
    // this test shows.
    EXPECT_EQ(UpdateSwap::installTarget(legacy), installed);

    // With the new version.
    QString staged = UpdateInstaller::stage(make(2), legacy, u"vasterline"_s, u"1"_s);
    // The last argument is the name that the application gets in the swap. With nullopt, as in
    // other tests, it keeps the one it has.
    whileRunning([&](pid_t process) { UpdateSwap::launchSwap(process, legacy, staged, installed); });
    EXPECT_TRUE(restarted().startsWith(installed + u'/'));
    EXPECT_FALSE(QFile::exists(legacy));

    // Without one.
    EXPECT_TRUE(QDir().rename(installed, legacy));
    whileRunning([&](pid_t process) { EXPECT_TRUE(UpdateSwap::scheduleRenameOnQuit(process, legacy)); });
    EXPECT_TRUE(eventually([&] { return QFile::exists(installed) && !QFile::exists(legacy); }));
    // An application that already has the present name needs no renaming, so nothing is scheduled.
    EXPECT_FALSE(UpdateSwap::scheduleRenameOnQuit(1, installed));

    // Something has the name by then: it stays, and so does the old name.
    EXPECT_TRUE(QDir().rename(installed, legacy));
    staged = UpdateInstaller::stage(make(3), legacy, u"vasterline"_s, u"2"_s);
    whileRunning([&](pid_t process) {
        UpdateSwap::launchSwap(process, legacy, staged, installed);
        // The name was free when the swap was launched and is taken while the old process still
        // runs, so the script has to look again at the end.
        QDir().mkdir(installed);
    });
    const QString told = restarted();
    EXPECT_TRUE(told.startsWith(legacy + u'/') && told.contains(u"\"3\"")) << told.toStdString();
    EXPECT_TRUE(QDir(installed).isEmpty());
    EXPECT_EQ(UpdateSwap::installTarget(legacy), legacy);
}

TEST_F(UpdateInstallerTests, TheOldVersionStartsWhenTheSwapFails) {
    whileRunning([&](pid_t process) {
        // Nothing exists at this path, so the new version cannot be moved in and the old one has
        // to start again. The apostrophe and the space would also break a script that did not
        // quote its paths.
        UpdateSwap::launchSwap(process, installed, folder.path(u"apps/Bob's update"_s), std::nullopt);
    });
    const QString told = restarted();
    EXPECT_TRUE(told.startsWith(installed + u'/') && told.contains(u"\"build\": \"1\""))
        << told.toStdString();
}

TEST_F(UpdateInstallerTests, DoesNotWaitForAProcessThatOnlyTheSystemKeeps) {
    // A child that has ended but was not waited for keeps its process number, so a mere look at
    // whether the number exists would wait for it without end.
    const pid_t ended = fork();
    // Ends the child at once, without running the exit handlers and destructors of the test
    // program a second time.
    if (ended == 0) _exit(0);
    ASSERT_GT(ended, 0);
    UpdateSwap::launchSwap(ended, installed, stage(make(2)), std::nullopt);
    EXPECT_TRUE(restarted().contains(u"\"build\": \"2\""));
    // Collected only after the restart, so the child was in the system's list during the whole
    // swap.
    waitpid(ended, nullptr, 0);
}

// It is gone from the system's list between two looks of the script.
TEST_F(UpdateInstallerTests, InstallsWhenTheProcessVanishesMeanwhile) {
    const QString slow = folder.path(u"slow/grep"_s);
    // This grep waits 0.4 seconds, drops its own folder from the front of PATH and hands over to
    // the usual one. That stretches the time between two looks of the script.
    TestFiles::write(slow, "#!/bin/sh\nsleep 0.4\nPATH=${PATH#*:} exec grep \"$@\"\n");
    QFile::setPermissions(slow, QFile::ReadOwner | QFile::ExeOwner);
    // Staged before PATH changes, so that the slow grep affects only the swap.
    const QString staged = stage(make(2));
    const pid_t ended = fork();
    if (ended == 0) _exit(0);
    ASSERT_GT(ended, 0);
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", folder.path(u"slow:"_s).toUtf8() + path);
    UpdateSwap::launchSwap(ended, installed, staged, std::nullopt);
    // The script got its environment when it was launched, so PATH can be put back at once.
    qputenv("PATH", path);
    std::this_thread::sleep_for(600ms);
    // Collecting the child takes its number out of the list while the slowed script is at work.
    waitpid(ended, nullptr, 0);
    EXPECT_TRUE(restarted().contains(u"\"build\": \"2\""));
}
