#include "Metadata/FFprobe.h"

#include <gtest/gtest.h>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"

namespace {

TEST(FFprobe, TakesWhatItNeedsFromTheAnswer) {
    const auto full = FFprobe::read(R"({
        "streams": [
            {"codec_type": "data", "tags": {"timecode": "no timecode"}},
            {"codec_type": "video", "codec_name": "dnxhd", "width": 1920, "height": 1080,
             "r_frame_rate": "30000/1001", "color_transfer": "bt709", "tags": {"timecode": "01:00:00;02"}},
            {"codec_type": "video", "codec_name": "mjpeg", "width": 160},
            {"codec_type": "audio", "channels": 2, "tags": {"timecode": "02:00:00:00"}},
            {"codec_type": "audio", "channels": 2},
            {"codec_type": "audio", "channels": "2"}],
        "format": {"duration": "12.48", "tags": {"timecode": "03:00:00:00"}}})",
                                    "/card/Clip.1.MXF");
    ASSERT_TRUE(full);
    ClipMetadata expected("Clip.1", "Clip.1.MXF");
    expected.codec = "dnxhd";
    expected.width = 1920;
    expected.height = 1080;
    expected.fps = 29.97;
    expected.gamma = "bt709";
    expected.audioChannels = 4;
    expected.fileTimecode = Timecode{1, 0, 0, 2, true};
    expected.durationSeconds = 12.48;
    expected.sources = {"ffprobe"};
    EXPECT_EQ(*full, expected);

    // What is missing or of the wrong type stays absent.
    const auto poor = FFprobe::read(
        R"({"streams": [{"codec_type": "video", "codec_name": 7, "width": "1920", "r_frame_rate": "0/0"}],
            "format": {"duration": "N/A", "tags": {"timecode": "03:00:00:00"}}})",
        "a.mov");
    expected = ClipMetadata("a", "a.mov");
    expected.fileTimecode = Timecode{3, 0, 0, 0};
    expected.sources = {"ffprobe"};
    EXPECT_EQ(poor, expected);
    EXPECT_TRUE(FFprobe::read(R"({"streams": 3, "format": []})", "a.mov"));
    for (const char* answer : {"", "[]", "{", "no json"})
        EXPECT_FALSE(FFprobe::read(answer, "a.mov")) << answer;
}

TEST(FFprobe, OpensNothingButTheFileItself) {
    if (!FFprobe::path()) GTEST_SKIP() << "ffprobe is not installed";
    const TemporaryFolder folder;
    TestClips::make(folder.path("clip.mov"), "-c:v prores_ks");
    TestClips::make(folder.path("1.jpg"), "-frames:v 1");
    TestFiles::write(folder.path("%d.jpg"), TestFiles::read(folder.path("1.jpg")));
    TestFiles::write(folder.path("playlist.mov"), "#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\nclip.mov\n");
    TestFiles::write(folder.path("list.mov"), "ffconcat version 1.0\nfile clip.mov\n");

    EXPECT_EQ(FFprobe::probe(folder.path("clip.mov"))->codec, "prores");
    EXPECT_EQ(FFprobe::probe(folder.path("%d.jpg"))->width, 320);  // a name, not a pattern
    TestFiles::write(folder.path("%d.jpg"), "not a picture");
    for (const char* name : {"playlist.mov", "list.mov", "%d.jpg", "missing.mov", "."}) {
        const auto metadata = FFprobe::probe(folder.path(name));
        EXPECT_FALSE(metadata && metadata->width.value_or(0) > 0) << name;
    }
}

}  // namespace
