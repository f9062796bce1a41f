/*
 * Clips are generated into a temporary folder, opened in a ClipPlayer and watched by polling,
 * because the effects of play, seek and step show up some time after the call. The fixture holds
 * one player at a time and one cancel token, which is handed to each player that open creates.
 * Playback must exist before a test dereferences it, which is why open waits for either playback
 * or failure.
 */
#include "Browse/ClipPlayer.h"

#include <gtest/gtest.h>

#include "Kit/Eventually.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"

namespace {

class ClipPlayerTests : public testing::Test {
protected:
    // A failed ASSERT leaves only this helper, not the test that called it.
    void open(const QString& name) {
        player = std::make_unique<ClipPlayer>(folder.path(name), end);
        ASSERT_TRUE(happens([&] { return player->playback() || player->hasFailed(); }));
    }
    // Waits for the picture that stands after a step or a jump.
    void standsAt(double seconds) {
        // At 25 pictures a second a picture lasts 0.04 s, so a tolerance of 0.01 s cannot mistake
        // a neighbouring picture for the right one.
        ASSERT_TRUE(happens([&] {
            const Playback& playback = *player->playback();
            return std::abs(playback.position - seconds) < 0.01 && !playback.isPlaying;
        })) << seconds
            << " " << player->playback()->position;
    }

    // Members are destroyed in reverse order, so the player goes before the token and the folder
    // its clip lies in.
    const TemporaryFolder folder;
    std::shared_ptr<CancelToken> end = std::make_shared<CancelToken>();
    std::unique_ptr<ClipPlayer> player;
};

}  // namespace

TEST_F(ClipPlayerTests, PlaysToTheEndAndAgain) {
    TestClips::make(folder.path("a.mov"), "-c:v prores_ks -pix_fmt yuv422p10le -c:a pcm_s24le -ac 4");
    open("a.mov");
    ASSERT_TRUE(happens([&] { return !player->picture().isNull(); }));
    EXPECT_EQ(player->picture().size(), QSize(320, 180)) << "no larger than in the clip";
    EXPECT_EQ(player->playback()->pictureRate, 25);
    player->setSize({100, 100});
    // 320 x 180 has to fit into 100 x 100: the width allows a factor of 0.3125, and 180 times that
    // is 56.25, hence 56.
    EXPECT_TRUE(happens([&] { return player->picture().size() == QSize(100, 56); }));
    ASSERT_TRUE(happens([&] { return !player->playback()->isPlaying; }));
    EXPECT_NEAR(player->playback()->position, player->playback()->duration, 0.1);
    const auto beginsAgain = [&] {
        player->play();
        // A position below 1 tells a fresh start from a player that merely reports playing at the
        // end.
        return happens([&] { return player->playback()->isPlaying && player->playback()->position < 1; });
    };
    EXPECT_TRUE(beginsAgain());
    player->pause();
    // The target lies far behind the end, so the player has to settle on the last picture: two
    // seconds hold 50 pictures, and the last begins at 49 / 25 = 1.96.
    player->seek(99);
    standsAt(1.96);
    EXPECT_TRUE(beginsAgain()) << "from the last picture";
}

// Whoever holds the key down asks faster than the pictures can be found.
TEST_F(ClipPlayerTests, GoesPictureByPictureInBothDirections) {
    // H.264 pictures may build on others, so going back can mean decoding from an earlier one; in
    // ProRes each picture stands alone. Both have to step alike.
    TestClips::make(folder.path("a.mts"), "-c:v libx264 -preset ultrafast -c:a ac3");
    TestClips::make(folder.path("a.mov"), "-c:v prores_ks -c:a pcm_s24le");
    for (const char* name : {"a.mts", "a.mov"}) {
        open(name);
        player->pause();
        player->seek(1);
        ASSERT_TRUE(happens([&] { return player->playback()->position > 0.99; }));
        player->step(1);
        ASSERT_TRUE(happens([&] { return player->playback()->position > 1.03; }));
        const double place = player->playback()->position;
        // No step waits for the one before, yet each must count: five back from about 1.04 give
        // 0.84, then three forward give 0.96, which is two pictures or 0.08 s before the start.
        for (int step = 0; step < 5; ++step) player->step(-1);
        standsAt(place - 0.2);
        for (int step = 0; step < 3; ++step) player->step(1);
        standsAt(place - 0.08);
    }
}

TEST_F(ClipPlayerTests, ShowsClipsUpright) {
    // The left half is painted lime and the right half stays red, so the picture shows which way
    // it was turned.
    TestClips::make(folder.path("lying.mp4"), "-f lavfi -i color=red:s=320x180:r=25:d=2",
                    "-c:v libx264 -vf drawbox=w=160:h=180:color=lime:t=fill");
    // The stream is copied and only its rotation entry changes, so the turning is left to the
    // player.
    TestClips::make(folder.path("upright.mp4"), "-i " + folder.path("lying.mp4"),
                    "-c copy -metadata:s:v:0 rotate=90");
    open("upright.mp4");
    ASSERT_TRUE(happens([&] { return !player->picture().isNull(); }));
    EXPECT_EQ(player->picture().size(), QSize(180, 320));
    // Turned to the left: what was at the left is below.
    EXPECT_GT(qGreen(player->picture().pixel(90, 290)), 200);
    EXPECT_GT(qRed(player->picture().pixel(90, 30)), 200);
}

TEST_F(ClipPlayerTests, PlaysSoundAlone) {
    TestClips::make(folder.path("a.wav"), "-f lavfi -i sine=r=48000:d=2", "-ac 8 -c:a pcm_s24le");
    open("a.wav");
    // Without pictures, the position can only advance if the sound alone keeps the time running.
    ASSERT_TRUE(happens([&] { return player->playback()->position > 0.2; }));
    EXPECT_FALSE(player->playback()->hasPictures);
}

// Phones write a second track that only they understand.
TEST_F(ClipPlayerTests, OneStrangeSoundTrackStopsNothing) {
    TestClips::make(folder.path("a.mov"), "-map 0 -map 1 -map 1 -c:v prores_ks -c:a:0 pcm_s24le -c:a:1 alac");
    QByteArray clip = TestFiles::read(folder.path("a.mov"));
    // The new code has the same length as the old one, so sizes and offsets within the file stay
    // valid.
    TestFiles::write(folder.path("strange.mov"), clip.replace("alac", "apac"));
    open("strange.mov");
    EXPECT_TRUE(happens([&] { return player->hasFailed() || !player->picture().isNull(); }));
    EXPECT_FALSE(player->hasFailed());
}

TEST_F(ClipPlayerTests, SaysWhatItCannotPlay) {
    TestClips::make(folder.path("a.mov"), "-c:v prores_ks -c:a pcm_s24le");
    // A format for which there is no decoder.
    QByteArray clip = TestFiles::read(folder.path("a.mov"));
    // Both ProRes codes are replaced, as the clip may carry either. The file still opens, so the
    // player reports playback that is blind instead of a failure.
    TestFiles::write(folder.path("unknown.mov"), clip.replace("apcn", "zzzz").replace("apch", "zzzz"));
    open("unknown.mov");
    EXPECT_TRUE(happens([&] { return player->playback() && player->playback()->isBlind; }));
    // One whose pictures are all damaged.
    clip = TestFiles::read(folder.path("a.mov"));
    TestFiles::write(folder.path("dark.mov"), clip.replace("icpf", "zzzz"));
    open("dark.mov");
    EXPECT_TRUE(happens([&] { return player->playback() && player->playback()->isBlind; }));
    // Files that pose as clips: what they name would be opened otherwise.
    TestFiles::write(folder.path("list.mov"), "ffconcat version 1.0\nfile a.mov\n");
    TestFiles::write(folder.path("lines.mov"), "#EXTM3U\na.mov\n");
    TestFiles::write(folder.path("noise.mov"), QByteArray(100'000, 'x'));
    // The a.mov named in both lists lies beside them and can be played, so a player that followed
    // them would show a picture. The last name was never written.
    for (const char* name : {"list.mov", "lines.mov", "noise.mov", "missing.mov"}) {
        open(name);
        EXPECT_TRUE(happens([&] { return player->hasFailed(); })) << name;
        EXPECT_TRUE(player->picture().isNull()) << name;
    }
}

TEST_F(ClipPlayerTests, LetsGoOfTheClip) {
    TestClips::make(folder.path("a.mov"), "-c:v prores_ks -c:a pcm_s24le");
    // Cancelling comes second because both rounds share the token, and a cancelled one could not
    // serve another open.
    for (const bool byVisit : {false, true}) {
        open("a.mov");
        if (byVisit)
            end->cancel();
        else
            player.reset();
        // Nobody holds the token any more when the program has ended.
        const long holders = player ? 2 : 1;
        // After the reset only the fixture holds the token; after cancelling, the fixture and the
        // player still do. A higher count means that some work for the clip has not ended.
        EXPECT_TRUE(happens([&] { return end.use_count() <= holders; }));
    }
}
