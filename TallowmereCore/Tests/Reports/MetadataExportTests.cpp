/*
 * Exports clips as CSV, ALE and Final Cut XML and reads the result back with separate parsers, so
 * a value has to survive the whole way. clip() gives a plain clip that the tests bend, and
 * aleLine() picks one clip's cells out of the first log. The checks cover awkward names,
 * timecodes, frame rates and cells that a spreadsheet would calculate.
 */
#include "Reports/MetadataExport.h"

#include <gtest/gtest.h>

#include "Kit/OtherPrograms.h"
#include "Kit/TestReports.h"

using namespace OtherPrograms;

namespace {

// Holds what separates or quotes in the formats: comma, quotes, semicolon, tab, both kinds of line
// break, and the signs that XML reserves.
const QString awkward = "a,\"b\"\r\n<c> & 'd'\te\rf;\n";

// 250 frames at 25 fps last 10 seconds, so a clip starting at 10:00:00:00 ends at 10:00:10:00.
ExportClip clip() {
    return {.meta = {.name = "A001C001",
                     .fps = 25,
                     .durationFrames = 250,
                     .audioChannels = 2,
                     .fileTimecode = Timecode{10, 0, 0, 0}},
            .file = "/media/FILM_A/A001/A001C001.MXF",
            .roll = "A001",
            .cameraName = "A-Cam",
            .day = "2026-12-31",
            .dayNumber = 3};
}

// Clip rows follow the line "Data". A tab or line break left in a name would shift the cells or
// rows, which shows in the cell count.
QStringList aleLine(const QList<ExportClip>& clips, qsizetype number = 0) {
    const QStringList lines = MetadataExport::ale(clips).first().content.split('\n');
    return lines.at(lines.indexOf("Data") + 1 + number).split('\t');
}

}  // namespace

TEST(MetadataExport, ListsStayReadableWhateverClipsAreCalled) {
    CardReport report = TestReports::card(3);
    report.clips[1].meta.name = awkward;
    const auto clips = readCSV(MetadataExport::clipCSV(report));
    // One header and three clips. The header takes index 0, so report.clips[1] is found at
    // clips[2].
    ASSERT_EQ(clips.size(), 4);
    for (const QList<QString>& record : clips) EXPECT_EQ(record.size(), 16);
    EXPECT_EQ(clips[2][0], awkward);
    EXPECT_EQ(clips[3][0], report.clips[2].meta.name);
    EXPECT_TRUE(MetadataExport::clipCSV(report).endsWith("\r\n"));

    ExportClip odd = clip();
    odd.meta.name = odd.cameraName = awkward;
    // XML 1.0 does not allow this control character even as an escape, so the reel name carries
    // U+FFFD in its place.
    odd.roll = "A\x01";
    odd.file = "/media/FILM A/100% #1?/" + awkward.trimmed() + ".MXF";
    const auto resolve = readCSV(MetadataExport::resolveCSV({odd, clip()}));
    ASSERT_EQ(resolve.size(), 3);
    EXPECT_EQ(resolve[1][1] + '/' + resolve[1][0], odd.file);
    EXPECT_EQ(resolve[1][3], awkward);
    EXPECT_EQ(resolve[2][5], "2026-12-31");

    EXPECT_EQ(aleLine({odd, clip()}, 0).size(), 14);
    EXPECT_EQ(aleLine({odd, clip()}, 1).size(), 14);

    const QString xml = MetadataExport::fcp7XML({odd, clip()}, awkward);
    EXPECT_EQ(readXML(xml, "/xmeml/bin/name"), awkward);
    EXPECT_EQ(readXML(xml, "//clip[1]/name"), awkward);
    EXPECT_EQ(readXML(xml, "//clip[1]//reel/name"), u"A\ufffd"_s);
    EXPECT_EQ(readXML(xml, "count(//clip/media/video/track/clipitem/file/media)"), "2");
    const QString url = readXML(xml, "//clip[1]//pathurl");
    ASSERT_TRUE(url.startsWith("file://localhost/media/FILM%20A/100%25%20%231%3F/"));
    EXPECT_EQ(QString::fromUtf8(QByteArray::fromPercentEncoding(url.mid(16).toLatin1())), odd.file);
}

TEST(MetadataExport, ALECountsWithEachClipsRate) {
    EXPECT_EQ(aleLine({clip()}),
              QStringList({"A001C001", "A001", "A001C001.MXF", "10:00:00:00", "10:00:10:00", "VA1A2", "A-Cam",
                           "A001", "DT03", "", "", "", "", "25"}));
    // Without a frame count the end comes from the seconds: 10.5 s at 25 fps are 262.5 frames,
    // rounded to 263, which is 10 seconds and 13 frames. At 50 fps they are 525 frames, or 10
    // seconds and 25 frames.
    ExportClip second = clip();
    second.meta.durationFrames.reset();
    second.meta.durationSeconds = 10.5;
    EXPECT_EQ(aleLine({second})[4], "10:00:10:13");
    second.meta.fps = 50;
    second.meta.audioChannels = 1;
    const QStringList line = aleLine({second});
    EXPECT_EQ(line[4], "10:00:10:25");
    EXPECT_EQ(line[5], "VA1");
    EXPECT_EQ(line[13], "50");
    second.meta.durationSeconds = second.meta.fps = std::nan("");
    EXPECT_EQ(aleLine({second})[4], "");
    ASSERT_EQ(MetadataExport::ale({}).size(), 1);
    EXPECT_TRUE(MetadataExport::ale({}).first().content.contains("VIDEO_FORMAT\t1080\n"));
}

// Avid refuses a whole log for one clip of another rate.
TEST(MetadataExport, ALEHasOneFrameRate) {
    ExportClip fast = clip(), unknown = clip();
    fast.meta.name = "fast";
    fast.meta.fps = 50;
    unknown.meta.name = "unknown";
    unknown.meta.fps.reset();
    const auto logs = MetadataExport::ale({clip(), fast, unknown});
    // The clip without a rate joins the 25 fps log instead of getting a log of its own. The first
    // log keeps the plain ending, and the second names its rate so that the two files differ.
    ASSERT_EQ(logs.size(), 2);
    EXPECT_EQ(logs[0].ending, ".ale");
    EXPECT_TRUE(logs[0].content.contains("FPS\t25\n"));
    EXPECT_TRUE(logs[0].content.contains("unknown\t"));
    EXPECT_FALSE(logs[0].content.contains("fast\t"));
    EXPECT_EQ(logs[1].ending, "_50fps.ale");
    EXPECT_TRUE(logs[1].content.contains("FPS\t50\n"));
    EXPECT_EQ(logs[1].content.split('\n').size(), 12);
}

TEST(MetadataExport, NamesFromCardsAreNoFormulas) {
    CardReport report = TestReports::card(1);
    // Spreadsheets calculate cells that begin with = or @. A leading apostrophe turns them into
    // text.
    report.clips[0].meta.name = "=cmd|' /C calc'!A0";
    report.clips[0].meta.path = "@a.mov";
    const auto clips = readCSV(MetadataExport::clipCSV(report));
    EXPECT_EQ(clips[1][0], "'=cmd|' /C calc'!A0");
    EXPECT_EQ(clips[1][1], "'@a.mov");
}

// A wrong rate plays a clip at the wrong speed.
TEST(MetadataExport, XMLKnowsTheSlowedRates) {
    struct Case {
        double fps;
        QString timebase, isNTSC;
    };
    // The format holds a whole timebase and a flag that slows it by 1000/1001: 24 with the flag is
    // 23.976. The rounded 23.98 must be recognised as well, while 12.5 is just rounded to 13
    // without the flag. A rate that is no number falls back to 25.
    for (const Case& one : {Case{23.976, "24", "TRUE"},
                            {24000.0 / 1001, "24", "TRUE"},
                            {23.98, "24", "TRUE"},
                            {29.97, "30", "TRUE"},
                            {47.952, "48", "TRUE"},
                            {59.94, "60", "TRUE"},
                            {119.88, "120", "TRUE"},
                            {24, "24", "FALSE"},
                            {25, "25", "FALSE"},
                            {60, "60", "FALSE"},
                            {12.5, "13", "FALSE"},
                            {1, "1", "FALSE"},
                            {std::nan(""), "25", "FALSE"}}) {
        ExportClip rated = clip();
        rated.meta.fps = one.fps;
        const QString xml = MetadataExport::fcp7XML({rated}, "DT03");
        EXPECT_EQ(readXML(xml, "//clip/rate/timebase"), one.timebase) << one.fps;
        EXPECT_EQ(readXML(xml, "//clip/rate/ntsc"), one.isNTSC) << one.fps;
    }
}
