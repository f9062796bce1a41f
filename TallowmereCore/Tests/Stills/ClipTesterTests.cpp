/*
 * Makes clips with FFmpeg, damages chosen bytes and checks the verdict: ok, defective or
 * untestable, with its reasons. No result at all is a fourth outcome, kept for cases that say
 * nothing about the clip, such as a missing file, a crashed or cancelled helper or a drive that
 * cannot be read. Damage is mostly written over the old bytes without changing the length, so that
 * the offsets stored in the clip still hold. One test swaps the helper program for the whole
 * process and has to put it back.
 */
#include "Stills/ClipTester.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QtEndian>

#include "Kit/Eventually.h"
#include "Kit/ProcessorTime.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Support/Program.h"

namespace {

// A missing result gives the same empty list as a result without reasons, so the list alone does
// not tell them apart.
QStringList reasons(const std::optional<ClipTestResult>& result) {
    QStringList texts;
    for (const LText& reason : result ? result->reasons : QList<LText>()) texts << reason.en;
    return texts;
}

// Long clips with few key frames, so that most pictures need others before them.
constexpr char inputs[] = "-f lavfi -i testsrc2=s=320x180:r=25:d=4 -f lavfi -i sine=r=48000:d=4";

TEST(ClipTester, GoodClipsPass) {
    const TemporaryFolder folder;
    // Containers and codecs that differ in how a picture is found: open groups whose first
    // pictures lean on the group before, an index in fragments, and formats in which each picture
    // stands alone.
    const std::pair<const char*, const char*> clips[] = {
        {"open.mp4", "-c:v libx264 -preset veryfast -x264-params open-gop=1:keyint=25:bframes=3"},
        {"open.mts", "-c:v libx264 -preset veryfast -x264-params open-gop=1:keyint=25:bframes=3"},
        {"hevc.mov",
         "-c:v libx265 -preset ultrafast -x265-params log-level=none:open-gop=1:keyint=25:bframes=4 -tag:v hvc1"},
        {"long.mxf", "-c:v mpeg2video -bf 2 -g 12 -c:a pcm_s24le"},
        {"prores.mov", "-c:v prores_ks -c:a pcm_s24le"},
        {"fragments.mp4", "-c:v libx264 -g 25 -movflags frag_keyframe+empty_moov"},
        {"motion.avi", "-c:v mjpeg -c:a pcm_s16le"},
    };
    for (const auto& [name, options] : clips) {
        TestClips::make(folder.path(name), inputs, options);
        const auto result = ClipTester::test(folder.path(name), {}, CardFamily::unknown, true);
        ASSERT_TRUE(result) << name;
        EXPECT_EQ(result->status, ClipTestStatus::ok) << name << reasons(result).join(u"; ").toStdString();
        // No path was given to the test, so the name of the file stands in for it.
        EXPECT_EQ(result->path, name);
        // Containers measure the length differently, hence the tolerance.
        EXPECT_NEAR(result->durationSeconds.value_or(0), 4, 0.2) << name;
        // The first, the middle and the last picture.
        EXPECT_EQ(result->framesDecoded, 3) << name;
        EXPECT_EQ(result->videoTracks, 1) << name;
        EXPECT_EQ(result->audioTracks, 1) << name;
        // Two of the four seconds at 48000 samples each. The sound file below has just one second
        // and gives 48000.
        EXPECT_EQ(result->audioSamplesRead, 96000) << name;
    }
    // Neither pictures nor sound are needed.
    TestClips::make(folder.path("sound.wav"), "-f lavfi -i sine=r=48000:d=1", "-c:a pcm_s24le");
    EXPECT_EQ(ClipTester::test(folder.path("sound.wav"))->audioSamplesRead, 48000);
    TestClips::make(folder.path("silent.mov"), inputs, "-an -c:v prores_ks");
    EXPECT_EQ(ClipTester::test(folder.path("silent.mov"))->status, ClipTestStatus::ok);

    // Some cameras write a wrong length before the pictures.
    QByteArray header = TestFiles::read(folder.path("motion.avi"));
    // The four bytes before hdrl hold the length of the list, lowest byte first, so this makes it
    // 3 too small.
    header[header.indexOf("hdrl") - 4] = char(header[header.indexOf("hdrl") - 4] - 3);
    TestFiles::write(folder.path("header.avi"), header);
    EXPECT_EQ(ClipTester::test(folder.path("header.avi"))->status, ClipTestStatus::ok);
}

TEST(ClipTester, SaysWhatIsBroken) {
    const TemporaryFolder folder;
    // With faststart the index comes before the media, so mdat is the last atom and the media
    // reaches to the end of the file.
    TestClips::make(folder.path("good.mov"), inputs, "-c:v prores_ks -an -movflags faststart");
    const QByteArray good = TestFiles::read(folder.path("good.mov"));
    // The first byte behind the type of the atom. The 4 bytes of its length lie at media - 8.
    const qsizetype media = good.indexOf("mdat") + 4;
    QByteArray broken = good;
    const qsizetype middle = media + (good.size() - media) / 2;
    // As many zeros as bytes taken out, 60,000 on either side of the middle, so the last picture
    // stays where the index says and can be decoded.
    broken.replace(middle - 60'000, 120'000, QByteArray(120'000, '\0'));
    QByteArray cut = good;
    // With a length of 0 the atom itself cannot tell that something is missing; the 1000 bytes
    // show against the places of the pictures in the index.
    cut.replace(media - 8, 4, QByteArray(4, '\0'));  // it reaches to the end of the file, wherever that is
    cut.chop(1000);
    QByteArray foreign = good;
    // The first apch is the codec's tag in the index, as that lies before the pictures.
    foreign.replace(foreign.indexOf("apch"), 4, "xocn");

    struct Case {
        const char* name;
        QByteArray content;
        ClipTestStatus status;
        QStringList reasons;
        // How many of the three pictures are decoded. Damage in the middle leaves 2, as the last
        // one is still tried; a file that is cut off gives 0.
        qint64 frames;
    };
    const Case cases[] = {
        {"middle.mov", broken, ClipTestStatus::defective, {"middle frame cannot be decoded"}, 2},
        {"cut.mov", cut, ClipTestStatus::defective, {"file is truncated (1000 bytes missing)"}, 0},
        {"codec.mov",
         foreign,
         ClipTestStatus::untestable,
         {"video codec cannot be decoded, structure checked only"},
         0},
        {"empty.mov", "", ClipTestStatus::defective, {"zero bytes"}, 0},
        {"A001.R3D",
         "anything",
         ClipTestStatus::untestable,
         {"format cannot be decoded on this Mac, structure checked only"},
         0},
        {"noise.avi", TestFiles::content(100'000), ClipTestStatus::defective, {"file cannot be opened"}, 0},
    };
    for (const Case& test : cases) {
        TestFiles::write(folder.path(test.name), test.content);
        // The path given here is the one reported, not that of the file on the disk.
        const auto result = ClipTester::test(folder.path(test.name), u"Clip/1"_s);
        ASSERT_TRUE(result) << test.name;
        EXPECT_EQ(result->status, test.status) << test.name;
        EXPECT_EQ(reasons(result), test.reasons) << test.name;
        EXPECT_EQ(result->framesDecoded, test.frames) << test.name;
        EXPECT_EQ(result->path, "Clip/1");
    }
}

// Zeros are what a lost cluster looks like. The clips are long enough for an MXF file to have its index in
// several parts, and for a decoder to pass off a picture that comes seconds late as the wanted one.
TEST(ClipTester, FindsWhatIsMissingInLongClips) {
    const TemporaryFolder folder;
    constexpr char seconds30[] = "-f lavfi -i testsrc2=s=320x180:r=25:d=30 -f lavfi -i sine=r=48000:d=30";
    const QString xdcam = u"-c:v mpeg2video -bf 2 -g 12 -b:v 4M -minrate 4M -maxrate 4M -bufsize 1M"_s;
    const QString intra = u"-c:v libx264 -preset ultrafast -g 1 -b:v 6M"_s;
    const QString h264 = u"-c:v libx264 -preset ultrafast -g 25 -bf 2 -b:v 4M"_s;
    const QString hevc = u"-c:v libx265 -preset ultrafast -x265-params log-level=none:keyint=25 -b:v 3M"_s;
    const QString motion = u"-c:v mjpeg -q:v 3 -c:a pcm_s16le"_s;
    const QString first = u"first frame cannot be decoded"_s, middle = u"middle frame cannot be decoded"_s,
                  last = u"last frame cannot be decoded"_s;
    struct Case {
        const char* name;
        QString options;
        // From 0.4 to 0.6 of a file of 10,000,000 bytes, for example, 2,000,000 bytes become
        // zeros. Cases of truncation use begin alone and drop all that follows.
        double begin, end;  // parts of the file
        QString reason;
    };
    // Most damage starts a little behind the beginning so that the header survives and the clip
    // still opens; the case that starts at 0.0002 is there to hit the header.
    const Case cases[] = {
        {"long.mxf", xdcam, 0.02, 0.9, middle},
        {"long.mxf", xdcam, 0.45, 0.55, middle},
        {"intra.mxf", intra, 0.02, 0.9, middle},
        {"intra.mxf", intra, 0.3, 0.6, middle},
        {"intra.mxf", intra, 0.0002, 0.02, u"file cannot be opened"_s},
        {"long.mp4", h264, 0.0005, 0.39, first},
        {"long.mp4", h264, 0.4, 0.6, middle},
        {"hevc.mp4", hevc, 0.0005, 0.1, first},
        {"long.mts", h264, 0.45, 0.55, middle},
        {"long.mts", h264, 0.9, 1, last},
        {"motion.avi", motion, 0.001, 0.1, first},
        {"motion.avi", motion, 0.45, 0.55, middle},
        {"motion.avi", motion, 0.9, 1, last},
        {"film.mkv", h264, 0.4, 0.505, middle},
        {"atom.mxf", u"-an -f mxf_opatom -c:v dnxhd -profile:v dnxhr_lb -pix_fmt yuv422p"_s, 0.4, 0.6,
         middle},
        {"cut.mkv", h264, 0.6, 1, u"file is truncated"_s},
        {"cut.avi", u"-c:v mpeg4 -b:v 2M"_s, 0.6, 1, u"file is truncated"_s},
        {"cut.wav", u"-vn"_s, 0.6, 1, u"file is truncated"_s},
        {"cut-rf64.wav", u"-vn -rf64 always"_s, 0.6, 1, u"file is truncated"_s},
        {"cut.w64", u"-vn"_s, 0.6, 1, u"file is truncated"_s},
    };
    QStringList good;
    for (const Case& test : cases) {
        const QString path = folder.path(test.name);
        // Made anew for each case, because the case before may have left its damage in a file of
        // the same name.
        TestClips::make(path, seconds30, test.options);
        if (!good.contains(test.name))
            EXPECT_EQ(ClipTester::test(path)->status, ClipTestStatus::ok) << test.name;
        // Clips that several cases share are checked undamaged just once, which saves time.
        good << test.name;
        QByteArray content = TestFiles::read(path);
        const auto begin = qsizetype(double(content.size()) * test.begin),
                   end = qsizetype(double(content.size()) * test.end);
        if (test.reason.contains(u"truncated"))
            content.truncate(begin);
        else
            content.replace(begin, end - begin, QByteArray(end - begin, 0));
        TestFiles::write(path, content);
        const auto result = ClipTester::test(path);
        EXPECT_EQ(result->status, ClipTestStatus::defective) << test.name << test.begin;
        // Other reasons may stand beside the expected one, so it has to be among them but not
        // alone.
        EXPECT_TRUE(reasons(result).join(u"; ").contains(test.reason))
            << test.name << test.begin << reasons(result).join(u"; ").toStdString();
    }
    // A recorder that lost its power never filled in the length.
    QByteArray unfinished = TestFiles::read(folder.path("cut.wav"));
    // The four bytes behind data are the length of the sound. With 0 in them the file must count
    // neither as truncated nor as empty.
    unfinished.replace(unfinished.indexOf("data") + 4, 4, QByteArray(4, 0));
    TestFiles::write(folder.path("unfinished.wav"), unfinished);
    EXPECT_EQ(reasons(ClipTester::test(folder.path("unfinished.wav"))), QStringList());
}

// FFmpeg opens them, but knows nothing of what is in them.
TEST(ClipTester, RawFormatsInMXFAreUntestable) {
    const TemporaryFolder folder;
    const QString path = folder.path("raw.mxf");
    TestClips::make(path, inputs, "-c:v mpeg2video -c:a pcm_s24le");
    QByteArray clip = TestFiles::read(path);
    // The labels of the codec and of its wrapping become private ones.
    for (const char* label : {"0401010304010202", "040101020d010301"}) {
        const QByteArray known = QByteArray::fromHex(label);
        // The fifth and sixth of the eight bytes change, so 0401010304010202 becomes
        // 040101030e060202. The length stays the same, and nothing in the file moves.
        clip.replace(known, known.first(4) + QByteArray::fromHex("0e06") + known.sliced(6));
    }
    TestFiles::write(path, clip);
    EXPECT_EQ(ClipTester::test(path)->status, ClipTestStatus::untestable);
}

// FFmpeg goes on behind the damage and numbers the pictures as if nothing had been there.
TEST(ClipTester, FindsAnOverwrittenPartOfAnMXF) {
    const TemporaryFolder folder;
    const QByteArray index = QByteArray::fromHex("060e2b34025301010d01020101100100");
    for (const char* codec : {"-c:v mpeg2video -bf 2 -g 12 -b:v 8M", "-c:v mpeg2video -g 1 -b:v 20M",
                              "-c:v libx264 -g 25 -bf 2 -b:v 8M"}) {
        TestClips::make(folder.path("good.mxf"), inputs, codec + u" -c:a pcm_s24le"_s);
        const QByteArray good = TestFiles::read(folder.path("good.mxf"));
        // A quarter of the file, once as noise and once as zeros, laid from three eighths to five
        // eighths so that the middle picture is hit and the first and last are not.
        for (const QByteArray& noise :
             {TestFiles::content(good.size() / 4), QByteArray(good.size() / 4, 0)}) {
            QByteArray broken = good;
            broken.replace(good.size() / 2 - noise.size() / 2, noise.size(), noise);
            TestFiles::write(folder.path("broken.mxf"), broken);
            EXPECT_EQ(reasons(ClipTester::test(folder.path("broken.mxf"))),
                      QStringList{"middle frame cannot be decoded"})
                << codec;
        }
        // Without an index nobody knows where the middle is, which is no damage.
        QByteArray searched = good;
        // Changes the sixth byte of the key from 0x53 to 0x7f, so that a reader no longer knows
        // the block as an index. The copy is needed because replace works in place.
        searched.replace(index, QByteArray(index).replace(5, 1, "\x7f"));
        TestFiles::write(folder.path("searched.mxf"), searched);
        EXPECT_EQ(ClipTester::test(folder.path("searched.mxf"))->status, ClipTestStatus::ok) << codec;
    }
}

TEST(ClipTester, FindsAnOverwrittenPartOfAnAVCHDClip) {
    const TemporaryFolder folder;
    // Interlaced pictures with B-frames, so two fields make a picture and many pictures depend on
    // others.
    TestClips::make(folder.path("good.mts"), inputs,
                    "-c:v libx264 -flags +ildct+ilme -x264-params tff=1:bframes=3:keyint=25 -b:v 8M");
    QByteArray content = TestFiles::read(folder.path("good.mts"));
    const qsizetype size = content.size() / 4;
    // Noise of a quarter of the file around its middle, with the beginning and the end left whole.
    content.replace(content.size() / 2 - size / 2, size, TestFiles::content(size));
    TestFiles::write(folder.path("broken.mts"), content);
    EXPECT_EQ(reasons(ClipTester::test(folder.path("broken.mts"))),
              QStringList{"middle frame cannot be decoded"});
}

// A camera goes on in the next file when one is full, in the middle of a picture.
TEST(ClipTester, TheFilesOfALongAVCHDClipAreWhole) {
    const TemporaryFolder folder;
    TestClips::make(folder.path("long.mts"), inputs, "-c:v libx264 -g 12 -bf 2 -b:v 8M -c:a ac3");
    const QByteArray content = TestFiles::read(folder.path("long.mts"));
    for (const int percent : {37, 50, 66}) {
        // Rounds down to whole transport packets of 188 bytes: 37 percent of 1,000,000 is 370,000
        // and becomes 369,984. The cut falls between packets but may well split a picture.
        const qsizetype end = content.size() * percent / 100 / 188 * 188;
        TestFiles::write(folder.path("1.mts"), content.first(end));
        TestFiles::write(folder.path("2.mts"), content.sliced(end));
        // The first part may end within a picture and the second may begin within one, and neither
        // may be called damage.
        for (const char* part : {"1.mts", "2.mts"})
            EXPECT_EQ(reasons(ClipTester::test(folder.path(part))), QStringList()) << part << percent;
    }
}

// A clip that needs longer than its time has no verdict, and a broken one would go unnoticed.
TEST(ClipTester, DamageInALongClipIsFoundSoon) {
    const TemporaryFolder folder;
    const QString good = folder.path("good.mp4"), broken = folder.path("broken.mp4");
    TestClips::make(folder.path("part.mp4"), "-f lavfi -i testsrc2=s=640x360:r=25:d=4",
                    "-c:v libx264 -preset ultrafast -g 25 -bf 2");
    // The part plays once and is repeated 100 times, which makes 404 seconds. Copying the streams
    // avoids encoding all that again.
    TestClips::make(good, "-stream_loop 100 -i " + folder.path("part.mp4"), "-c copy");
    QByteArray content = TestFiles::read(good);
    // Replaced by the same number of bytes, so the index at the end of the file still points to
    // the right places.
    content.replace(content.size() / 2 - 100'000, 200'000, TestFiles::content(200'000));
    TestFiles::write(broken, content);

    const double start = processorTime();
    EXPECT_EQ(ClipTester::test(good, {}, {}, true)->status, ClipTestStatus::ok);
    const double middle = processorTime();
    EXPECT_EQ(reasons(ClipTester::test(broken)), QStringList{"middle frame cannot be decoded"});
    // The limit is a ratio, so it holds on slow and fast machines: if the whole clip takes 10
    // seconds, the verdict on the broken one has to come within 2.
    EXPECT_LT(processorTime() - middle, (middle - start) / 5);  // the whole clip takes that long
}

// Hands made-up answers straight to the judge, so no clip and no helper are needed.
TEST(ClipTester, JudgesWhatMediaHelperTells) {
    using Outcome = MediaHelper::Answers::Outcome;
    const MediaHelper::Answers none{.outcome = Outcome::noMedia};
    // The same answer is judged by the family of the card: a format known to be beyond the decoder
    // is untestable, anything else that does not open is defective.
    EXPECT_EQ(reasons(ClipTester::judge("a.mxf", "a", CardFamily::sonyVeniceXOCN, none)),
              QStringList{"format cannot be decoded on this Mac, structure checked only"});
    EXPECT_EQ(reasons(ClipTester::judge("a.mxf", "a", {}, none)), QStringList{"file cannot be opened"});

    MediaHelper::Answers answers{.outcome = Outcome::answered};
    answers.facts =
        MediaFacts{.tracks = {{.kind = TrackKind::audio}, {.kind = TrackKind::audio}}, .duration = 0};
    // One track is damaged and the other good. A single bad track is enough for the reason, and
    // the samples of the good one still count.
    answers.test = MediaTest{.sound = {{MediaVerdict::damaged, 0}, {MediaVerdict::good, 96000}}};
    const auto result = ClipTester::judge("a.wav", "a", {}, answers);
    EXPECT_EQ(reasons(result), (QStringList{"duration is zero", "audio track cannot be read"}));
    EXPECT_EQ(result->audioSamplesRead, 96000);

    // A duration that is not known is not 0.
    answers.facts->duration.reset();
    // Takes away the damaged track, so that an unknown duration is all that is left to object to.
    answers.test->sound.removeFirst();
    EXPECT_EQ(ClipTester::judge("a.wav", "a", {}, answers)->status, ClipTestStatus::ok);
}

TEST(ClipTester, GivesNoVerdictWithoutAnAnswer) {
    const TemporaryFolder folder;
    EXPECT_FALSE(ClipTester::test(folder.path("missing.mov")));
    // A clip of this kind is untestable when it is there, but a missing one gets no verdict.
    EXPECT_FALSE(ClipTester::test(folder.path("missing.r3d")));

    TestClips::make(folder.path("good.mov"), "-c:v prores_ks");
    // Puts a script in the place of the helper and makes it executable, as it is started like a
    // program.
    const auto pretend = [&](const char* script) {
        TestFiles::write(folder.path("MediaHelper"), script);
        QFile::setPermissions(folder.path("MediaHelper"),
                              QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    };
    Program::setHelperFolder(folder.path());
    // The helper dies of a signal, which says nothing about the clip.
    pretend("#!/bin/sh\nkill -SEGV $$\n");
    EXPECT_FALSE(ClipTester::test(folder.path("good.mov")));

    // One that hangs ends with the wait for it.
    pretend("#!/bin/sh\necho $$ > \"$0.id\"\nexec sleep 100\n");
    CancelToken cancel;
    std::jthread impatient([&] {
        // Cancels once the number is written, so that the helper is surely running by then and the
        // file can be read below.
        eventually([&] { return QFile(folder.path("MediaHelper.id")).size() > 1; });
        cancel.cancel();
    });
    EXPECT_FALSE(ClipTester::test(folder.path("good.mov"), {}, {}, false, &cancel));
    const QString process = u"/proc/"_s + TestFiles::read(folder.path("MediaHelper.id")).trimmed();
    // The entry in /proc remains until a dead process has been waited for, so this also proves
    // that the helper was collected and not just killed.
    EXPECT_TRUE(eventually([&] { return !QFile::exists(process); }));
    // The folder counts for the whole process, and later tests would run the script without this.
    Program::setHelperFolder(TEST_BIN_DIR);
}

TEST(ClipTester, AnUnreadableDriveMakesNoClipDefective) {
    NEEDS_DISKS();
    TestDrive drive({.faulty = true});
    const TemporaryFolder folder;
    // Made beside the drive, so that its bytes are at hand to pick the places where reading shall
    // fail.
    TestClips::make(folder.path("good.mov"), inputs, "-c:v prores_ks -an");
    const QByteArray clip = TestFiles::read(folder.path("good.mov"));
    // A picture, and the atom at the end that describes the movie.
    for (const qsizetype place : {clip.size() / 2, clip.lastIndexOf("moov")}) {
        TestFiles::write(drive.path("good.mov"), clip);
        // Drops what the system keeps in memory, as reads from there would never reach the fault.
        drive.eject();
        drive.connect();
        // Sixteen bytes of the clip itself mark the place, first in the pictures and then at the
        // index.
        drive.faults().strike(Fault::Fail, Transfer::Read, clip.mid(place, 16));
        EXPECT_FALSE(ClipTester::test(drive.path("good.mov"))) << place;
        // The same file passes as soon as the drive can be read, so the failure was never the
        // clip's.
        drive.faults().heal();
        EXPECT_EQ(ClipTester::test(drive.path("good.mov"))->status, ClipTestStatus::ok);
    }
}

TEST(ClipTester, AnOutsideToolJudgesTheSame) {
    const TemporaryFolder folder;
    const QString clip = folder.path("open.mp4");
    TestClips::make(clip, inputs,
                    "-c:v libx264 -preset veryfast -x264-params open-gop=1:keyint=25:bframes=3");
    const auto result = ClipTester::ffmpegTest(clip, u"open"_s);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->status, ClipTestStatus::ok);
    EXPECT_EQ(result->framesDecoded, 3);
    // The end of the sound is no place for a picture.
    TestClips::make(clip, "-f lavfi -i testsrc2=s=320x180:r=25:d=2 -f lavfi -i sine=r=48000:d=4",
                    "-c:v libx264");
    // The pictures end after 2 seconds and the sound after 4. The last picture has to be sought at
    // the end of the pictures, or a good clip would fail.
    EXPECT_EQ(ClipTester::ffmpegTest(clip, u"open"_s)->status, ClipTestStatus::ok);
    TestFiles::write(folder.path("noise.mp4"), TestFiles::content(1000));
    // Here noise gives no result, while the tester's own way calls a file it cannot open
    // defective.
    EXPECT_FALSE(ClipTester::ffmpegTest(folder.path("noise.mp4"), u"noise"_s));
}

}  // namespace
