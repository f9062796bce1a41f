#include "Metadata/ClipMetadataReader.h"

#include <gtest/gtest.h>

#include <QDateTime>
#include <limits>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"
#include "Metadata/FFprobe.h"

namespace {

Timecode timecode(const char* text) {
    return *Timecode::parse(text);
}

ClipRef clipAt(const char* mediaPath, std::optional<QString> sidecarPath = std::nullopt) {
    ClipRef clip;
    clip.name = "clip";
    clip.mediaPath = mediaPath;
    clip.sidecarPath = sidecarPath;
    return clip;
}

TEST(ClipMetadataReader, AsksTheSourcesInOrder) {
    const TemporaryFolder card;
    TestFiles::write(card.path("A/a.sidecar"), R"({"iso": 800})");
    TestClips::make(card.path("A/a.mov"), "-c:v prores_ks -c:a pcm_s24le -timecode 10:00:00:00");
    const ClipRef camera = clipAt("A/a.mov", "A/a.sidecar");
    const ClipMetadata read = ClipMetadataReader::read(camera, card.path());
    EXPECT_EQ(read.name, "clip");
    EXPECT_EQ(read.path, "A/a.mov");
    EXPECT_EQ(read.iso, "800");
    EXPECT_EQ(read.fps, 25);
    EXPECT_EQ(read.durationFrames, 50);
    EXPECT_EQ(read.fileTimecode, timecode("10:00:00:00"));
    EXPECT_EQ(read.timecodeSource, TimecodeSource::file);
    EXPECT_EQ(read.sources, (QList<QString>{"braw-sidecar", "avfoundation"}));

    // A camera's own XML wins over the file, and makes other sidecars needless.
    ClipRef sony = camera;
    sony.meta = SonyClipMeta();
    sony.meta->formatFps = "50p";
    sony.meta->startTimecode = "11:00:00:00";
    const ClipMetadata ofSony = ClipMetadataReader::read(sony, card.path());
    EXPECT_EQ(ofSony.fps, 50);
    EXPECT_EQ(ofSony.iso, std::nullopt);
    EXPECT_EQ(ofSony.fileTimecode, timecode("11:00:00:00"));
    EXPECT_EQ(ofSony.sources, (QList<QString>{"sony-xml", "avfoundation"}));
}

TEST(ClipMetadataReader, ReadsSound) {
    const TemporaryFolder card;
    TestClips::make(card.path("T01.WAV"), "-f lavfi -i sine=r=48000:d=2",
                    "-c:a pcm_s24le -write_bext 1 -metadata time_reference=172800000");
    const MetadataOptions alone{.useFFprobe = false};
    const ClipMetadata sound = ClipMetadataReader::read(clipAt("T01.WAV"), card.path(), alone);
    EXPECT_EQ(sound.sources, (QList<QString>{"avfoundation", "bwf"}));
    EXPECT_EQ(sound.fileTimecode, timecode("01:00:00:00"));
    EXPECT_EQ(sound.audioChannels, 1);
    if (!FFprobe::path()) GTEST_SKIP() << "ffprobe is not installed";
    EXPECT_EQ(ClipMetadataReader::read(clipAt("T01.WAV"), card.path()).sources,
              (QList<QString>{"avfoundation", "ffprobe", "bwf"}));
}

TEST(ClipMetadataReader, AMissingClipIsUnreadable) {
    ClipMetadata expected("clip", "no.wav");
    expected.unreadable = "no-tracks";
    EXPECT_EQ(ClipMetadataReader::read(clipAt("no.wav", "no.rmd"), "/does/not/exist"), expected);
}

TEST(ClipMetadataReader, ASonySidecarReplacesEverything) {
    ClipMetadata metadata("A001", "A001.MXF");
    metadata.model = "Own";
    metadata.serial = "1";
    metadata.lens = "old";
    metadata.fps = 50;
    metadata.durationSeconds = 3;
    SonyClipMeta sony;
    ClipMetadataReader::apply(sony, metadata);
    EXPECT_EQ(metadata.model, "Own");
    EXPECT_EQ(metadata.serial, std::nullopt);
    EXPECT_EQ(metadata.lens, std::nullopt);
    EXPECT_EQ(metadata.fps, std::nullopt);
    EXPECT_EQ(metadata.durationSeconds, 3);

    sony.modelName = "ILME-FX6V";
    sony.formatFps = "23.98p";
    sony.captureFps = "50p";
    sony.durationFrames = 23976;
    sony.gamma = "s-log3-cine";
    sony.primaries = "s-gamut3-cine";
    sony.startTimecode = "10:00:00:00";
    sony.dropFrame = true;
    ClipMetadataReader::apply(sony, metadata);
    EXPECT_EQ(metadata.model, "FX6");
    EXPECT_EQ(metadata.fps, 23.976);
    EXPECT_DOUBLE_EQ(*metadata.durationSeconds, 1000);
    EXPECT_EQ(metadata.colorProfile, "S-Log3 / S-Gamut3.Cine");
    EXPECT_EQ(metadata.fileTimecode, timecode("10:00:00;00"));

    sony.startTimecode = "0000001";  // no timecode: the earlier one stays
    ClipMetadataReader::apply(sony, metadata);
    EXPECT_EQ(metadata.fileTimecode, timecode("10:00:00;00"));
}

TEST(ClipMetadataReader, ReadsFrameRates) {
    struct Case {
        std::optional<QString> format, capture;
        std::optional<double> timecode, fps;
    };
    const Case cases[] = {
        {"25p", "50p", 24, 25},      {"p25", "59.94i", 24, 59.94}, {{}, "p", 24, 24},
        {"23.985p", {}, {}, 23.976}, {"23.995p", {}, {}, 23.995},  {{}, {}, {}, {}},
    };
    for (const Case& test : cases) {
        SonyClipMeta sony;
        sony.formatFps = test.format;
        sony.captureFps = test.capture;
        sony.tcFps = test.timecode;
        ClipMetadata metadata;
        ClipMetadataReader::apply(sony, metadata);
        EXPECT_EQ(metadata.fps, test.fps);
    }
}

TEST(ClipMetadataReader, MergingKeepsWhatIsKnown) {
    ClipMetadata source("other", "other.mov"), target("clip", "clip.mov");
    source.codec = "apch";
    source.fps = 25;
    source.durationSeconds = 2.5;
    source.durationFrames = 1;
    source.lens = "never taken";
    source.sources = {"avfoundation"};
    target.codec = "own";
    target.sources = {"red-rmd"};
    ClipMetadataReader::merge(source, target);
    ClipMetadata expected("clip", "clip.mov");
    expected.codec = "own";
    expected.fps = 25;
    expected.durationSeconds = 2.5;
    expected.durationFrames = 63;  // counted, and rounded up
    expected.sources = {"red-rmd", "avfoundation"};
    EXPECT_EQ(target, expected);

    target.durationFrames.reset();
    target.durationSeconds = 1e300;
    ClipMetadataReader::merge({}, target);
    EXPECT_EQ(target.durationFrames, std::nullopt);
}

TEST(ClipMetadataReader, SoundFilesFillWhatIsAbsent) {
    struct Case {
        std::optional<QString> speed, description;
        const char* timecode;  // of ten hours in samples
    };
    const Case cases[] = {
        {{}, {}, "10:00:00:00"},
        {"24000/1001", {}, "09:59:24:00"},  // 23.976 frames a second, counted as 24
        {"30/1", {}, "10:00:00:00"},
        {"5", "x sSPEED=030.000-NDF\r\n", "10:00:00:00"},
        {"025.000-ND", "sSPEED=030", "10:00:00:00"},
        {"1/0", "sspeed=030", "10:00:00:00"},
        {{}, "x sSPEED=029.970-DF\r\n", "10:00:00;01"},
        {{}, "x sSPEED=029.970-ND\r\n", "09:59:24:01"},
        {{}, "x sSPEED=025.000-DF\r\n", "10:00:00:00"},  // nobody counts so at this rate
    };
    for (const Case& test : cases) {
        BWFInfo bwf{.channels = 2, .sampleRate = 48000, .bitsPerSample = 16, .dataBytes = 192000};
        bwf.timeReference = 1728000000;
        bwf.ixmlSpeed = test.speed;
        bwf.description = test.description;
        ClipMetadata metadata;
        ClipMetadataReader::apply(bwf, metadata);
        EXPECT_EQ(metadata.fileTimecode->description(), test.timecode)
            << test.speed.value_or("-").toStdString();
        // At the usual rate, timecode that drops frames would be another time.
        EXPECT_EQ(metadata.fps.has_value(), metadata.fileTimecode->dropFrame);
        EXPECT_EQ(metadata.audioSampleRate, 48000);
        EXPECT_EQ(metadata.durationSeconds, 1);
    }
}

TEST(ClipMetadataReader, ReadsRecordersDates) {
    const double expected = double(QDateTime({2024, 5, 17}, {14, 3, 22}).toSecsSinceEpoch());
    struct Case {
        const char *date, *time;
        bool readable;
    };
    const Case cases[] = {
        {"2024-05-17", "14:03:22", true},  {"2024:05:17", "14:03:22", true},
        {"2024-05-17", "14-03-22", true},  {"2024-05-17", "14.03.22", true},
        {"2024:05:17", "14.03.22", false}, {"2024-13-17", "14:03:22", false},
        {"17.05.2024", "14:03:22", false},
    };
    for (const Case& test : cases) {
        BWFInfo bwf;
        bwf.originationDate = test.date;
        bwf.originationTime = test.time;
        ClipMetadata metadata;
        ClipMetadataReader::apply(bwf, metadata);
        EXPECT_EQ(metadata.creationDate,
                  test.readable ? std::optional(dateFromSeconds(expected)) : std::nullopt)
            << test.date << " " << test.time;
    }
}

TEST(ClipMetadataReader, ComparesTheTimecodes) {
    constexpr qint64 highest = std::numeric_limits<qint64>::max();
    struct Case {
        std::optional<Timecode> file, audio;
        TimecodeSource source;
        std::optional<qint64> offset;
    };
    const Timecode ten = timecode("10:00:00:00");
    const Case cases[] = {
        {{}, {}, TimecodeSource::none, {}},
        {ten, {}, TimecodeSource::file, {}},
        {{}, ten, TimecodeSource::audio, {}},
        {ten, timecode("09:59:59:20"), TimecodeSource::both, -5},
        {Timecode{-highest}, ten, TimecodeSource::both, highest},
        {ten, Timecode{-highest}, TimecodeSource::both, -highest - 1},
    };
    for (const Case& test : cases) {
        ClipMetadata metadata;
        metadata.fileTimecode = test.file;
        metadata.audioTimecode = test.audio;
        ClipMetadataReader::finishTimecode(metadata);
        EXPECT_EQ(metadata.timecodeSource, test.source);
        EXPECT_EQ(metadata.timecodeOffsetFrames, test.offset);
    }
}

}  // namespace
