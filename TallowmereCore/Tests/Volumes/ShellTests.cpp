/*
 * Runs real commands through Shell::run and checks its result: status, output and error text. The
 * status is the exit code or signal number, or negative when the run itself ended it: -1 not
 * started, -2 out of time, -3 stopped by the reader, -4 cancelled. In the endings by force the
 * tests also look at the clock, and two of them at /proc, to see that no process stays behind.
 */
#include "Volumes/Shell.h"

#include <gtest/gtest.h>

#include <QFileInfo>

#include <chrono>
#include <stdexcept>

#include "Files/RawIO.h"
#include "Kit/Eventually.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Platform/FileIO.h"

namespace {

Shell::Result sh(const char* script, const std::optional<QByteArray>& input = std::nullopt,
                 double timeout = 30) {
    return Shell::run("/bin/sh", {"-c", script}, input, timeout);
}

TEST(Shell, GivesOutputOnlyForSuccess) {
    const auto good = sh("printf out; printf err >&2");
    EXPECT_EQ(good.status, 0);
    EXPECT_EQ(good.output, "out");
    EXPECT_EQ(good.error, "err");
    EXPECT_EQ(sh("true").output, "");
    const auto bad = sh("echo out; echo why >&2; exit 3");
    EXPECT_EQ(bad.status, 3);
    // What a failed command wrote before it failed is withheld, so nobody takes half an output for
    // a whole one.
    EXPECT_FALSE(bad.output);
    EXPECT_EQ(bad.error, "why\n");
    EXPECT_EQ(sh("kill -9 $$").status, 9);
    EXPECT_EQ(Shell::run("/nothing/there", {}, std::nullopt, 5).status, -1);
    EXPECT_FALSE(Shell::run("/etc/hostname", {}, std::nullopt, 5).error.isEmpty());
}

TEST(Shell, FeedsLargeInputWhileItReads) {
    const QByteArray input(5'000'000, 'x');
    // Far more than a pipe holds. If all the input were written before reading, cat would block on
    // its full output and both sides would wait forever.
    EXPECT_EQ(sh("cat", input).output, input);
    // head ends early and closes its input, and the failed write that follows must not spoil the
    // result.
    EXPECT_EQ(sh("head -c 3", input).output, "xxx");  // leaves the rest unread
    EXPECT_EQ(sh("cat", QByteArray()).output, "");
}

TEST(Shell, NeverWaitsLongerThanItsLimit) {
    // Each script defeats a simpler way of waiting: closed outputs look like an end, a trapped
    // TERM needs a harder signal, yes never stops writing, and a background child keeps the pipe
    // open after the shell has gone.
    for (const char* script : {"sleep 60", "exec >&- 2>&-; sleep 60",
                               "trap '' TERM; while :; do sleep 1; done", "yes", "sleep 60 & exit 0"}) {
        const auto start = std::chrono::steady_clock::now();
        const auto result = sh(script, QByteArray(1'000'000, 'x'), 1.5);
        EXPECT_EQ(result.status, -2) << script;
        // The limit of 1.5 is cut to whole seconds in the text.
        EXPECT_EQ(result.error, "timeout after 1 s: /bin/sh -c " + QString(script));
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20)) << script;
    }
}

TEST(Shell, AReaderTakesTheOutputAsItComes) {
    QByteArray taken;
    const auto read = [&](QByteArray& output) {
        taken += output;
        // The reader owns what it is given: what it clears here must not be handed over again with
        // the next piece.
        output.clear();
        return !taken.contains("enough");
    };
    const auto start = std::chrono::steady_clock::now();
    const auto stopped =
        Shell::run("/bin/sh", {"-c", "echo first; sleep 0.1; echo enough; sleep 60"}, std::nullopt, 50, read);
    EXPECT_EQ(stopped.status, -3);
    EXPECT_EQ(taken, "first\nenough\n");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30));

    taken.clear();
    EXPECT_EQ(Shell::run("/bin/sh", {"-c", "echo all"}, std::nullopt, 30, read).status, 0);
    EXPECT_EQ(taken, "all\n");

    QByteArray process;
    const auto fail = [&](QByteArray& output) -> bool {
        process = output.trimmed();
        throw std::runtime_error("not what was expected");
    };
    // exec keeps the process number, so the number printed by the shell is also that of sleep.
    EXPECT_THROW(Shell::run("/bin/sh", {"-c", "echo $$; exec sleep 60"}, std::nullopt, 50, fail),
                 std::runtime_error);
    // A process that has ended but was not waited for still has its folder in /proc, so this
    // proves both.
    EXPECT_TRUE(eventually([&] { return !QFileInfo::exists("/proc/" + process); })) << "ended and reaped";
}

TEST(Shell, ACancelEndsTheCommandAtOnce) {
    CancelToken cancel;
    QByteArray process;
    const auto cancelWhenStarted = [&](QByteArray& output) {
        process = output.trimmed();
        cancel.cancel();
        // Returning true keeps the reader from stopping the run itself, which would give -3
        // instead of -4.
        return true;
    };
    const auto start = std::chrono::steady_clock::now();
    const auto result =
        Shell::run("/bin/sh", {"-c", "echo $$; exec sleep 60"}, std::nullopt, 50, cancelWhenStarted, &cancel);
    EXPECT_EQ(result.status, -4);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20));
    EXPECT_TRUE(eventually([&] { return !QFileInfo::exists("/proc/" + process); })) << "ended and reaped";
}

TEST(Shell, ACommandGetsAnOpenFile) {
    const TemporaryFolder folder;
    const RawIO::File file(RawIO::createExclusive(folder.path("new")));
    // Direct writes need aligned blocks, and the eight bytes from echo are none. The command
    // shares the open file, so the change made here holds for it too.
    FileIO::setDirect(file.fd(), false);
    // The command finds the file as its descriptor 3.
    EXPECT_EQ(Shell::run("/bin/sh", {"-c", "echo written >&3"}, std::nullopt, 50, nullptr, nullptr, file.fd())
                  .status,
              0);
    EXPECT_EQ(TestFiles::read(folder.path("new")), "written\n");
}

}  // namespace
