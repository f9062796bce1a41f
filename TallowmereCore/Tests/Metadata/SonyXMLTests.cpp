/*
 * Parses sidecar files of Sony cameras from text in memory and compares the result, first as a
 * whole and then for damaged input. Further tests take its parts one by one: change points of the
 * timecode, the packed values in them, and the time zone. Two small helpers that work on what
 * cameras report, short model names and serial numbers, are tested at the end. A sidecar that can
 * be read but lacks a fact gives a result without that fact; one that cannot be read gives no
 * result.
 */
#include "Metadata/SonyXML.h"

#include <gtest/gtest.h>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Metadata/SerialNumber.h"
#include "Metadata/SonyModels.h"
#include "Support/ISO8601.h"

namespace {

// As a camera writes it, shortened.
const char* const sidecar = R"(<?xml version="1.0" encoding="UTF-8"?>
<NonRealTimeMeta xmlns="urn:schemas-professionalDisc:nonRealTimeMeta:ver.2.20"
                 xmlns:lib="urn:schemas-professionalDisc:lib:ver.2.1" lastUpdate="2024-03-05T14:22:10+01:00">
  <Duration value="1500"/>
  <LtcChangeTable tcFps="25" halfStep="false">
    <LtcChange frameCount="120" value="24595923" status="increment"/>
    <LtcChange frameCount="0" value="17452301" status="increment"/>
    <LtcChange frameCount="1499" value="17462401" status="end"/>
  </LtcChangeTable>
  <CreationDate value="2024-03-05T14:22:10+01:00"/>
  <VideoFormat>
    <VideoRecPort port="DIRECT"/>
    <VideoFrame videoCodec="AVC_3840_2160_HP@L51" captureFps="50p" formatFps="25p"/>
    <VideoLayout pixel="3840" numOfVerticalLine="2160" aspectRatio="16:9"/>
  </VideoFormat>
  <AudioFormat numOfChannel="4"><AudioRecPort port="DIRECT" audioCodec="LPCM16"/></AudioFormat>
  <Device manufacturer=" Sony " modelName="ILME-FX6V" serialNo="05012345"/>
  <Lens modelName="FE 24-70mm F2.8 GM II"/>
  <AcquisitionRecord>
    <Group name="CameraUnitMetadataSet">
      <Item name="CaptureGammaEquation" value="rec709"/>
      <Item name="CaptureGammaEquation" value="s-log3-cine"/>
      <Item name="CaptureColorPrimaries" value="s-gamut3-cine"/>
      <Item name="ISO" value=""/>
      <Item name="ISO" value="800"/>
      <Item name="ISOSensitivity" value="1600"/>
      <Item name="ColorTemperature" value="5600K"/>
      <Item name="ShutterSpeedAngle" value="180"/>
    </Group>
  </AcquisitionRecord>
</NonRealTimeMeta>)";

// The bare root without a namespace is enough for the parser, so a case consists of its table
// alone.
QByteArray withTable(const char* table) {
    return QByteArray("<NonRealTimeMeta>") + table + "</NonRealTimeMeta>";
}

TEST(SonyXML, ReadsAWholeSidecar) {
    const auto meta = SonyXML::parse(sidecar);
    ASSERT_TRUE(meta);
    // The comparison covers the whole struct. A field that the parser newly fills from this
    // sidecar needs a line here, or the test fails.
    SonyClipMeta expected;
    // The spaces around the name in the sidecar are trimmed.
    expected.manufacturer = "Sony";
    expected.modelName = "ILME-FX6V";
    expected.serial = "05012345";
    // The moment is kept in UTC, 14:22:10 less one hour. The clock on the camera and its offset
    // are kept beside it, as they cannot be told from the moment alone.
    expected.creationDate = ISO8601::parse("2024-03-05T13:22:10Z");
    expected.creationWallClock = "2024-03-05T14:22:10";
    expected.creationOffsetSeconds = 3600;
    expected.durationFrames = 1500;
    expected.tcFps = 25;
    expected.dropFrame = false;
    // Taken from the point with frameCount 0, which is the second in the document: the points are
    // ordered by frame and not by position. 17452301 is read from the back, 01 23 45 17.
    expected.startTimecode = "01:23:45:17";
    expected.timecodeRunsBackwards = true;  // from the first change point to the second
    expected.videoCodec = "AVC_3840_2160_HP@L51";
    expected.captureFps = "50p";
    expected.formatFps = "25p";
    expected.width = 3840;
    expected.height = 2160;
    // The sidecar has two items for the gamma, rec709 first, and the second one counts.
    expected.gamma = "s-log3-cine";
    expected.primaries = "s-gamut3-cine";
    expected.lens = "FE 24-70mm F2.8 GM II";
    expected.audioChannels = 4;
    // The first ISO item is empty and is passed over, and ISOSensitivity with 1600 does not
    // replace the value found.
    expected.iso = "800";
    expected.whiteBalance = "5600K";
    expected.shutter = "180";
    expected.lastUpdate = "2024-03-05T14:22:10+01:00";
    EXPECT_EQ(*meta, expected);
}

TEST(SonyXML, WhatCannotBeReadIsAbsent) {
    // The root is recognised under a prefix too. Without content the result is an empty struct,
    // which differs from no result.
    EXPECT_EQ(SonyXML::parse("<x:NonRealTimeMeta xmlns:x='y'/>"), SonyClipMeta());
    // One unreadable value after another: letters behind digits, a number too large, a rate that
    // is not a number, a change point without a value, a name of one tab and a serial number of
    // zeros. Each leaves its field unset without spoiling the document.
    EXPECT_EQ(
        SonyXML::parse("<NonRealTimeMeta><Duration value='12x'/><VideoLayout pixel='99999999999999999999'/>"
                       "<LtcChangeTable tcFps='nan'><LtcChange/></LtcChangeTable>"
                       "<Device modelName='&#9;' serialNo='0000'/></NonRealTimeMeta>"),
        SonyClipMeta());
    // Another root, a root that is not closed and an empty text give no result at all.
    EXPECT_FALSE(SonyXML::parse("<Other/>"));
    EXPECT_FALSE(SonyXML::parse("<NonRealTimeMeta>"));
    EXPECT_FALSE(SonyXML::parse(""));
    EXPECT_FALSE(SonyXML::parseFile("/does/not/exist"));

    const TemporaryFolder folder;
    TestFiles::write(folder.path("ok.XML"), sidecar);
    // Spaces after the root are valid XML, so the size must be what makes the file be refused.
    TestFiles::write(folder.path("huge.XML"), QByteArray(sidecar) + QByteArray(5'000'000, ' '));
    EXPECT_TRUE(SonyXML::parseFile(folder.path("ok.XML")));
    EXPECT_FALSE(SonyXML::parseFile(folder.path("huge.XML")));
}

TEST(SonyXML, FindsTimecodeThatRunsBackwards) {
    struct Case {
        const char* table;
        bool backwards;
        const char* start;
    };
    // The values are packed from the back: 24595909 is 09:59:59:24, one frame before 10:00:00:00,
    // and is let pass; 23595909 is two before and counts. Without a rate no judgement is made,
    // though the second point is an hour earlier. With half steps, 23 becomes 23 * 2 + 1 = 47 if
    // the mark for the second of the pair is set, and 24 without it becomes 48, the very next
    // frame.
    const Case cases[] = {
        {"<LtcChangeTable tcFps='25'><LtcChange value='00000010'/><LtcChange value='24595909'/></LtcChangeTable>",
         false, "10:00:00:00"},  // one frame back
        {"<LtcChangeTable tcFps='25'><LtcChange value='00000010'/><LtcChange value='23595909'/></LtcChangeTable>",
         true, "10:00:00:00"},
        {"<LtcChangeTable><LtcChange value='00000010'/><LtcChange value='00000009'/></LtcChangeTable>", false,
         "10:00:00:00"},  // no rate
        {"<LtcChangeTable tcFps='1e300'><LtcChange value='00000010'/><LtcChange value='x'/></LtcChangeTable>",
         true, "10:00:00:00"},
        {"<LtcChangeTable tcFps='25'><LtcChange value='0000001'/></LtcChangeTable>", false, "0000001"},
        // At 50 and 60 frames a second, pairs are counted: the last frame is the second of its pair.
        {"<LtcChangeTable tcFps='25' halfStep='true'><LtcChange value='23050080'/><LtcChange value='24050000'/></LtcChangeTable>",
         false, "00:00:05:47"},
        {"<LtcChangeTable tcFps='30' halfStep='true'><LtcChange value='54830000'/><LtcChange value='53830000'/></LtcChangeTable>",
         true, "00:00:03;29"},
    };
    for (const Case& test : cases) {
        const auto meta = SonyXML::parse(withTable(test.table));
        ASSERT_TRUE(meta);
        EXPECT_EQ(meta->timecodeRunsBackwards, test.backwards) << test.table;
        EXPECT_EQ(meta->startTimecode, test.start) << test.table;
    }
}

TEST(SonyXML, CountsEveryFrameOfFastClips) {
    // The result is dereferenced unchecked, so these tables must be well-formed XML.
    const auto meta = [](const char* table) { return *SonyXML::parse(withTable(table)); };
    // A half step means two frames for each one counted, so 25 becomes 50.
    EXPECT_EQ(meta("<LtcChangeTable tcFps='25' halfStep='true'/>").tcFps, 50);
    EXPECT_EQ(meta("<LtcChangeTable tcFps='30' halfStep='false'/>").tcFps, 30);
    // What cameras wrote for the last of 298 frames, and of 210.
    EXPECT_EQ(SonyXML::decodeLtcValue("23050080", 25).timecode.frames(50), 297);
    // At 30 the mark is in the byte of the seconds, at 25 in that of the hours. 54 is frame 14
    // with the drop frame bit and 83 is second 3 with the mark: 3 * 60 + 14 * 2 + 1 = 209.
    EXPECT_EQ(SonyXML::decodeLtcValue("54830000", 30).timecode.frames(59.94), 209);
}

TEST(SonyXML, DecodesPackedTimecode) {
    struct Case {
        const char *value, *text;
        bool dropFrame;
    };
    // Two digits each for frames, seconds, minutes and hours, in that order. 40 in the first pair
    // is the drop frame bit and shows as a semicolon. Flags are masked off before the digits are
    // read: BF leaves 3F, which is 3 * 10 + 15 = 45. A text that is not eight digits long comes
    // back unchanged.
    const Case cases[] = {
        {"00000010", "10:00:00:00", false}, {"24595923", "23:59:59:24", false},
        {"17452301", "01:23:45:17", false}, {"40000010", "10:00:00;00", true},
        {"1F000000", "00:00:00:25", false}, {"BF8080C0", "00:00:00:45", false},
        {"0000001", "0000001", false},      {"", "", false},
    };
    for (const Case& test : cases) {
        // Without a rate no pairs are counted, so the frame number is not doubled.
        const SonyXML::LtcValue ltc = SonyXML::decodeLtcValue(test.value);
        EXPECT_EQ(ltc.text, test.text);
        EXPECT_EQ(ltc.timecode.dropFrame, test.dropFrame) << test.value;
    }
}

TEST(SonyXML, ReadsTheTimeZone) {
    struct Case {
        const char* date;
        std::optional<qint64> seconds;
    };
    // Hours and minutes share the sign: -05:30 is -(5 * 3600 + 30 * 60) = -19800. Z is a known
    // offset of 0, whereas a date without a zone has none. The colon is required.
    const Case cases[] = {
        {"2024-03-05T14:22:10+02:00", 7200},
        {"2024-03-05T14:22:10.5-05:30", -19800},
        {"2024-03-05T14:22:10Z", 0},
        {"2024-03-05T14:22:10", {}},
        {"2024-03-05T14:22:10+0200", {}},
        {"+2:00", {}},
        {"", {}},
    };
    for (const Case& test : cases) EXPECT_EQ(SonyXML::parseOffset(test.date), test.seconds) << test.date;
}

TEST(SonyModels, KnowsShortNames) {
    struct Case {
        const char *code, *name;
    };
    // Codes are matched by how they begin, so a further letter for the region does no harm. Where
    // two beginnings fit, the longer one must win. An unknown code is returned as it is.
    const Case cases[] = {
        {"ILME-FX6V", "FX6"},       {"ILCE-6700", "A6700"},
        {"ILME-FX6VX", "FX6"},      {"ILCE-7SM3K", "A7S III"},  // also begins with ILCE-7S
        {"HDR-CX900", "HDR-CX900"}, {"", ""},
    };
    for (const Case& test : cases) EXPECT_EQ(SonyModels::shortName(test.code), test.name) << test.code;
    EXPECT_EQ(SonyModels::shortName(std::nullopt), std::nullopt);
}

TEST(SerialNumber, DropsPlaceholders) {
    // Values that devices give when they have no number: zeros, and -1 in its spellings, as
    // 4294967295 is 0xFFFFFFFF. Blanks around them are removed before the comparison.
    for (const char* none :
         {"00000000", "0", "FFFFFFFF", "ffffffff", " -1\t", "4294967295", "0xFFFFFFFF", " ", ""})
        EXPECT_EQ(SerialNumber::normalize(none), std::nullopt) << none;
    EXPECT_EQ(SerialNumber::normalize(std::nullopt), std::nullopt);
    // Leading zeros belong to the number and stay.
    EXPECT_EQ(SerialNumber::normalize(" 00012345 "), "00012345");
    // Mixed case is not taken for a placeholder, unlike the two spellings above.
    EXPECT_EQ(SerialNumber::normalize("FfFfFfFf"), "FfFfFfFf");
}

}  // namespace
