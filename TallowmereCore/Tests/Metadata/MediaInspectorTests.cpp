#include "Metadata/MediaInspector.h"

#include <gtest/gtest.h>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"

namespace {

struct Codec {
    std::optional<QString> profile;
    std::optional<qint64> bits;
    std::optional<QString> chroma;

    bool operator==(const Codec&) const = default;
};

Codec parse(void (*parser)(const QByteArray&, ClipMetadata&), const char* record, const Codec& before = {}) {
    ClipMetadata metadata;
    metadata.codecProfile = before.profile;
    metadata.bitDepth = before.bits;
    metadata.chromaSubsampling = before.chroma;
    parser(QByteArray::fromHex(record), metadata);
    return {metadata.codecProfile, metadata.bitDepth, metadata.chromaSubsampling};
}

TEST(MediaInspector, ReadsH264Configurations) {
    const Codec before{"before", 16, "before"};
    struct Case {
        const char* record;
        Codec expected;
    };
    // Version, profile, flags, level, length size; one sequence set of 2 bytes, one picture set of 1 byte.
    const Case cases[] = {
        {"01640029ff e1 0002aabb 01 0001cc fdf8f8", {"High @ L4.1", 8, "4:2:0"}},
        {"01640029ff e1 0002aabb 01 0001cc fefaf8", {"High @ L4.1", 10, "4:2:2"}},
        {"01640029ff e1 0002aabb 01 0001cc fefa", {"High @ L4.1", 16, "before"}},
        {"014d001eff e1 0002aabb 01 0001cc", {"Main @ L3.0", 16, "before"}},
        {"017a0029ff e1 0002aabb 01 0001cc", {"High 4:2:2 @ L4.1", 10, "4:2:2"}},
        {"016e0029ff e1 0002aabb 01 0001cc", {"High 10 @ L4.1", 10, "4:2:0"}},
        {"01f40029ff e1 0002aabb 01 0001cc", {"High 4:4:4 @ L4.1", 16, "4:4:4"}},
        {"012c0029ff e1 0002aabb 01 0001cc", {std::nullopt, 16, "before"}},
        {"017a0029ff e1 0002aabb", {"High 4:2:2 @ L4.1", 16, "before"}},  // ends early
        {"017a0029ff ff 00", {"High 4:2:2 @ L4.1", 16, "before"}},
        {"017a0029ff e1", before},
    };
    for (const Case& test : cases)
        EXPECT_EQ(parse(MediaInspector::parseAVC, test.record, before), test.expected) << test.record;
    EXPECT_EQ(parse(MediaInspector::parseAVC, "014d001eff e1 0002aabb 01 0001cc"),
              (Codec{"Main @ L3.0", 8, "4:2:0"}));
    EXPECT_EQ(parse(MediaInspector::parseAVC, "0164001eff e1 ffffaabb 01 0001cc").profile, "High @ L3.0");
}

TEST(MediaInspector, ReadsHEVCConfigurations) {
    const std::pair<const char*, Codec> cases[] = {
        {"0102000000000000000000009600000 0f9fa0000000000", {"Main 10 @ L5.0", 10, "4:2:0"}},
        {"01040000000000000000000096000000fefa0000000000", {"Main 4:2:2 10 @ L5.0", 10, "4:2:2"}},
        {"01090000000000000000000099000000fdf80000000000", {"Profil 9 @ L5.1", 8, "4:2:0"}},
        {"01020000000000000000000096000000f9fa", {}},
    };
    for (const auto& [record, expected] : cases)
        EXPECT_EQ(parse(MediaInspector::parseHEVC, record), expected) << record;
}

TEST(MediaInspector, DescribesAClip) {
    const TemporaryFolder folder;
    const QString path = folder.path("clip.MOV");
    TestClips::make(
        path,
        "-c:v prores_ks -profile:v 3 -timecode 10:00:00:00 -metadata make=ARRI -metadata model=Mini -vf setparams=color_trc=bt709:color_primaries=bt2020:colorspace=bt2020nc");
    const ClipMetadata metadata = MediaInspector::read(path);
    EXPECT_EQ(metadata.name, "clip");
    EXPECT_EQ(metadata.path, path);
    EXPECT_EQ(metadata.codec, "ProRes 422 HQ");
    EXPECT_EQ(metadata.codecName, "ProRes 422 HQ");
    EXPECT_EQ(metadata.bitDepth, 10);
    EXPECT_EQ(metadata.chromaSubsampling, "4:2:2");
    EXPECT_GT(metadata.bitrateMbps.value_or(0), 0.1);
    EXPECT_EQ(metadata.transfer, "Rec. 709");
    EXPECT_EQ(metadata.colorProfile, "Rec. 709");
    EXPECT_EQ(metadata.primaries, "Rec. 2020");
    EXPECT_EQ(metadata.matrix, "Rec. 2020");
    EXPECT_EQ(metadata.manufacturer, "ARRI");
    EXPECT_EQ(metadata.model, "Mini");
    EXPECT_EQ(metadata.fileTimecode, Timecode::parse("10:00:00:00"));
    EXPECT_EQ(metadata.timecodeSource, TimecodeSource::file);
    EXPECT_EQ(metadata.fileSize, quint64(TestFiles::read(path).size()));
    EXPECT_TRUE(metadata.creationDate);
    EXPECT_EQ(metadata.container, "QuickTime");
}

TEST(MediaInspector, KnowsFromACopyWhenItWasRecorded) {
    const TemporaryFolder folder;
    TestFiles::make(folder.path(), {{"a.wav"}});
    EXPECT_EQ(MediaInspector::read(folder.path("a.wav")).creationDate, TestFile().modified);
}

TEST(MediaInspector, PassesOverTagsThatNoCameraWrites) {
    const TemporaryFolder folder;
    TestClips::make(folder.path("a.mov"),
                    "-c:v prores_ks -metadata model=Mini -metadata make=" + QString(2000, 'x'));
    const ClipMetadata metadata = MediaInspector::read(folder.path("a.mov"));
    EXPECT_EQ(metadata.model, "Mini");
    EXPECT_FALSE(metadata.manufacturer);
}

TEST(MediaInspector, ReadsTheCodecOfContainersWithoutAConfiguration) {
    const TemporaryFolder folder;
    TestClips::make(folder.path("a.mxf"), "-c:v libx264 -pix_fmt yuv422p10 -level 4.1 -c:a pcm_s16le");
    const ClipMetadata metadata = MediaInspector::read(folder.path("a.mxf"));
    EXPECT_EQ(metadata.codecName, "H.264 (AVC)");
    EXPECT_EQ(metadata.codecProfile, "High 4:2:2 @ L4.1");
    EXPECT_EQ(metadata.bitDepth, 10);
    EXPECT_EQ(metadata.chromaSubsampling, "4:2:2");
}

TEST(MediaInspector, PrefersTheSidecarOfASonyClip) {
    const TemporaryFolder folder;
    TestClips::make(folder.path("C0001.MP4"), "-c:v libx264 -pix_fmt yuv420p");
    TestFiles::write(
        folder.path("c0001m01.xml"),
        R"(<?xml version="1.0"?><NonRealTimeMeta><Device manufacturer="Sony" modelName="ILME-FX3"/>
                        <VideoFormat><VideoFrame videoCodec="AVC_3840_2160_HP@L51" captureFps="25p" formatFps="25p"/>
                        </VideoFormat></NonRealTimeMeta>)");
    const ClipMetadata metadata = MediaInspector::read(folder.path("C0001.MP4"));
    EXPECT_EQ(metadata.manufacturer, "Sony");
    EXPECT_EQ(metadata.codec, "AVC_3840_2160_HP@L51");
    EXPECT_EQ(metadata.codecName, "H.264 (AVC)");
    EXPECT_EQ(metadata.sources, (QList<QString>{"sony-xml", "avfoundation"}));
}

TEST(MediaInspector, FindsSonySidecars) {
    const TemporaryFolder folder;
    TestFiles::make(folder.path(),
                    {{"1/C0001M01.XML"}, {"2/c0001m01.xml"}, {"3/C0001.xml"}, {"4/C0002M01.XML"}});
    EXPECT_EQ(MediaInspector::sonySidecar(folder.path("1/C0001.MP4")), folder.path("1/C0001M01.XML"));
    EXPECT_EQ(MediaInspector::sonySidecar(folder.path("2/C0001.MP4")), folder.path("2/c0001m01.xml"));
    EXPECT_EQ(MediaInspector::sonySidecar(folder.path("3/C0001.MP4")), folder.path("3/C0001.xml"));
    EXPECT_FALSE(MediaInspector::sonySidecar(folder.path("4/C0001.MP4")));
    EXPECT_FALSE(MediaInspector::sonySidecar(folder.path("5/C0001.MP4")));
}

TEST(MediaInspector, SaysWhatItCanOfAnUnreadableFile) {
    const TemporaryFolder folder;
    TestFiles::write(folder.path("clip.xyz"), "no clip");
    const ClipMetadata metadata = MediaInspector::read(folder.path("clip.xyz"));
    EXPECT_EQ(metadata.unreadable, "no-tracks");
    EXPECT_EQ(metadata.fileSize, 7);
    EXPECT_EQ(metadata.container, "XYZ");
    EXPECT_FALSE(MediaInspector::read(folder.path("missing.mov")).fileSize);
}

}  // namespace
