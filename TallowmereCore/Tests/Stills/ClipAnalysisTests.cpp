/*
 * Makes small clips in a temporary folder and checks what a single analysis gathers from them:
 * metadata, the verdict of the test and a still picture. A damaged or undecodable clip still gives
 * an analysis, just without a picture of its own, whereas a missing file gives none at all.
 */
#include "Stills/ClipAnalysis.h"

#include <gtest/gtest.h>

#include <QImage>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"

namespace {

// The media path is relative to the folder, and the name ends at the first dot, which lets
// A001.braw and Proxy/A001.mp4 share the name A001.
std::optional<ClipAnalysis> analyse(const TemporaryFolder& folder, const QString& name) {
    ClipRef clip;
    clip.name = name.section(u'.', 0, 0);
    clip.mediaPath = name;
    return ClipAnalysis::of(clip, folder.path(), CardFamily::unknown);
}

TEST(ClipAnalysis, TellsAllOfAClip) {
    const TemporaryFolder folder;
    TestClips::make(folder.path("A001.mov"), "-c:v prores_ks -timecode 10:00:00:00");
    const auto good = analyse(folder, "A001.mov");
    ASSERT_TRUE(good);
    EXPECT_EQ(good->metadata.fileTimecode, Timecode::parse("10:00:00:00"));
    EXPECT_EQ(good->metadata.width, 320);
    EXPECT_EQ(good->test.status, ClipTestStatus::ok);
    EXPECT_EQ(good->test.path, "A001.mov");
    // Without a still the empty bytes give a null image, so the check fails on its size.
    EXPECT_EQ(QImage::fromData(good->still.value_or(QByteArray())).size(), QSize(320, 180));

    TestFiles::write(folder.path("A002.avi"), "no film");
    const auto broken = analyse(folder, "A002.avi");
    ASSERT_TRUE(broken);
    EXPECT_EQ(broken->test.status, ClipTestStatus::defective);
    EXPECT_FALSE(broken->still);

    TestFiles::write(folder.path("A003.R3D"), "raw");
    EXPECT_EQ(analyse(folder, "A003.R3D")->test.status, ClipTestStatus::untestable);
    EXPECT_FALSE(analyse(folder, "missing.mov"));
    EXPECT_FALSE(analyse(folder, "missing.R3D"));
}

// Nobody but its maker can decode the clip. The camera has also written a small one.
TEST(ClipAnalysis, TakesThePictureOfTheCamerasDouble) {
    const TemporaryFolder folder;
    TestClips::make(folder.path("A001.mov"), "-c:v prores_ks");
    // The new codec tags are as long as the old ones, so every offset in the file stays right and
    // just the decoder is missing.
    TestFiles::write(
        folder.path("A001.braw"),
        TestFiles::read(folder.path("A001.mov")).replace("apcn", "brxq").replace("apch", "brxq"));
    EXPECT_FALSE(analyse(folder, "A001.braw")->still);
    TestFiles::make(folder.path(), {{"Proxy/"}});
    TestClips::make(folder.path("Proxy/A001.mp4"), "-c:v libx264");
    const auto clip = analyse(folder, "A001.braw");
    EXPECT_EQ(clip->test.status, ClipTestStatus::untestable);
    EXPECT_EQ(clip->metadata.durationSeconds, 2);
    EXPECT_EQ(QImage::fromData(clip->still.value_or(QByteArray())).size(), QSize(320, 180));
}

}  // namespace
