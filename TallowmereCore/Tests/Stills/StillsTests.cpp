/*
 * Makes small clips and pictures in a temporary folder and checks what Stills reads from them:
 * colours, size, rotation, the frame at a place in the clip, and the camera's own thumbnail. Later
 * tests use such stills to compare a card with its copies, and settle which folder and file name a
 * still gets. Places are fractions of the picture's length, and stills that cannot be had come
 * back empty. Colours are mostly checked at single pixels well away from an edge, since the clips
 * are lossy.
 */
#include "Stills/Stills.h"

#include <gtest/gtest.h>

#include <QColor>
#include <QFileInfo>

#include "Files/AppPaths.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"

namespace {

// As far as lossy pictures go.
bool isNear(QRgb a, QColor b) {
    // Alpha is dropped here, so just the three colours count. Each may be off by 11 at most: 244
    // passes for 255, 243 does not.
    const QColor colour(a);
    return std::abs(colour.red() - b.red()) < 12 && std::abs(colour.green() - b.green()) < 12 &&
           std::abs(colour.blue() - b.blue()) < 12;
}

QImage picture(const QColor& colour, int width, int height) {
    // A new QImage holds undefined pixels until it is filled.
    QImage image(width, height, QImage::Format_RGB32);
    image.fill(colour);
    return image;
}

TEST(Stills, ShowPicturesAsTheyAreMeant) {
    const TemporaryFolder folder;
    // Red above green, in HD: its colours follow another rule than those of smaller pictures.
    const QString inputs = u"-f lavfi -i color=red:s=%1:r=25:d=1 -f lavfi -i color=lime:s=%1:r=25:d=1"_s;
    // The matrix is used for the conversion but then taken out of the clip's description, so the
    // reader has to infer it from the picture size. With the wrong one, red and green would come
    // out visibly shifted.
    const QString stack =
        u"-filter_complex [0][1]vstack,scale=out_color_matrix=%1,format=yuv420p,"
        "setparams=colorspace=unknown -c:v libx264 -preset ultrafast -crf 10 %2"_s;
    TestClips::make(folder.path("hd.mp4"), inputs.arg("1280x360"), stack.arg("bt709", ""));
    TestClips::make(folder.path("sd.mp4"), inputs.arg("320x90"), stack.arg("bt601", ""));
    for (const char* name : {"hd.mp4", "sd.mp4"}) {
        const auto image = Stills::avStillOnly(folder.path(name), 0.5, 160);
        ASSERT_TRUE(image) << name;
        // Two halves of 1280x360 stack to 1280x720, and two of 320x90 to 320x180. Both shrink to
        // 160x90, with the colours meeting at row 45, so rows 20 and 70 lie well inside their
        // halves.
        EXPECT_EQ(image->size(), QSize(160, 90)) << name;
        EXPECT_TRUE(isNear(image->pixel(80, 20), QColor(255, 0, 0))) << name;
        EXPECT_TRUE(isNear(image->pixel(80, 70), QColor(0, 255, 0))) << name;
    }

    // Turned to the left, the upper half is at the left.
    TestClips::make(folder.path("turned.mp4"), u"-i "_s + folder.path("sd.mp4"),
                    "-c copy -metadata:s:v:0 rotate=90");
    // The clip of 320x180 comes back as 180x320. Its colours now meet at column 90, between the
    // columns 30 and 150 that are checked.
    const auto turned = Stills::still(folder.path("turned.mp4"), 0, {}, true);
    ASSERT_TRUE(turned);
    EXPECT_EQ(turned->image.size(), QSize(180, 320));
    EXPECT_TRUE(isNear(turned->image.pixel(30, 160), QColor(255, 0, 0)));
    EXPECT_TRUE(isNear(turned->image.pixel(150, 160), QColor(0, 255, 0)));
    // The checksum that came with the still has to match one worked out here from its pixels, or
    // checksums from the two places could not be compared.
    EXPECT_EQ(turned->pixelSHA256, Stills::pixelHash(turned->image)) << "the helper's checksum is the same";

    // Wide pixels.
    TestClips::make(folder.path("wide.mov"), "-vf setsar=4/3 -c:v prores_ks");
    // Pixels of 4:3 turn a 16:9 picture into 64:27, and 200 * 27 / 64 = 84.4 gives 84 rows.
    EXPECT_EQ(Stills::avStillOnly(folder.path("wide.mov"), 0, 200)->size(), QSize(200, 84));
}

TEST(Stills, FindTheExactFrame) {
    const TemporaryFolder folder;
    // Each frame is a little brighter than the one before it. The sound is longer than the picture.
    const QString inputs =
        u"-f lavfi -i color=black:s=160x90:r=25:d=4,geq=lum=16+2*N:cb=128:cr=128 -f lavfi -i sine=r=48000:d=6"_s;
    // ProRes has key pictures only. The other clips have B-frames, which are decoded in another
    // order than they are shown, so the first picture decoded after a seek need not be the one
    // wanted.
    const std::pair<const char*, const char*> clips[] = {
        {"a.mov", "-c:v prores_ks"},
        {"b.mp4", "-c:v libx264 -preset veryfast -crf 4 -x264-params open-gop=1:keyint=25:bframes=3"},
        {"c.mts", "-c:v libx264 -preset veryfast -crf 4 -x264-params open-gop=1:keyint=25:bframes=3"},
        {"d.ts",
         "-c:v libx265 -preset ultrafast -crf 4 -x265-params log-level=none:open-gop=1:keyint=25:bframes=4"},
        {"e.mxf", "-c:v mpeg2video -q:v 1 -bf 2 -g 12"},
    };
    // The picture has 100 frames, 0 to 99, so 0.255 falls in the middle of frame 25. Measured by
    // the six seconds of sound it would be frame 38. Places outside 0 to 1 are held to the first
    // or last frame.
    const std::pair<double, int> places[] = {{-1, 0},     {0, 0},  {0.255, 25}, {0.505, 50},
                                             {0.745, 74}, {1, 99}, {7, 99}};
    for (const auto& [name, options] : clips) {
        TestClips::make(folder.path(name), inputs, options);
        for (const auto& [place, frame] : places) {
            const auto image = Stills::avStillOnly(folder.path(name), place);
            ASSERT_TRUE(image) << name << place;
            const int brightness = qGray(image->pixel(80, 45));
            // Luma 16 to 219 + 16 is spread over grey 0 to 255, so frame 25, with luma 66, should
            // show 50 * 255 / 219 = 58.2. Neighbouring frames are 2.3 apart, so being off by one
            // frame fails.
            EXPECT_NEAR(brightness, 2 * frame * 255 / 219.0, 1.2) << name << " at " << place;
        }
    }
}

TEST(Stills, QuickOnesAreTheKeyPictureBefore) {
    const TemporaryFolder folder;
    // No scene change may add a key picture, so they come every 25 frames and nowhere else.
    TestClips::make(folder.path("a.mp4"), "-c:v libx264 -preset ultrafast -g 25 -sc_threshold 0");
    TestClips::make(folder.path("a.mov"), "-c:v prores_ks");
    // In the mp4 the key picture before 0.7 lies at 0.5. In ProRes each picture is a key picture,
    // so there the quick still is the exact one. Both ways decode the same picture, so the pixels
    // have to be equal, not just near.
    for (const auto& [name, place] : {std::pair("a.mp4", 0.5), std::pair("a.mov", 0.7)}) {
        const auto quick = Stills::quickStill(folder.path(name), 0.7, 160);
        ASSERT_TRUE(quick) << name;
        EXPECT_EQ(*quick, Stills::avStillOnly(folder.path(name), place, 160)) << name;
    }
}

TEST(Stills, AnOutsideToolGrabsThemToo) {
    const TemporaryFolder folder;
    TestClips::make(folder.path("a.mov"), "-c:v prores_ks");
    // Without the tool the test ends here, before the next line uses its result.
    ASSERT_TRUE(Stills::ffmpegPath());
    EXPECT_EQ(Stills::ffmpegStill(folder.path("a.mov"), 0.5, 160)->size(), QSize(160, 90));
    EXPECT_FALSE(Stills::ffmpegStill(folder.path("missing.mov"), 0.5));
    EXPECT_FALSE(Stills::still(folder.path("missing.mov"), 0.5));
}

TEST(Stills, TakeTheCamerasOwnThumbnail) {
    const TemporaryFolder folder;
    const auto put = [&](const QString& path, const QColor& colour) {
        EXPECT_TRUE(Stills::writeJPEG(picture(colour, 400, 200), folder.path(path), 0.9));
    };
    // The clip itself cannot be decoded, so any thumbnail has to come from a picture file beside
    // it.
    TestFiles::write(folder.path("M4ROOT/CLIP/C0001.MP4"), "no film");
    const QString clip = folder.path("M4ROOT/CLIP/C0001.MP4");
    EXPECT_FALSE(Stills::clipThumbnail(clip, 100));
    // Each of these comes before those above it.
    for (const char* path : {"M4ROOT/CLIP/c0001.jpeg", "M4ROOT/CLIP/Thumbnail/C0001T02.JPG",
                             "M4ROOT/CLIP/Thumbnail/C0001T01.JPG", "M4ROOT/THMBNL/C0001T09.JPG"}) {
        // Earlier pictures stay in place, so every turn is a choice among all those written so
        // far. The first one also shows that upper and lower case do not matter in the clip's
        // name.
        put(path, Qt::red);
        EXPECT_EQ(Stills::cameraThumbnailFile(clip), folder.path(path));
    }
    // Belongs to the next clip. If it were taken, the middle of the thumbnail would be green.
    put("M4ROOT/THMBNL/C0002T01.JPG", Qt::green);
    const QImage thumbnail = QImage::fromData(*Stills::clipThumbnail(clip, 100));
    EXPECT_EQ(thumbnail.size(), QSize(100, 50));
    EXPECT_TRUE(isNear(thumbnail.pixel(50, 25), Qt::red));

    // The preferred file is no longer a picture. The result is empty, although readable pictures
    // of lower rank are still in the folder.
    TestFiles::write(folder.path("M4ROOT/THMBNL/C0001T09.JPG"), "no picture");
    EXPECT_FALSE(Stills::clipThumbnail(clip, 100));
}

TEST(Stills, CompareTheCardWithItsCopies) {
    const TemporaryFolder folder;
    TestClips::make(folder.path("card.mov"), "-c:v prores_ks");
    TestClips::make(folder.path("other.mov"), "-c:v prores_ks -vf negate");
    const QString card = folder.path("card.mov");
    const auto compare = [&](const QList<Stills::Location>& locations) {
        return Stills::compare(u"Clip/A001.mov"_s, locations, folder.path("Vergleich/first"), 0);
    };
    // Both places name the same file, so the stills must match. The file name is made of the clip,
    // the position counted from 0 and the label, in which the space and the slash become
    // underscores.
    const auto equal = compare({{u"Karte"_s, card}, {u"SSD 1/a"_s, card}});
    EXPECT_TRUE(equal.match);
    EXPECT_EQ(equal.stills[u"SSD 1/a"_s], folder.path("Vergleich/first/A001_1_SSD_1_a.jpg"));
    EXPECT_EQ(QImage(equal.stills[u"Karte"_s]).size(), QSize(320, 180));

    const auto different = compare({{u"Karte"_s, card}, {u"SSD"_s, folder.path("other.mov")}});
    // No match is not yet a difference: that also takes stills from both sides, as the missing
    // copy below shows.
    EXPECT_FALSE(different.match);
    EXPECT_TRUE(Stills::showsDifference(different));

    // A copy that cannot be read proves nothing.
    const auto missing = compare({{u"Karte"_s, card}, {u"SSD"_s, folder.path("missing.mov")}});
    EXPECT_FALSE(missing.match);
    EXPECT_FALSE(Stills::showsDifference(missing));
    // With nothing to compare there is no match either.
    EXPECT_FALSE(compare({}).match);
}

TEST(Stills, TwoCardsOfOneRollHaveTheirOwnFolders) {
    CardRecord first;
    first.roll = u"A001"_s;
    first.day = u"2026-03-01"_s;
    // Copies carry the id of the first card too, so each needs a new one to count as another card.
    CardRecord second = first, nextDay = first;
    second.id = QUuid::createUuid();
    nextDay.id = QUuid::createUuid();
    nextDay.day = u"2026-03-02"_s;
    const QList<CardRecord> cards{first, second, nextDay};
    const QString root = AppPaths::support() + u"/Berichte/Film-1/"_s;
    const auto folderOf = [&](const CardRecord& card, const QList<CardRecord>& cards) {
        return Stills::cardFolder(card, u"Film/1"_s, cards);
    };
    // The slash in the project name becomes a hyphen, or it would open another folder level.
    EXPECT_EQ(folderOf(first, cards), root + u"2026-03-01/Standbilder/A001"_s);
    EXPECT_EQ(folderOf(nextDay, cards), root + u"2026-03-02/Standbilder/A001"_s);
    const QString own = folderOf(second, cards);
    EXPECT_TRUE(own.startsWith(root + u"2026-03-01/Standbilder/A001 "_s));
    // The folder must be the same whether or not the list already holds the card. Otherwise stills
    // made before it is recorded would lie in another folder than later ones.
    EXPECT_EQ(folderOf(second, {first}), own) << "before the history knows it";
}

TEST(Stills, TwoClipsOfOneNameHaveTheirOwnFiles) {
    // The order is mixed on purpose: 100MEDIA gets the plain name although 101MEDIA is listed
    // before it. Names that differ only in case count as the same, so mvi_0001 needs a number too.
    const std::pair<const char*, const char*> clips[] = {
        {"101MEDIA/MVI_0001.MOV", "/card/MVI_0001_3.jpg"},  // "_2" has a clip of its own
        {"100MEDIA/MVI_0001.MOV", "/card/MVI_0001.jpg"},
        {"100MEDIA/MVI_0001.WAV", "/card/MVI_0001.jpg"},  // the sound to the first
        {"101MEDIA/MVI_0001_2.MOV", "/card/MVI_0001_2.jpg"},
        {"102MEDIA/mvi_0001.MOV", "/card/mvi_0001_4.jpg"},
    };
    QStringList paths;
    for (const auto& [clip, file] : clips) paths << clip;
    const auto files = Stills::clipFiles(u"/card"_s, paths);
    for (const auto& [clip, file] : clips) EXPECT_EQ(files[clip], file);
}

}  // namespace
