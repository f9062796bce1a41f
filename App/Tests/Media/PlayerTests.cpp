/*
 * Checks the player's title, its clock and its controls. A Playback describes the moment,
 * playerScreen() turns it into content and display() shows it. Keys come back only as signals, so
 * the screen does not move the position: a test has to display a changed Playback, as the player
 * would. The last test looks at the bar inside a real sheet, where hiding takes time and coming
 * back does not.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QKeyEvent>

#include "Kit/Eventually.h"
#include "Media/PlayerScreen.h"
#include "Media/PlayerSheet.h"

namespace {

// isPlaying is left at its default, which is true; the tests that need a paused clip change a
// copy.
const Playback playing{.position = 61.48, .duration = 187.2, .pictureRate = 25};

void press(QWidget& widget, std::initializer_list<Qt::Key> keys) {
    for (const Qt::Key key : keys) {
        QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
        QApplication::sendEvent(&widget, &event);
    }
}

}  // namespace

TEST(Player, NamesTheFormatOfTheClipThatPlays) {
    const BrowseEntry clip{.path = u"/a.mov"_s, .name = u"a.mov"_s}, other{.path = u"/b.mov"_s};
    ClipMetadata meta(u"a"_s, clip.path);
    meta.model = u"FX6"_s;
    meta.codec = u"avc1"_s;
    meta.chromaSubsampling = u"4:2:2"_s;
    meta.bitDepth = 10;
    meta.colorProfile = u"S-Log3"_s;
    // Without a codecName the short codec stands in the title. As soon as there is a name it takes
    // that place, and a missing value leaves no empty gap between the dots.
    EXPECT_EQ(playerTitle(clip, clip, meta).format, u"FX6 · avc1 · 4:2:2 · 10 Bit · S-Log3"_s);
    meta.codecName = u"H.264"_s;
    meta.chromaSubsampling.reset();
    EXPECT_EQ(playerTitle(clip, clip, meta).format, u"FX6 · H.264 · 10 Bit · S-Log3"_s);
    // The metadata describe clip, so with another clip in play they must not lend it their format.
    EXPECT_EQ(playerTitle(clip, other, meta).format, QString());
    EXPECT_EQ(playerTitle(clip, clip, {}).format, QString());
}

TEST(Player, ShowsTheTimeAsFilmPeopleCountIt) {
    // The last pair counts pictures: 61.48 s are 1 min 1 s and 0.48 × 25 = 12 pictures. The
    // duration of 187.2 s is 3 min 7 s and 0.2 × 25 = 5.
    EXPECT_EQ(playerScreen({playing}).bar->position, u"00:01:01:12"_s);
    EXPECT_EQ(playerScreen({playing}).bar->duration, u"00:03:07:05"_s);
    Playback sound = playing;
    // Without pictures there is nothing to count within a second, so the last pair is left out.
    sound.hasPictures = false;
    EXPECT_EQ(playerScreen({sound}).bar->position, u"00:01:01"_s);
    EXPECT_FALSE(playerScreen({playing, true}).bar) << "it has failed on the way";
}

TEST(Player, ObeysTheKeys) {
    PlayerScreen screen;
    QStringList said;
    QObject::connect(&screen, &PlayerScreen::playRequested,
                     [&](bool shallPlay) { said << (shallPlay ? u"play"_s : u"pause"_s); });
    QObject::connect(&screen, &PlayerScreen::stepped,
                     [&](int pictures) { said << QString::number(pictures); });
    QObject::connect(&screen, &PlayerScreen::volumeChosen,
                     [&](int percent) { said << u"%1 %"_s.arg(percent); });
    press(screen, {Qt::Key_Space});
    EXPECT_EQ(said, QStringList()) << "nothing plays yet";
    screen.display(playerScreen({playing}));
    press(screen,
          {Qt::Key_Space, Qt::Key_Left, Qt::Key_Right, Qt::Key_Down, Qt::Key_Down, Qt::Key_Up, Qt::Key_Up});
    // The volume starts at 100 % and moves by ten. Nothing is displayed between the keys, so the
    // screen itself has to remember it from one press to the next.
    EXPECT_EQ(said, QStringList({"pause", "-1", "1", "90 %", "80 %", "90 %", "100 %"}));
}

// Otherwise the clip would go on for a minute after the key was let go.
TEST(Player, AHeldKeyWaitsForEachPicture) {
    PlayerScreen screen;
    int steps = 0;
    QObject::connect(&screen, &PlayerScreen::stepped, [&] { ++steps; });
    Playback playback = playing;
    playback.isPlaying = false;
    screen.display(playerScreen({playback}));
    const auto hold = [&] {
        // The last argument marks the event as a repeat of a held key, which sets it apart from
        // the events of press().
        QKeyEvent event(QEvent::KeyPress, Qt::Key_Left, Qt::NoModifier, {}, true);
        for (int repeat = 0; repeat < 5; ++repeat) QApplication::sendEvent(&screen, &event);
    };
    press(screen, {Qt::Key_Left, Qt::Key_Left});
    hold();
    // Two presses make two steps. The five repeats add none, since no new picture has been
    // displayed after them.
    EXPECT_EQ(steps, 2) << "but each press counts";
    // One picture back at 25 per second is 0.04 s. The new position lets a single repeat through,
    // and the other four wait again: 2 + 1 = 3.
    playback.position -= 0.04;
    screen.display(playerScreen({playback}));
    hold();
    EXPECT_EQ(steps, 3);
}

TEST(Player, TheBarFadesOnlyWhileTheClipPlays) {
    PlayerSheet sheet(u"a.mov"_s, nullptr);
    sheet.show();
    EXPECT_GE(sheet.width(), 960);
    EXPECT_GE(sheet.height(), 600);
    const auto* bar = sheet.findChild<PlayerBar*>();
    sheet.screen().display(playerScreen({playing}));
    EXPECT_TRUE(bar->isVisible());
    // With the clip playing and no input the bar goes by itself after a while; on a pause it has
    // to be back at once, without waiting.
    EXPECT_TRUE(happens([&] { return !bar->isVisible(); }));
    Playback paused = playing;
    paused.isPlaying = false;
    sheet.screen().display(playerScreen({paused}));
    EXPECT_TRUE(bar->isVisible());
}
