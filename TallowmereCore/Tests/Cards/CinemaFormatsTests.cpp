/*
 * Lists of scanned files are made up in memory and handed to CinemaFormats, which joins segments
 * and frames into clips, finds gaps in their numbering, takes clip names apart and picks the
 * matching sidecar. The second half writes sidecar files to disk and reads them into ClipMetadata.
 * There the text may be JSON, tags or attributes, and even large malformed input has to be dealt
 * with in linear time.
 */
#include "Cards/CinemaFormats.h"

#include <gtest/gtest.h>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"

namespace {

// Extensions that make a file a clip by itself. Tests that pass an empty set get clips from
// segments and frames only.
const QSet<QString> media{"mov", "mxf", "braw"};

QList<ScannedFile> files(std::initializer_list<const char*> paths, quint64 size = 10) {
    QList<ScannedFile> files;
    // Each file is dated by its place in the list, 0 s for the first, so a date in a result tells
    // which file it came from.
    for (const char* path : paths)
        files.append({path, size, dateFromSeconds(double(files.size())), std::nullopt, 0});
    return files;
}

TEST(CinemaFormats, SegmentsOfAREDClipAreOneClip) {
    QList<ScannedFile> card =
        files({"X/A001_C001_0101AB_004.R3D", "X/A001_C001_0101AB_001.R3D", "X/A001_C001_0101AB_002.R3D",
               "Y/a001_c001_0101ab.rmd", "X/a001_c001_0101ab.rmd"});
    const auto clips = CinemaFormats::clips(card, {});
    ASSERT_EQ(clips.size(), 1);
    // The first segment by number represents the clip, although it is second in the list. Three
    // segments of 10 bytes make 30, without the sidecar, and the date is the latest among the
    // segments, 2 s. Numbers 1, 2 and 4 leave 3 missing. The sidecar has to come from the same
    // folder, even though the one in Y is listed earlier.
    ClipRef expected;
    expected.name = "A001_C001_0101AB";
    expected.mediaPath = "X/A001_C001_0101AB_001.R3D";
    expected.sidecarPath = "X/a001_c001_0101ab.rmd";
    expected.size = 30;
    expected.modificationDate = dateFromSeconds(2);
    expected.partCount = 3;
    expected.missingParts = {3};
    EXPECT_EQ(clips[0], expected);

    card[1].size = 0;  // an empty file is no part
    // Segments 2 and 4 remain, and as counting starts at 1, both 1 and 3 are missing.
    EXPECT_EQ(CinemaFormats::clips(card, {})[0].missingParts, (QList<qint64>{1, 3}));
    EXPECT_EQ(CinemaFormats::clips(card, {})[0].partCount, 2);
}

TEST(CinemaFormats, GroupsByLayout) {
    struct Case {
        const char* name;
        QList<ScannedFile> files;
        // The clips stand in the order in which the first file of each appears.
        QList<QString> clips;
    };
    // Segments in a clip's folder take its name whatever they are called, and "_01" is too short
    // for a segment number. Frames are named after their folder; numbered DNG files become a clip
    // in S/A1_C2 but not in the camera folders, and the MOV beside the frames is a clip of its
    // own. In the last case, folder and name joined by "|" would read the same for both files, yet
    // they must stay two clips.
    const Case cases[] = {
        {"folder of a clip",
         files({"A001_C001_0101AB.RDC/x_001.R3D", "A001_C001_0101AB.RDC/y_002.R3D"}),
         {"A001_C001_0101AB"}},
        {"no segment number", files({"A001.R3D", "A001_01.R3D"}), {"A001", "A001_01"}},
        {"frames", files({"F/A.0000100.ari", "F/A.0000101.ari", "G/A.0000100.arx"}), {"F", "G"}},
        {"frames or photos",
         files({"S/A1_C2/A1_C2_000001.DNG", "S/A1_C2/A1_C2_000002.DNG", "S/A1_C2/A1_C2.MOV",
                "DCIM/Camera/IMG_260301_120000.dng", "DCIM/100MEDIA/DJI_0001.DNG"}),
         {"A1_C2", "A1_C2"}},
        {"media", files({"1/a.MOV", "2/a.mov", "a.txt", "a.b.mxf"}), {"a", "a", "a.b"}},
        {"first files decide the order", files({"b.mov", "F/1.ari", "a.mov", "F/0.ari"}), {"b", "F", "a"}},
        {"names that hold the separator", files({"x|y/z.r3d", "x/y|z.r3d"}), {"z", "y|z"}},
    };
    for (const Case& test : cases) {
        QList<QString> names;
        for (const ClipRef& clip : CinemaFormats::clips(test.files, media)) names.append(clip.name);
        EXPECT_EQ(names, test.clips) << test.name;
    }
}

TEST(CinemaFormats, FindsMissingNumbers) {
    struct Case {
        QList<QString> paths;
        // When set, numbers missing before the first one count too: a lone 002 then lacks 1.
        bool startAtOne;
        QList<qint64> missing;
    };
    // Frames 100 and 103 lack 101 and 102, and the repeated 103 changes nothing. The number of
    // twenty digits exceeds 64 bits and is not used, and the gap between 1 and 2000000 is too wide
    // to be listed.
    const Case cases[] = {
        {{"a_002.R3D"}, true, {1}},
        {{"a_000.R3D", "a_002.R3D"}, true, {1}},
        {{"DSC_0011.R3D"}, true, {}},  // the only file of its clip
        {{"F/A.0000100.ari", "F/A.0000103.ari", "F/A.0000103.ari"}, false, {101, 102}},
        {{"A.0000001.ari", "A.0000003"}, false, {}},  // the second has no digits left without its extension
        {{"A.ari", "A.99999999999999999999.ari"}, false, {}},
        {{"1", "2000000"}, false, {}},
        {{"9000000000000000000.r3d"}, true, {}},  // counting from 1 would never end
        {{}, true, {}},
    };
    for (const Case& test : cases)
        EXPECT_EQ(CinemaFormats::missingNumbers(test.paths, test.startAtOne), test.missing)
            << test.paths.join(' ').toStdString();
}

TEST(CinemaFormats, HugeGapsInManyFoldersStaySmall) {
    // Each folder lacks 999,998 frames, so the twenty together would list nearly 20 million
    // numbers. The bound of 3 million holds only if the clips share a limit.
    QList<ScannedFile> card;
    for (int folder = 0; folder < 20; ++folder)
        for (const char* frame : {"0", "999999"})
            card.append({QString("%1/%2.ari").arg(folder).arg(frame), 1, {}, std::nullopt, 0});
    qsizetype missing = 0;
    for (const ClipRef& clip : CinemaFormats::clips(card, {})) {
        // Even a clip whose list is cut short must report a gap, beginning with the first missing
        // number.
        ASSERT_TRUE(clip.missingParts);
        EXPECT_EQ(clip.missingParts->first(), 1);
        missing += clip.missingParts->size();
    }
    EXPECT_LT(missing, 3'000'000);
}

TEST(CinemaFormats, ParsesClipNames) {
    struct Case {
        const char* name;
        std::optional<ParsedClipName> parsed;
    };
    // The parts are the camera letter, the roll number and the clip number. The whole name has to
    // match, so lower case, a trailing underscore and even a final line break are refused.
    const Case cases[] = {
        {"A001C003_230101_R1AB", ParsedClipName{"A", 1, 3}},
        {"A001_C002_0101AB", ParsedClipName{"A", 1, 2}},
        {"B012_08121708_C004", ParsedClipName{"B", 12, 4}},
        {"A001C002_190101AB_CANON", ParsedClipName{"A", 1, 2}},
        {"a001c003_230101_r1ab", {}},
        {"A001C003_230101_R1AB_", {}},
        {"A001C003_230101_R1AB\n", {}},
        {"", {}},
    };
    for (const Case& test : cases) EXPECT_EQ(CinemaFormats::parse(test.name), test.parsed) << test.name;
    EXPECT_EQ((ParsedClipName{"A", 1, 3}.roll()), "A001");
    // Rolls are padded to three digits, and longer numbers are kept whole.
    EXPECT_EQ((ParsedClipName{"A", 1234, 3}.roll()), "A1234");
}

TEST(CinemaFormats, FindsTheSidecar) {
    const auto card =
        files({"a/Clip_001.txt", "b/clip.rmd", "a/CLIP.RMD", "a/clip_001.rmd", "a/other.SIDECAR"});
    // Case is ignored and the segment number dropped, so Clip_001 looks for "clip" with the
    // extension rmd. The rmd in folder b and the one that keeps the number are both passed over.
    EXPECT_EQ(CinemaFormats::sidecar("A/Clip_001.R3D", card), "a/CLIP.RMD");
    EXPECT_EQ(CinemaFormats::sidecar("a/Other.braw", card), "a/other.SIDECAR");
    // For this format the number belongs to the name, so other_001 does not find "other".
    EXPECT_EQ(CinemaFormats::sidecar("a/other_001.braw", card), std::nullopt);
    EXPECT_EQ(CinemaFormats::sidecar("clip.braw", card), std::nullopt);
}

class Sidecar : public testing::Test {
protected:
    // Writes the content under the given name, replacing what an earlier call left there, and
    // returns the metadata after the sidecar was applied. It works on a copy, so the caller's
    // metadata stays as it was.
    ClipMetadata apply(const QByteArray& content, const char* name = "clip.rmd", ClipMetadata metadata = {}) {
        TestFiles::write(folder.path(name), content);
        CinemaFormats::applySidecar(folder.path(name), metadata);
        return metadata;
    }

    const TemporaryFolder folder;
};

TEST_F(Sidecar, JSONFillsAbsentFields) {
    ClipMetadata known;
    known.model = "Own";
    // The model that was already known stays. A blank lens_type is skipped in favour of the later
    // one, which is trimmed, and the white balance loses its K.
    const ClipMetadata metadata =
        apply(R"({"camera": {"iso": 800, "white_balance": "5600K", "model": "Other"},
        "focus": {"lens": "far"}, "list": {"iso": 1}, "lens_type": " ", "z": {"lens_type": " 35 mm "},
        "shutter_angle": 172.8, "serial": [1], "cameraSerial": null, "x_serial_number": true})",
              "clip.SIDECAR", known);
    EXPECT_EQ(metadata.iso, "800");
    EXPECT_EQ(metadata.whiteBalance, "5600");
    EXPECT_EQ(metadata.model, "Own");
    EXPECT_EQ(metadata.lens, "35 mm");
    EXPECT_EQ(metadata.shutter, "172.8");
    EXPECT_EQ(metadata.serial, "1");
    EXPECT_EQ(metadata.sources, QList<QString>{"braw-sidecar"});
}

TEST_F(Sidecar, AnyTextWithTagsOrAttributesCounts) {
    struct Case {
        const char* text;
        std::optional<QString> iso, lens;
    };
    // The end tag must match in case and be complete, while the start tag may go on after the
    // name, as in ISOx. Empty or blank elements are skipped until one has a value. Attributes need
    // double quotes and a name that does not consist of digits alone.
    const Case cases[] = {
        {"<ISO>800</ISO><x lens_name=\"35mm\"/>", "800", "35mm"},
        {"iso=\"100\" <ISO unit=\"x\">800</ISO>", "800", {}},  // elements come first
        {"<ISO>800</iso> <ISO>400</ISO", {}, {}},
        {"<a <ISO>800</ISO>", "800", {}},
        {"<a <ISO>800</a>", {}, {}},
        {"<ISOx>800</ISO>", "800", {}},
        {"<ISO></ISO><ISO>\n</ISO><ISO><b/></ISO><ISO> 5 </ISO>", "5", {}},
        {"lens=\"\" 9.-lens=\"a\" lens=\"b\"", {}, "a"},
        {"9=\"1\" lens='c'", {}, {}},
        {"<Größe_ISO>\xff</Größe_ISO>", {}, {}},  // not UTF-8: the names break
        {"<Größe_ISO>ä</Größe_ISO>", "ä", {}},
    };
    for (const Case& test : cases) {
        const ClipMetadata metadata = apply(test.text);
        EXPECT_EQ(metadata.iso, test.iso) << test.text;
        EXPECT_EQ(metadata.lens, test.lens) << test.text;
        // The condition counts as 1 or 0: the source is noted once if anything was found, and not
        // at all otherwise.
        EXPECT_EQ(metadata.sources.size(), test.iso || test.lens) << test.text;
    }
    // A value of 200 characters is still taken; one more and it is ignored, in elements and
    // attributes alike.
    for (const int length : {200, 201}) {
        const QByteArray value(length, 'x');
        const ClipMetadata metadata =
            apply("<ISO>" + value + "</ISO> lens=\"" + value + "\"", "clip.sidecar");
        EXPECT_EQ(metadata.iso.has_value(), length == 200);
        EXPECT_EQ(metadata.lens.has_value(), length == 200);
    }
}

TEST_F(Sidecar, WhiteBalanceIsInKelvin) {
    struct Case {
        const char *value, *kelvin;
    };
    // The first number in the text is taken without its fraction. Text without a number, or with
    // one too large to convert, stays as it is.
    const Case cases[] = {{"5600K", "5600"},        {"5600.0", "5600"},
                          {"5600 CC 0", "5600"},    {"about 3200", "3200"},
                          {"Daylight", "Daylight"}, {"99999999999999999999", "99999999999999999999"}};
    for (const Case& test : cases)
        EXPECT_EQ(apply(QByteArray("<Kelvin>") + test.value + "</Kelvin>").whiteBalance, test.kelvin);
}

TEST_F(Sidecar, HostileFilesEndSoon) {
    constexpr qsizetype limit = 4'000'000;
    const QByteArray value = "<ISO>800</ISO>";
    // Padding with spaces brings the file to the exact size: at 4,000,000 bytes it is ignored as a
    // whole, at one byte less it is read.
    EXPECT_EQ(apply(value.leftJustified(limit)), ClipMetadata());
    EXPECT_EQ(apply(value.leftJustified(limit - 1)).iso, "800");

    // Cutting to one byte below the limit makes sure that the content is really searched and not
    // refused for its size.
    const auto repeated = [](const char* text) { return QByteArray(text).repeated(limit).left(limit - 1); };
    // A key of two million characters encloses some 330,000 small members. Copying the outer key
    // for each of them would multiply the two numbers.
    QByteArray members = "{\"" + QByteArray(limit / 2, 'k') + "\":{";
    while (members.size() < limit - 20) members += "\"a\":1,";
    // The loop stops at most 15 bytes below the limit, so these 7 closing bytes still fit and the
    // JSON is valid.
    members += "\"a\":1}}";
    const QByteArray contents[] = {
        repeated("<"),
        repeated("a"),
        repeated("<a"),
        repeated("<a>"),
        repeated("<a>b</a"),
        repeated("a=\""),
        repeated("=\""),
        repeated("a=\"b\" "),
        repeated("[{"),
        members,
        "<" + repeated("a").chopped(1),
    };
    // Anything slower than linear would take hours.
    for (const QByteArray& content : contents) EXPECT_EQ(apply(content, "clip.sidecar"), ClipMetadata());
}

}  // namespace
