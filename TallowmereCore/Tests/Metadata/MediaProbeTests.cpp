/*
 * Makes short clips in one temporary folder, runs MediaProbe::probe on them and compares the facts
 * it gives: codec, size, rate, timecode, sound and the sources these came from. Some tests change
 * bytes in a finished clip, or write files that merely pretend to be media, to reach cases an
 * encoder would not produce. The last tests call the helpers for rates, codec names and timecode
 * tracks directly, without a file. Files stay in the folder until the process ends, so tests share
 * them and a name may not be reused for other content.
 */
#include "Metadata/MediaProbe.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QFile>
#include <QtEndian>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"
#include "Timecode/LTCEncoder.h"

namespace {

// Created at the first call and kept until the program ends, so a clip made by one test can be
// used by the next.
const TemporaryFolder& folder() {
    static const TemporaryFolder folder;
    return folder;
}

// An existing file is returned as it is, whatever the options say. A name must therefore go with
// one set of options.
QString clip(const QString& name, const QString& options) {
    const QString path = folder().path(name);
    if (!QFile::exists(path)) TestClips::make(path, options);
    return path;
}

// The tests that alter bytes read this clip into memory and save the result under another name, so
// the file itself stays good for the others.
QString proRes() {
    return clip("ProRes.mov", "-c:v prores_ks -profile:v 3 -c:a pcm_s24le -timecode 10:00:00:00");
}

// Gives the number of bytes changed, which must not be 0.
void replaceLast(QByteArray& bytes, const QByteArray& marker, qsizetype offset, const QByteArray& value) {
    // The marker may occur several times in a movie file. The callers want the one in the sample
    // description, which comes last.
    const qsizetype found = bytes.lastIndexOf(marker);
    // A failed ASSERT leaves just this function, and it needs a void one. The test that called
    // goes on with unchanged bytes.
    ASSERT_GE(found, 0) << marker.toStdString();
    // As many bytes are overwritten as the value has, so the file keeps its length and the offsets
    // stored in it stay right.
    bytes.replace(found + offset, value.size(), value);
}

TEST(MediaProbe, ReadsTheFactsOfACamerasClips) {
    struct Case {
        const char* name;
        const char* options;
        const char* codec;
        qint64 width, height;
        double fps;
        const char* timecode;
        qint64 channels;
    };
    // The source is 320x180 at 25 frames a second unless the options say otherwise. In b.mp4 the
    // width is 320 * 4/3 = 426.67, cut to 426, while 102/101 in a.mov would give 323 and is
    // ignored. In g.avi the sound is mapped twice, and two tracks of one channel add up to 2.
    const Case cases[] = {
        // Pixels that are nearly square are square.
        {"a.mov", "-vf setsar=102/101 -c:v prores_ks -profile:v 0 -c:a pcm_s24le -ac 2 -timecode 10:00:00:00",
         "apco", 320, 180, 25, "10:00:00:00", 2},
        // The pixels are 4/3 as wide as high; a picture that is shown upright keeps its sides.
        {"b.mp4", "-c:v libx264 -r 30000/1001 -vf setsar=4/3 -metadata:s:v rotate=90 -timecode 01:00:00;02",
         "avc1", 426, 180, 29.97, "01:00:00;02", 1},
        {"c.mp4", "-c:v libx264 -r 60000/1001 -timecode 01:00:00;04", "avc1", 320, 180, 59.94, "01:00:00;04",
         1},
        {"d.mxf", "-c:v mpeg2video -c:a pcm_s16le -timecode 02:03:04:05", "mpeg2video", 320, 180, 25,
         "02:03:04:05", 1},
        {"e.mts", "-c:v libx264 -c:a ac3", "avc1", 320, 180, 25, "", 1},
        {"f.mkv", "-c:v mjpeg -c:a pcm_s16le -metadata:s:v timecode=03:00:00:00", "jpeg", 320, 180, 25,
         "03:00:00:00", 1},
        {"g.avi", "-c:v mjpeg -c:a pcm_s16le -map 0 -map 1 -map 1", "jpeg", 320, 180, 25, "", 2},
    };
    for (const Case& test : cases) {
        const ClipMetadata metadata = MediaProbe::probe(clip(test.name, test.options));
        // The probe is given a full path and reports the file name alone. The name without its
        // suffix is one letter in these cases, hence left(1) below.
        EXPECT_EQ(metadata.path, test.name);
        EXPECT_EQ(metadata.name, QString(test.name).left(1));
        EXPECT_EQ(metadata.codec, test.codec) << test.name;
        EXPECT_EQ(metadata.width, test.width) << test.name;
        EXPECT_EQ(metadata.height, test.height) << test.name;
        // Compared exactly, although 30000/1001 is 29.97003: the rate must already have been
        // snapped to its usual value.
        EXPECT_EQ(metadata.fps, test.fps) << test.name;
        EXPECT_EQ(metadata.fileTimecode, Timecode::parse(test.timecode)) << test.name;
        EXPECT_EQ(metadata.audioChannels, test.channels) << test.name;
        EXPECT_EQ(metadata.audioSampleRate, 48000) << test.name;
        // Sound packets and frames seldom end exactly at 2 seconds, so a tenth is allowed. A
        // missing duration becomes 0 and fails.
        EXPECT_NEAR(metadata.durationSeconds.value_or(0), 2, 0.1) << test.name;
        EXPECT_EQ(metadata.sources, QList<QString>{"avfoundation"}) << test.name;
    }
}

TEST(MediaProbe, ACoverIsNoPictureTrack) {
    const QString cover = folder().path("cover.jpg");
    TestClips::make(cover, "-frames:v 1");
    const QString path = folder().path("cover.m4a");
    // The picture goes in as a video stream marked attached_pic. A probe that merely looked for
    // video would report its codec and size.
    TestClips::make(path, "-f lavfi -i sine=r=48000:d=2 -i " + cover,
                    "-map 0 -map 1 -c:v copy -disposition:v attached_pic");
    const ClipMetadata metadata = MediaProbe::probe(path);
    EXPECT_FALSE(metadata.codec);
    EXPECT_FALSE(metadata.width);
    EXPECT_EQ(metadata.audioChannels, 1);
}

TEST(MediaProbe, FindsTimecodeInTheSound) {
    // Two stereo tracks; timecode on the first channel of the second one, from second 1 on.
    const std::vector<float> timecode = LTCEncoder::encode({10, 0, 0, 0}, 25, 4);
    // Two interleaved channels of 5 seconds at 48 kHz, all zero at first. With one second left
    // silent, 4 seconds remain for the signal, as many as are encoded.
    std::vector<float> samples(2 * 48000 * 5);
    // Sample n of the left channel is at 2 * n and that of the right at 2 * n + 1, so the right
    // one stays silent.
    for (size_t i = 0; i < timecode.size(); ++i) samples[2 * (48000 + i)] = timecode[i];
    const QString sound = folder().path("ltc.f32");
    TestFiles::write(
        sound, QByteArray(reinterpret_cast<const char*>(samples.data()), qsizetype(samples.size() * 4)));
    const QString path = folder().path("ltc.mov");
    // Track one is the sine, widened to stereo by -ac 2, and track two is the file made above. Its
    // left channel is thus the third of four.
    TestClips::make(
        path,
        "-f lavfi -i testsrc2=s=320x180:r=25:d=5 -f lavfi -i sine=r=48000:d=5 -f f32le -ar 48000 -ac 2 -i " +
            sound,
        "-map 0 -map 1 -map 2 -ac 2 -c:v libx264 -c:a pcm_s16le");

    const ClipMetadata found = MediaProbe::probe(path, 3);
    // 10:00:00:00 is heard one second into the clip, so the clip itself starts a second earlier.
    EXPECT_EQ(found.audioTimecode, Timecode::parse("09:59:59:00"));
    EXPECT_EQ(found.audioTimecodeChannel, 3);
    EXPECT_EQ(found.audioChannels, 4);
    EXPECT_EQ(found.sources, (QList<QString>{"avfoundation", "ltc"}));
    // The second argument limits how much sound is listened to. Neither nothing nor the silent
    // first second yields timecode, and "ltc" must then be missing from the sources too.
    for (const double seconds : {0.0, 1.0}) {  // it begins later
        const ClipMetadata silent = MediaProbe::probe(path, seconds);
        EXPECT_FALSE(silent.audioTimecode);
        EXPECT_EQ(silent.audioChannels, 4);
        EXPECT_EQ(silent.sources, QList<QString>{"avfoundation"});
    }
}

TEST(MediaProbe, ReadsWideTimecodeTracks) {
    QByteArray bytes = TestFiles::read(proRes());
    // Turns the sample description of the timecode track into the kind with 64-bit frame numbers.
    // The sample and the tables that lead to it must follow, which the rest of the test sees to.
    replaceLast(bytes, "tmcd", 0, "tc64");
    const qsizetype description = bytes.lastIndexOf("tc64");
    // One sample of 8 bytes, at the end of the file.
    const qsizetype size = bytes.indexOf("stsz", description);
    const qsizetype place = bytes.indexOf("stco", description);
    ASSERT_TRUE(size > 0 && place > 0);
    // The type of the argument decides the length: quint32 gives 4 bytes and qint64 gives 8, which
    // is why the calls below cast.
    const auto number = [](auto value) {
        value = qToBigEndian(value);
        return QByteArray(reinterpret_cast<const char*>(&value), sizeof value);
    };
    // Behind the four letters come 4 bytes of version and flags, then the size that holds for each
    // sample.
    bytes.replace(size + 8, 4, number(quint32(8)));
    // Here the number of entries comes in between, so the first offset is at 12. It points 8 bytes
    // past the present end, behind the header of the box appended next; bytes must not grow before
    // this line.
    bytes.replace(place + 12, 4, number(quint32(bytes.size() + 8)));
    // A box of 16 bytes, 8 of header and 8 of sample, of a type that readers skip. 25 * 3600 * 11
    // + 7 = 990007 frames are 11 hours and 7 frames.
    bytes += number(quint32(16)) + "free" + number(qint64(25 * 3600 * 11 + 7));
    TestFiles::write(folder().path("wide.mov"), bytes);
    EXPECT_EQ(MediaProbe::probe(folder().path("wide.mov")).fileTimecode, Timecode::parse("11:00:00:07"));
}

TEST(MediaProbe, HostileFilesHaveNoTracks) {
    const QByteArray good = TestFiles::read(proRes());
    const auto write = [](const char* name, const QByteArray& bytes) {
        TestFiles::write(folder().path(name), bytes);
    };
    write("empty.mov", {});
    write("truncated.mov", good.left(good.size() / 2));
    // The same noise under several suffixes, so that a reader chosen by the suffix gets to see it.
    for (const char* name :
         {"random.mov", "random.mxf", "random.mp3", "random.flac", "random.mts", "random.wav"})
        write(name, TestFiles::content(2'000'000));
    // This playlist and the list below name ProRes.mov, which proRes() has put into the same
    // folder. If they were followed, tracks would be found.
    write("playlist.mov", "#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\nProRes.mov\n#EXT-X-ENDLIST\n");
    write("list.mov", "ffconcat version 1.0\nfile ProRes.mov\n");
    // Describes a stream on a local port. Opening it would mean waiting for packets that nobody
    // sends.
    write("network.mov", "v=0\nc=IN IP4 127.0.0.1\nt=0 0\nm=video 5004 RTP/AVP 96\na=rtpmap:96 H264/90000\n");
    TestClips::make(folder().path("picture.jpg"), "-frames:v 1");
    write("picture.mov", TestFiles::read(folder().path("picture.jpg")));
    // Every box lies inside the one before.
    QByteArray nested;
    // A box counts its 8 bytes of header and what lies inside: with 3 left the sizes are 24, 16
    // and 8. A reader that calls itself for the contents would go 200,000 calls deep.
    for (quint32 left = 200'000; left > 0; --left) {
        const quint32 size = qToBigEndian(left * 8);
        nested += QByteArray(reinterpret_cast<const char*>(&size), 4) + (left % 2 ? "trak" : "moov");
    }
    write("nested.mov", nested);
    // Endless for all practical purposes.
    const std::pair<const char*, QByteArray> beginnings[] = {
        {"endless.mov", QByteArray::fromHex("00000010") + "ftypqt  " + QByteArray(4, 0)},
        {"endless.mp3", "ID3" + QByteArray::fromHex("0300007f7f7f7f")},
    };
    for (const auto& [name, start] : beginnings) {
        write(name, start);
        // Grows the file to 4 TiB without writing the bytes, so it takes hardly any space, yet
        // reading it to the end would take hours.
        ASSERT_EQ(truncate(folder().path(name).toUtf8(), 1LL << 42), 0);
    }
    // Opening a pipe to read blocks until somebody writes to it, and here nobody does. A probe
    // that simply opened it would hang the test.
    ASSERT_EQ(mkfifo(folder().path("pipe.mov").toUtf8(), 0600), 0);
    // The target is a good clip, so the empty result below shows that links are not followed.
    ASSERT_TRUE(QFile::link(proRes(), folder().path("link.mov")));

    for (const char* name :
         {"empty.mov", "truncated.mov", "random.mov", "random.mxf", "random.mp3", "random.flac", "random.mts",
          "random.wav", "playlist.mov", "list.mov", "network.mov", "picture.mov", "nested.mov", "endless.mov",
          "endless.mp3", "pipe.mov", "link.mov", "missing.mov", "."}) {
        // Ten seconds of sound are asked for, so that the search for timecode meets these files as
        // well. The last two names are a file that does not exist and the folder itself.
        const ClipMetadata metadata = MediaProbe::probe(folder().path(name), 10);
        EXPECT_EQ(metadata.unreadable, "no-tracks") << name;
        EXPECT_TRUE(metadata.sources.isEmpty()) << name;
    }
}

TEST(MediaProbe, NamesTheSizeOfPicturesThatAreTooLargeToDecode) {
    QByteArray bytes = TestFiles::read(proRes());
    // The width is 28 bytes behind the start of the codec's name and the height follows, 2 bytes
    // each: 0x7530 is 30,000. The frames in the file stay small, so the size must come from the
    // description.
    replaceLast(bytes, "apch", 28, "\x75\x30\x75\x30");
    TestFiles::write(folder().path("huge.mov"), bytes);
    const ClipMetadata metadata = MediaProbe::probe(folder().path("huge.mov"));
    EXPECT_EQ(metadata.width, 30'000);
    EXPECT_EQ(metadata.height, 30'000);
}

TEST(MediaProbe, SnapsMeasuredRates) {
    // A rate close to a usual one becomes that one: 23.99 is 0.01 from 24 and 0.014 from 23.976,
    // so it gives 24. 29.94 is 0.03 from 29.97 and stays. Others are rounded to three places, as
    // 12.3456 to 12.346.
    const std::pair<double, double> cases[] = {
        {23.976025, 23.976}, {25, 25},       {24.5, 24.5},      {47.95, 47.952},
        {23.99, 24},         {29.94, 29.94}, {12.3456, 12.346}, {29.9900001, 30},
    };
    for (const auto& [measured, usual] : cases)
        EXPECT_EQ(MediaProbe::normalizeFps(measured), usual) << measured;
}

TEST(MediaProbe, NamesCodecs) {
    EXPECT_EQ(MediaProbe::fourCC(0x61706368), "apch");
    // The code is filled up with a space at the end, which is dropped.
    EXPECT_EQ(MediaProbe::fourCC(0x72617720), "raw");
    // 0xe1 is not ASCII, so the whole code is given as a decimal number.
    EXPECT_EQ(MediaProbe::fourCC(0xe1706368), "3782239080");
    EXPECT_EQ(MediaProbe::fourCC(0x00000020), "32");  // no invisible characters in reports
}

TEST(MediaProbe, CountsTheTimecodeTracksOwnWay) {
    struct Case {
        TimecodeStart start;
        const char* expected;
    };
    // Frame number, drop frame flag, rate as a fraction, and frames counted per second. 1800 drop
    // frames fill the first minute, and the next begins at ;02 as 00 and 01 are left out. The case
    // with rate 25 is counted as 30 drop frame: 1800 + 1798 = 3598, so 3600 is ;04 of the second
    // minute. A count of -1 wraps to the end of the day; with no usable rate and no count there is
    // no timecode.
    const Case cases[] = {
        {{90000, 0, 30000, 1001, 30}, "00:50:00:00"},
        {{1800, 1, 30000, 1001, 30}, "00:01:00;02"},
        {{3600, 1, 60000, 1001, 60}, "00:01:00;04"},
        {{3600, 1, 25, 1, 25}, "00:02:00;04"},  // drop frame without a rate that knows it
        {{50, 0, 0, 0, 25}, "00:00:02:00"},
        {{-1, 0, 25, 1, 25}, "23:59:59:24"},
        {{50, 0, 1, 0, 0}, ""},
        {{50, 0, 1, 4'000'000'000, 0}, ""},
    };
    for (const Case& test : cases) {
        MediaFacts facts;
        facts.timecode = test.start;
        EXPECT_EQ(MediaProbe::readTimecodeTrack(facts), Timecode::parse(test.expected)) << test.expected;
    }
}

}  // namespace
