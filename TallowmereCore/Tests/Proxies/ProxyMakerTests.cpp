/*
 * Tests the look-up table reader, the proxy encoder and its helper process with media made in
 * temporary folders. Finished proxies are read back with MediaInspector and compared with the clip
 * frame by frame at a few points, so the checks cover what another program would find in the file.
 * Refusals are thrown as ProxyError and compared by their text through failure(). Later tests
 * cover when an existing proxy is replaced and what stays on disk after a refusal, a cancel or the
 * sudden end of the parent process.
 */
#include "Proxies/ProxyMaker.h"

#include <errno.h>
#include <gtest/gtest.h>

#include <QDir>

#include "Kit/Eventually.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"
#include "Metadata/MediaHelper.h"
#include "Metadata/MediaInspector.h"
#include "Stills/Stills.h"
#include "Support/Program.h"
#include "Volumes/Shell.h"

namespace {

using ProxyMaker::LUT, ProxyMaker::ProxyError, ProxyMaker::Size;

// Gives the text of a ProxyError, or an empty string if the work succeeds. Another kind of
// exception passes through, so it can't be mistaken for the expected refusal.
QString failure(const std::function<void()>& work) {
    try {
        work();
    } catch (const ProxyError& error) {
        return QString::fromUtf8(error.what());
    }
    return {};
}

// Two points per axis, red and blue exchanged.
const char exchanged[] =
    "0 0 0\n0 0 1\n0 1 0\n0 1 1\n"
    "1 0 0\n1 0 1\n1 1 0\n1 1 1\n";

TEST(ProxyMaker, ReadsLookUpTables) {
    const TemporaryFolder folder;
    const auto load = [&](const QByteArray& text) {
        TestFiles::write(folder.path("Warm.cube"), text);
        return LUT::load(folder.path("Warm.cube"));
    };
    // Windows line endings, digits in the title and in a comment, and an empty line must not be
    // taken for entries.
    const QByteArray entries = QByteArray(exchanged).replace("\n", "\r\n");
    const LUT lut = load("TITLE \"a 1 2 3\"\r\n# 1 2 3\r\n\r\nLUT_3D_SIZE 2\r\n" + entries);
    EXPECT_EQ(lut.size, 2);
    EXPECT_EQ(lut.name, "Warm");
    // Two points per axis make 2 * 2 * 2 = 8 entries. Each is held as four floats of 4 bytes, with
    // a 1 added as the fourth, so 8 * 16 = 128 bytes.
    EXPECT_EQ(lut.data.size() * qsizetype(sizeof(float)), 128);
    EXPECT_EQ(lut.data.first(8), (QList<float>{0, 0, 0, 1, 0, 0, 1, 1})) << "red changes fastest";

    // The second entry becomes 5 20 -1. Red is 5 of 10 and gives 0.5; green is 20 of 10 and is
    // held to 1; blue has a domain from 0 to 0 and must still give 0, not the result of a division
    // by zero. Floats 4 to 7 hold this entry.
    const LUT scaled = load(QByteArray("LUT_3D_SIZE 2\nDOMAIN_MIN 0 0 0\nDOMAIN_MAX 10 10 0\nRANGE 0 1\n") +
                            QByteArray(exchanged).replace("0 0 1", "5 20 -1"));
    EXPECT_EQ(scaled.data.mid(4, 4), (QList<float>{0.5f, 1, 0, 1}));

    const char sizeError[] = "LUT: unexpected size or entries";
    // Size 3 would need 27 entries where 8 follow. Tabs between the numbers and a DOMAIN_MIN with
    // two values instead of three are refused with the same text as a wrong count.
    const std::pair<QByteArray, const char*> broken[] = {
        {"LUT_1D_SIZE 2\n0 0 0\n1 1 1\n", "LUT: 1D LUTs are not supported"},
        {QByteArray("LUT_3D_SIZE 3\n") + exchanged, sizeError},
        {QByteArray("LUT_3D_SIZE two\n") + exchanged, sizeError},
        {"LUT_3D_SIZE 65\n", sizeError},
        {QByteArray("LUT_3D_SIZE 2\n") + QByteArray(exchanged).replace(' ', '\t'), sizeError},
        {QByteArray("LUT_3D_SIZE 2\nDOMAIN_MIN 0 0\n") + exchanged, sizeError},
    };
    for (const auto& [text, error] : broken)
        EXPECT_EQ(failure([&] { load(text); }), error) << text.toStdString();
    EXPECT_EQ(failure([&] { LUT::load(folder.path("missing.cube")); }), "LUT: not readable");
}

TEST(ProxyMaker, MakesWhatEditorsCanLinkToTheClip) {
    const TemporaryFolder folder;
    struct Case {
        const char* clip;
        const char* options;
        Size size;
        const char* codec;
        QSize picture;
        double fps;
        qint64 channels;
    };
    const char large[] = "-f lavfi -i testsrc2=s=2048x1080:r=30000/1001:d=1 -f lavfi -i sine=r=48000:d=1";
    // The picture is wider than 16:9, so the width decides and the height follows, rounded to an
    // even number: 1920 * 1080 / 2048 = 1012.5 gives 1012, and 1280 * 1080 / 2048 = 675 gives 676.
    // The first clip maps its sound twice and so must give two channels. The MXF clips have
    // B-frames, which are stored in another order than they are shown.
    const Case cases[] = {
        {"a.mov", "-c:v prores_ks -map 0 -map 1 -map 1 -c:a pcm_s24le -timecode 10:00:00;02", Size::hd,
         "hvc1", QSize(1920, 1012), 29.97, 2},
        {"b.mxf", "-c:v mpeg2video -g 12 -bf 2 -c:a pcm_s16le -timecode 10:00:00;02", Size::hd720, "avc1",
         QSize(1280, 676), 29.97, 1},
        // Nothing in this one tells when its pictures are shown.
        {"c.mxf", "-c:v libx264 -preset ultrafast -g 12 -bf 2 -c:a pcm_s16le -timecode 10:00:00;02",
         Size::hd720, "avc1", QSize(1280, 676), 29.97, 1},
    };
    for (const Case& test : cases) {
        const QString clip = folder.path(test.clip);
        TestClips::make(clip, large, test.options);
        const QString proxy =
            ProxyMaker::proxyFile(QFileInfo(clip).completeBaseName(), folder.path("new/Proxy"));
        EXPECT_EQ(proxy, folder.path("new/Proxy/") + QString(test.clip).left(1) + "_proxy.mov");
        // The test doesn't create new/Proxy itself; the folder has to come into being along with
        // the first proxy.
        ASSERT_TRUE(ProxyMaker::make(clip, proxy, test.size));
        const ClipMetadata made = MediaInspector::read(proxy);
        EXPECT_EQ(made.codec, test.codec);
        EXPECT_EQ(made.width, test.picture.width());
        EXPECT_EQ(made.height, test.picture.height());
        EXPECT_EQ(made.fps, test.fps);
        EXPECT_EQ(made.fileTimecode, Timecode::parse("10:00:00;02"));
        EXPECT_EQ(made.audioChannels, test.channels);
        // At 29.97 pictures per second one lasts about 0.033 s, so the tolerance is little more
        // than a single picture.
        EXPECT_NEAR(made.durationSeconds.value_or(0), 1, 0.04);
        // Both end with the same frame.
        for (const double place : {0.0, 1.0}) {
            const auto ours = Stills::avStillOnly(proxy, place, 64),
                       theirs = Stills::avStillOnly(clip, place, 64);
            ASSERT_TRUE(ours && theirs);
            for (const QPoint point : {QPoint(5, 16), QPoint(16, 16), QPoint(30, 8), QPoint(60, 10)}) {
                const QColor a = ours->pixelColor(point), b = theirs->pixelColor(point);
                // The differences of the three channels are added up and must stay below 60 of a
                // possible 765, which leaves room for scaling and lossy coding.
                EXPECT_LT(std::abs(a.red() - b.red()) + std::abs(a.green() - b.green()) +
                              std::abs(a.blue() - b.blue()),
                          60)
                    << test.clip << place << point.x();
            }
        }
        EXPECT_FALSE(ProxyMaker::make(clip, proxy, test.size)) << "it is there already";
    }
    // One file for each of the three cases. Hidden files are counted too, so a temporary file left
    // behind would show here.
    EXPECT_EQ(QDir(folder.path("new/Proxy")).entryList(QDir::Files | QDir::Hidden).size(), 3);
}

// Nobody but its maker can decode the clip. The camera has also written a small one.
TEST(ProxyMaker, ShowsTheCamerasDoubleOfWhatCannotBeDecoded) {
    const TemporaryFolder folder;
    const QString clip = folder.path("A001.braw"), small = folder.path("Proxy/A001.mp4");
    // Makes a proxy and returns the timecode that ended up in it. A ProxyError leaves the lambda
    // before the check, so failure() can be put around it.
    const auto timecodeOf = [&](const char* proxy) {
        EXPECT_TRUE(ProxyMaker::make(clip, folder.path(proxy), Size::hd720)) << proxy;
        return MediaInspector::read(folder.path(proxy)).fileTimecode;
    };
    TestClips::make(folder.path("A001.mov"), "-c:v prores_ks -timecode 10:00:00:20");
    // Exchanges the ProRes codec tags for one that the decoder doesn't know, while the container
    // and its timecode stay readable. Old and new tags both have four bytes, so the sizes and
    // offsets inside the file still hold.
    TestFiles::write(
        clip, TestFiles::read(folder.path("A001.mov")).replace("apcn", "brxq").replace("apch", "brxq"));
    // There is no Proxy folder yet, so nothing can take the place of the clip.
    EXPECT_EQ(failure([&] { timecodeOf("alone.mov"); }), "clip cannot be opened");
    TestFiles::make(folder.path(), {{"Proxy/"}});
    TestClips::make(small, "-c:v libx264 -timecode 00:00:00:00");
    // With equal picture rates the timecode comes from the clip, although the small one begins at
    // zero.
    EXPECT_EQ(timecodeOf("same-rate.mov"), Timecode::parse("10:00:00:20"));
    TestClips::make(small, "-c:v libx264 -r 10 -timecode 10:00:00:08");
    // At 10 pictures per second the frames count from 0 to 9, so frame 20 of the clip's timecode
    // doesn't exist there. The small one's own timecode is used instead.
    EXPECT_EQ(timecodeOf("other-rate.mov"), Timecode::parse("10:00:00:08"));
}

// The camera began again with the same name, or has restored a clip that was cut off.
TEST(ProxyMaker, MakesOneAgainThatIsOlderThanTheClip) {
    const TemporaryFolder folder;
    const QString clip = folder.path("a.mov"), proxy = folder.path("a_proxy.mov");
    const Date recorded = dateFromSeconds(1'772'366'401);
    TestClips::make(clip, "-c:v prores_ks");
    // Dates the clip relative to the recording and tells whether make() wrote a new proxy.
    const auto isMade = [&](int secondsLater) {
        TestFiles::setModified(clip, recorded + std::chrono::seconds(secondsLater));
        return ProxyMaker::make(clip, proxy, Size::hd720);
    };
    // The content isn't examined: even a text file is kept as the proxy while its date is not too
    // old.
    TestFiles::write(proxy, "of an earlier release");
    EXPECT_FALSE(isMade(0));
    TestFiles::setModified(proxy, recorded - std::chrono::hours(1));
    EXPECT_TRUE(isMade(0));
    EXPECT_FALSE(isMade(0));
    EXPECT_FALSE(isMade(2)) << "FAT keeps no odd seconds";
    // The proxy was written just now, yet a clip dated three seconds after the recording counts as
    // newer. So a proxy must carry the date of its clip and not the time of its making, with two
    // seconds of tolerance.
    EXPECT_TRUE(isMade(3));
    EXPECT_FALSE(isMade(0)) << "a clip that comes from another copy";
}

TEST(ProxyMaker, ChangesColoursByTheTable) {
    const TemporaryFolder folder;
    TestClips::make(folder.path("red.mov"), "-f lavfi -i color=red:s=1280x720:r=25:d=1",
                    "-vf scale=out_color_matrix=bt709,format=yuv422p10le -c:v prores_ks");
    // Red changes fastest, so pure red looks up the second entry, 0 0 1, and has to come out as
    // blue.
    TestFiles::write(folder.path("a.cube"), QByteArray("LUT_3D_SIZE 2\n") + exchanged);
    ProxyMaker::make(folder.path("red.mov"), folder.path("blue.mov"), Size::hd720,
                     LUT::load(folder.path("a.cube")));
    const QColor colour = Stills::avStillOnly(folder.path("blue.mov"), 0)->pixelColor(600, 300);
    EXPECT_LT(colour.red(), 10);
    EXPECT_LT(colour.green(), 10);
    EXPECT_GT(colour.blue(), 245);
}

TEST(ProxyMaker, LeavesNothingUnfinished) {
    const TemporaryFolder folder;
    TestClips::make(folder.path("sound.wav"), "-f lavfi -i sine=r=48000:d=1", "-c:a pcm_s24le");
    const QString proxy = folder.path("new/proxy.mov");
    EXPECT_EQ(failure([&] { ProxyMaker::make(folder.path("sound.wav"), proxy, Size::hd); }),
              "clip cannot be opened");

    TestClips::makeLong(folder.path("long.mov"));
    TestFiles::write(folder.path("new/.proxy.mov.tmpart.mov"), "left by an earlier one");
    CancelToken cancel;
    std::jthread user([&] {
        // The text left behind is 22 bytes long. Another size, or 0 for a missing file, shows that
        // make() has begun with the temporary file, so the cancel arrives during the work and not
        // before it.
        eventually([&] { return QFileInfo(folder.path("new/.proxy.mov.tmpart.mov")).size() != 22; });
        cancel.cancel();
    });
    EXPECT_EQ(failure([&] { ProxyMaker::make(folder.path("long.mov"), proxy, Size::hd, {}, &cancel); }),
              "cancelled");
    EXPECT_TRUE(QDir(folder.path("new")).isEmpty(QDir::Files | QDir::Hidden));
}

// The shell script opens the proxy as descriptor 3, starts the helper in the background, prints
// its process number and waits. Ending the shell therefore leaves the helper without its parent.
TEST(ProxyMaker, TheHelperEndsWithTheApplication) {
    const TemporaryFolder folder;
    TestClips::makeLong(folder.path("long.mov"));
    // The shell stands for the application. It is ended without a chance to end the helper.
    const QString script = u"\"$0\" \"$1\" hevc 1920 1080 '' '' 3>\"$2\" & echo $!; wait"_s;
    CancelToken cancel;
    QString helper;
    // The output holds the helper's process number, which gives its entry in /proc. The cancel
    // waits until the proxy has its first bytes, so the helper is surely at work when the shell
    // ends.
    const auto endWhenStarted = [&](QByteArray& output) {
        helper = u"/proc/"_s + output.trimmed();
        EXPECT_TRUE(eventually([&] { return QFileInfo(folder.path("proxy.mov")).size() > 0; }));
        EXPECT_TRUE(QFileInfo::exists(helper));
        cancel.cancel();
        return true;
    };
    Shell::run(u"/bin/sh"_s,
               {u"-c"_s, script, Program::helper(u"ProxyHelper"_s), folder.path("long.mov"),
                folder.path("proxy.mov")},
               std::nullopt, 60, endWhenStarted, &cancel);
    // The helper is a child of the shell and not of this test, so it can't be waited for directly.
    // Its entry in /proc going away shows that it has ended.
    EXPECT_TRUE(eventually([&] { return !QFileInfo::exists(helper); }));
    EXPECT_FALSE(MediaHelper::facts(folder.path("proxy.mov"))) << "it went on to the end";
}

}  // namespace
