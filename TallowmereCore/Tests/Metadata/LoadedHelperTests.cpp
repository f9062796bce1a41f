#include "Metadata/LoadedHelper.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <unistd.h>

#include <QFileInfo>

#include "Kit/Eventually.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"
#include "Metadata/MediaHelper.h"
#include "Support/Program.h"

namespace {

// Its sound is more than a pipe takes: whoever gives it still runs when the first channel is heard.
void makeClip(const QString& path) {
    TestClips::make(path, "-f lavfi -i testsrc2=d=10 -f lavfi -i sine=r=48000:d=10",
                    "-c:v prores_ks -c:a pcm_s24le -map 0 -map 1 -map 1 -map 1");
}

int childOf(int parent, const QStringList& conditions = {}) {
    const QStringList arguments = QStringList{"-P", QString::number(parent)} + conditions;
    const auto found = Shell::run("/usr/bin/pgrep", arguments, std::nullopt, 10);
    EXPECT_EQ(found.output.value_or("").count('\n'), 1) << qPrintable(arguments.join(' '));
    return found.output.value_or("").trimmed().toInt();
}

// The process that stays loaded.
int loadedProcess() {
    const QString program = Program::helper("MediaHelper");
    EXPECT_TRUE(eventually([&] { return LoadedHelper::isReady(program); }));
    return childOf(getpid(), {"-fx", program});
}

bool hasEnded(int process) {
    return eventually([&] {  // one that nobody has reaped yet has no program any more
        return process > 0 && QFileInfo(u"/proc/%1/exe"_s.arg(process)).symLinkTarget().isEmpty();
    });
}

TEST(LoadedHelper, AnAnswerComesThoughItIsKilledInTheMiddle) {
    const TemporaryFolder folder;
    makeClip(folder.path("a.mov"));
    const int process = loadedProcess();
    int answering = 0, channels = 0;
    const auto listen = [&](std::span<const float> samples, double) {
        EXPECT_EQ(samples.size(), 480'000);
        if (++channels > 1) return true;
        answering = childOf(process);
        kill(process, SIGKILL);
        return true;
    };
    const auto answers = MediaHelper::ask(folder.path("a.mov"), {.soundSeconds = 10, .sound = listen});
    EXPECT_EQ(answers.outcome, MediaHelper::Answers::Outcome::answered);
    EXPECT_TRUE(answers.facts);
    EXPECT_EQ(channels, 3) << "each is heard once";
    EXPECT_TRUE(hasEnded(answering));
    EXPECT_NE(loadedProcess(), process) << "it is loaded again";
}

TEST(LoadedHelper, OneThatHangsIsEndedAndDisturbsNoOther) {
    const TemporaryFolder folder;
    makeClip(folder.path("a.mov"));
    const int process = loadedProcess();
    for (const bool isCancelled : {false, true}) {
        CancelToken cancel;
        int hanging = 0;
        const auto read = [&](QByteArray&) {
            if (hanging > 0) return true;
            hanging = childOf(process);
            kill(hanging, SIGSTOP);
            EXPECT_TRUE(MediaHelper::facts(folder.path("a.mov")));
            if (isCancelled) cancel.cancel();
            return true;
        };
        const auto start = [&](int, int output, int errors) {
            return LoadedHelper::start({folder.path("a.mov"), "facts", "sound=10"}, output, errors);
        };
        const double limit = isCancelled ? 50 : 2;
        EXPECT_EQ(Shell::run(start, "MediaHelper", std::nullopt, limit, read, &cancel).status,
                  isCancelled ? -4 : -2);
        EXPECT_TRUE(hasEnded(hanging));
    }
    EXPECT_EQ(loadedProcess(), process);
}

// The application of the next test: it is killed while a helper hangs.
void dieWhileOneHangs(const QString& folder) {
    const int process = loadedProcess();
    const auto listen = [&](std::span<const float>, double) {
        const int hanging = childOf(process);
        kill(hanging, SIGSTOP);
        TestFiles::write(folder + "/processes", u"%1 %2"_s.arg(process).arg(hanging).toUtf8());
        kill(getpid(), SIGKILL);
        return true;
    };
    MediaHelper::ask(folder + "/a.mov", {.soundSeconds = 10, .sound = listen});
}

TEST(LoadedHelper, NothingIsLeftWhenTheApplicationIsKilled) {
    // The test's program is started a second time for this, and comes here again.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    constexpr const char* place = "LOADED_HELPER_TEST";
    std::optional<TemporaryFolder> folder;
    if (!qEnvironmentVariableIsSet(place)) {
        folder.emplace();
        makeClip(folder->path("a.mov"));
        qputenv(place, folder->path().toUtf8());
    }
    EXPECT_EXIT(dieWhileOneHangs(qEnvironmentVariable(place)), testing::KilledBySignal(SIGKILL), "");
    qunsetenv(place);
    const QList<QByteArray> processes = TestFiles::read(folder->path("processes")).split(' ');
    ASSERT_EQ(processes.size(), 2);
    for (const QByteArray& process : processes)
        EXPECT_TRUE(hasEnded(process.toInt())) << process.toStdString();
}

}  // namespace
