// What the README promises: one command builds the program and shows it.
#include <gtest/gtest.h>
#include <unistd.h>

#include <QFile>
#include <QImage>
#include <QProcess>

#include "Kit/Eventually.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"

TEST(Run, BuildsTheProgramAndStartsTheDemo) {
    if (geteuid() != 0) GTEST_SKIP() << "./run may ask for a password";
    const QString picture = TestFolder::path() + "/demo.png";
    QProcess run;
    // Errors come in the same stream as the output, so the message of a failed test has both.
    run.setProcessChannelMode(QProcess::MergedChannels);
    run.start(TEST_SOURCE_DIR "/run", {"-screenshotDemo", "-screenshotDemoPNG", picture});
    // Each try waits up to 100 ms for the script to end. A build that fails therefore ends the
    // wait early, and the check below then misses the picture.
    const bool isThere = eventually([&] { return run.waitForFinished(100) || QFile::exists(picture); },
                                    std::chrono::minutes(14));
    ASSERT_TRUE(isThere && QFile::exists(picture)) << run.readAll().right(5000).toStdString();
    run.terminate();  // the program has taken the place of the script
    EXPECT_TRUE(run.waitForFinished());
    EXPECT_EQ(run.exitCode(), 0);

    const QImage image(picture);
    EXPECT_GE(image.width(), 980);
    // Beside the picture lies a text about the windows, which has to begin with the visible main
    // window.
    const QByteArray windows = TestFiles::read(picture + ".txt");
    EXPECT_TRUE(windows.startsWith("Vasterline visible=true ")) << windows.toStdString();
}
