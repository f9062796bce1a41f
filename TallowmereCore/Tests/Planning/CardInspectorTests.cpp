/*
 * Lays small card trees into temporary folders, scans them and checks what the inspection reports:
 * family, clips, roll, gaps in the numbering and issues. The files hold next to nothing, so many
 * verdicts rest on paths and names; sidecars, profiles and a sound file's header come in where a
 * test is about their contents. inspect() runs scan and inspection in one go, and codes() turns
 * the issues into strings that can be compared as a list. The later tests also call the parts for
 * clip names, media profiles and recorder names directly.
 */
#include "Planning/CardInspector.h"

#include <gtest/gtest.h>

#include "Kit/CameraFiles.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Planning/ClipNames.h"
#include "Planning/SonyMediaProfile.h"
#include "Planning/SoundDevice.h"
#include "Scan/FileScanner.h"
#include "Support/Paths.h"

namespace {

CardInfo inspect(const TemporaryFolder& card) {
    return CardInspector::inspect(card.path(), FileScanner().scan(card.path()));
}

// Joins code and path with a space, as in "zero-byte-file notes.ind"; an issue without a path
// gives its bare code. The order is kept, so comparing with a whole list also checks the order of
// the issues.
QStringList codes(const QList<Issue>& issues) {
    QStringList codes;
    for (const Issue& issue : issues) codes << (issue.path ? issue.code + u' ' + *issue.path : issue.code);
    return codes;
}

TEST(CardInspector, KnowsEveryFamily) {
    struct Case {
        QList<const char*> paths;
        CardFamily family;
        qsizetype clips;
        std::optional<QString> letter = std::nullopt;
    };
    // With XDROOT and M4ROOT on one card the family is XDCAM, yet the clips of both count. Three
    // recordings among six files make a sound card; two recordings beside a movie do not, though
    // all three are counted as clips. SC1_A_T1 names camera A, SC1_A_B names none.
    const Case cases[] = {
        {{"XDROOT/Clip/A001C001_260301AB.MXF", "M4ROOT/CLIP/C0001.MP4"}, CardFamily::sonyXDCAM, 2, "A"},
        {{"PRIVATE/M4ROOT/CLIP/C0001.MP4"}, CardFamily::sonyXAVCS, 1},
        {{"B007C001_M4/Clip/C0001.mp4"}, CardFamily::sonyXAVCS, 1, "B"},
        {{"A/x_001.r3d", "A/y.braw"}, CardFamily::red, 2},
        {{"A001_08121708_C001.braw"}, CardFamily::braw, 1, "A"},
        // The camera's small doubles. Of the second clip, it is all that is left.
        {{"A001_08121708_C001.braw", "Proxy/A001_08121708_C001.mp4", "Proxy/A001_08121708_C002.mp4"},
         CardFamily::braw,
         2,
         "A"},
        {{"A001/Seq/A.0000100.arx", "A001/Seq/A.0000101.arx"}, CardFamily::arri, 1},
        {{"a001c001_240101_r1ab.MOV"}, CardFamily::arri, 1},
        {{"CONTENTS/CLIPS001/x/SC1_A_T1.MXF", "CONTENTS/CLIPS001/x/SC2_A_T3.MXF"}, CardFamily::canon, 2, "A"},
        {{"CONTENTS/CLIPS001/x/SC1_A_B.MXF"}, CardFamily::canon, 1},
        {{"DCIM/100GOPRO/x.mp4"}, CardFamily::gopro, 1},
        {{"GX010001.MP4"}, CardFamily::gopro, 1},
        {{"DCIM/dji_0001.mov"}, CardFamily::dji, 1},
        {{"DCIM/DJI_001/DJI_20261220120001_0001_D.MP4"}, CardFamily::dji, 1},
        {{"1.wav", "2.wav", "3.wav", "a.x", "b.x", "c.xml"}, CardFamily::sound, 3},
        {{"1.wav", "2.wav", "a.x", "b.x", "SC1_A_T1.mov"}, CardFamily::unknown, 3},
        {{"DCIM/1.arw", "DCIM/1.jpg"}, CardFamily::photo, 0},
        {{"Bilder/1.jpg"}, CardFamily::unknown, 0},
        {{}, CardFamily::unknown, 0},
    };
    for (const Case& test : cases) {
        const TemporaryFolder card;
        // One and the same byte goes into all files, so nothing but their paths can tell the
        // families apart.
        for (const char* path : test.paths) TestFiles::write(card.path(path), "x");
        const CardInfo info = inspect(card);
        const QString name = test.paths.isEmpty() ? QString() : test.paths.first();
        EXPECT_EQ(info.family, test.family) << name.toStdString();
        EXPECT_EQ(info.kind, kind(test.family));
        EXPECT_EQ(info.clips.size(), test.clips) << name.toStdString();
        EXPECT_EQ(info.letterFromNames, test.letter) << name.toStdString();
        EXPECT_EQ(info.confident, test.family != CardFamily::unknown);
        EXPECT_EQ(codes(info.issues).contains("unknown-card"), test.family == CardFamily::unknown);
    }
}

TEST(CardInspector, ListsEveryClipOfASonyCard) {
    const char* clips[] = {
        "A/B001C001_260301_R1AB.mov",  // of another camera: it does not name the card
        "A002C001_XD/Clip/A002C001_260301AB.MXF",
        "A002C002_XD/Clip/A002C002_260301AB.MXF",
        "DCIM/100MEDIA/DJI_0001.MP4",
        "PRIVATE/AVCHD/BDMV/STREAM/00000.MTS",
        "PRIVATE/M4ROOT/CLIP/C0001.MP4",
        "PRIVATE/M4ROOT/CLIP/C0001.MOV",
    };
    // None of these may be listed as a clip. The one in PXROOT has exactly the name of a real
    // clip, A002C001_260301AB, so the folder has to decide.
    const char* others[] = {
        "PRIVATE/M4ROOT/SUB/C0001S03.MP4",
        "PRIVATE/PXROOT/Clip/A002C001_260301AB.MP4",
        "A002C001_XD/Sub/A002C001_260301ABS03.MP4",
        "DCIM/100MSDCF/DSC00001.JPG",
    };
    const TemporaryFolder card;
    for (const char* path : clips) TestFiles::write(card.path(path), "x");
    for (const char* path : others) TestFiles::write(card.path(path), "x");
    const CardInfo info = inspect(card);
    QStringList found;
    for (const ClipRef& clip : info.clips) found << clip.mediaPath;
    QStringList wanted(std::begin(clips), std::end(clips));
    // Clips must come out sorted by path, whichever folder they are from. C0001.MP4 and C0001.MOV
    // both count, though they share a stem.
    wanted.sort();
    EXPECT_EQ(found, wanted);
    EXPECT_EQ(info.rollFromNames, "A002");
    EXPECT_FALSE(codes(info.issues).contains("multiple-rolls"));
}

TEST(CardInspector, ReadsASonyCard) {
    const TemporaryFolder card;
    const QString clips = card.path("XDROOT/Clip/");
    CameraFiles::makeSonyClip(card.path(), "B002C001_260301AB", {.serial = "2"});
    // Written second but first by path, so its serial 9 and its roll A001 stand for the card. The
    // other clip brings the second serial and the second roll that are reported below.
    CameraFiles::makeSonyClip(card.path(), "A001C001_260301AB", {.serial = "9"});
    TestFiles::write(clips + "A001C004_260301AB.mxf", CameraFiles::mxf());
    TestFiles::write(clips + "a001c004_260301abm01.xml", "damaged");  // is there all the same
    // An empty clip without a sidecar still counts among the clips. It raises three issues: for
    // the sidecar, for zero bytes and as incomplete.
    TestFiles::write(clips + "A001C005_260301AB.MXF", "");
    TestFiles::write(clips + "A001C006_260301ABM01.XML", "x");
    TestFiles::write(clips + "A001C007_260301AB.RSV", "x");
    // Of these four empty files just notes.ind is reported; the other three pass without an issue.
    TestFiles::write(card.path("PRIVATE/SONY/X.IND"), "");
    TestFiles::write(card.path("SonyCard.ind"), "");
    TestFiles::write(card.path(".hidden"), "");
    TestFiles::write(card.path("notes.ind"), "");
    // The profile names an FX9, but the model expected is the FX6 of the clips. The profile still
    // gives the system's id, with the blanks around 42 cut off.
    TestFiles::write(
        card.path("XDROOT/MEDIAPRO.XML"),
        R"(<Profile><SystemInfo/><System systemId=" 42 " systemKind="ILME-FX9 ver.1"/></Profile>)");
    const CardInfo info = inspect(card);
    EXPECT_EQ(info.model, "FX6");
    EXPECT_EQ(info.modelRaw, "ILME-FX6V");
    EXPECT_EQ(info.manufacturer, "Sony");
    EXPECT_EQ(info.serial, "9");  // of the first clip
    EXPECT_EQ(info.systemId, "42");
    EXPECT_EQ(info.rollFromNames, "A001");
    // Roll A001 has clips 1, 4 and 5. Number 6 is a lone sidecar and 7 an .RSV file; neither
    // counts as a clip, so 2 and 3 are what is missing. B002 is a series of its own.
    EXPECT_EQ(info.clipNumberGaps, (QList<qint64>{2, 3}));
    ASSERT_EQ(info.clips.size(), 4);
    EXPECT_EQ(info.clips[1].sidecarPath, "XDROOT/Clip/a001c004_260301abm01.xml");
    EXPECT_EQ(codes(info.issues), (QStringList{
                                      "clip-no-sidecar XDROOT/Clip/A001C005_260301AB.MXF",
                                      "sidecar-no-clip XDROOT/Clip/A001C006_260301ABM01.XML",
                                      "multiple-serials",
                                      "multiple-rolls",
                                      "clip-gap",
                                      "zero-byte XDROOT/Clip/A001C005_260301AB.MXF",
                                      "zero-byte-file notes.ind",
                                      "incomplete-clip XDROOT/Clip/A001C007_260301AB.RSV",
                                      "incomplete-clip XDROOT/Clip/A001C005_260301AB.MXF",
                                  }));
}

TEST(CardInspector, WarnsOfEveryEmptyClipAndPhoto) {
    const std::pair<QString, QString> cases[] = {
        {u"DCIM/100MEDIA/DJI_0002.MP4"_s, u"zero-byte"_s},
        {u"SOUND/T02.WAV"_s, u"zero-byte"_s},
        {u"A001_08121708_C002.braw"_s, u"zero-byte"_s},
        {u"DCIM/100NZ_9/DSC_0003.NEF"_s, u"zero-byte-file"_s},
    };
    for (const auto& [path, code] : cases) {
        const TemporaryFolder card;
        TestFiles::write(card.path("DCIM/100MEDIA/DJI_0001.MP4"), CameraFiles::movie());
        TestFiles::write(card.path(path), "");
        const auto issues = inspect(card).issues;
        // Leaves the test when the issue is missing, since last() needs a list that is not empty.
        // The check after it looks at the last issue, so the order matters here.
        ASSERT_TRUE(codes(issues).contains(code + u' ' + path)) << path.toStdString();
        EXPECT_TRUE(issues.last().requiresAck) << path.toStdString();
    }
}

// The clip itself is whole.
TEST(CardInspector, AnEmptyDoubleIsNoEmptyClip) {
    const TemporaryFolder card;
    CameraFiles::makeSonyClip(card.path(), "A001C001_260301AB", {});
    TestFiles::write(card.path("XDROOT/Sub/A001C001_260301ABS03.MP4"), "");
    EXPECT_EQ(codes(inspect(card).issues), QStringList{"zero-byte-file XDROOT/Sub/A001C001_260301ABS03.MP4"});
}

TEST(CardInspector, TellsVeniceByItsCodec) {
    const TemporaryFolder card;
    CameraFiles::makeSonyClip(card.path(), "A001C001_260301AB", {.codec = "X-OCN_ST"});
    EXPECT_EQ(inspect(card).family, CardFamily::sonyVeniceXOCN);
}

TEST(CardInspector, NamesTheMissingPartsOfAClip) {
    const TemporaryFolder card;
    // Parts 1 and 11 are there, so 2 to 10 are missing: nine numbers, of which the message lists
    // eight and then an ellipsis.
    for (const char* part : {"001", "011"})
        TestFiles::write(card.path("A001_C001_0101AB_%1.R3D").arg(part), "x");
    const auto issues = inspect(card).issues;
    ASSERT_EQ(codes(issues), QStringList{"clip-parts-missing A001_C001_0101AB_001.R3D"});
    EXPECT_TRUE(issues[0].isOpen());
    EXPECT_EQ(
        issues[0].message.en,
        "Clip A001_C001_0101AB is incomplete: parts 2, 3, 4, 5, 6, 7, 8, 9 … are missing or empty. Check in the camera before the card is formatted.");
}

// Photos and clips of all kinds are numbered in one series there.
TEST(CardInspector, KnowsThatDCIMHasOneNumbering) {
    // First row: the photo fills 2, so 3 is missing. Second: GX010001 reads as 10001, GOPR0002
    // fills 10002, and the .LRV file does not stand in for 10005. Third: a photo under DCIM fills
    // no gap in M4ROOT. Fourth: C0001 and the DJI files are separate series, both without gaps.
    const std::pair<QStringList, QList<qint64>> cases[] = {
        {{"DCIM/100MEDIA/DJI_0001.MP4", "DCIM/100MEDIA/DJI_0002.JPG", "DCIM/100MEDIA/DJI_0004.MP4"}, {3}},
        {{"DCIM/100GOPRO/GX010001.MP4", "DCIM/100GOPRO/GOPR0002.JPG", "DCIM/100GOPRO/GH010003.MP4",
          "DCIM/100GOPRO/GX010004.MP4", "DCIM/100GOPRO/GL010005.LRV", "DCIM/100GOPRO/GX010006.MP4"},
         {10'005}},
        {{"PRIVATE/M4ROOT/CLIP/C0001.MP4", "PRIVATE/M4ROOT/CLIP/C0003.MP4", "DCIM/100MSDCF/DSC00002.JPG"},
         {2}},
        {{"PRIVATE/M4ROOT/CLIP/C0001.MP4", "DCIM/100MEDIA/DJI_0001.MP4", "DCIM/100MEDIA/DJI_0002.JPG",
          "DCIM/100MEDIA/DJI_0003.MP4"},
         {}},
    };
    for (const auto& [files, gaps] : cases) {
        const TemporaryFolder card;
        for (const QString& file : files) TestFiles::write(card.path(file), CameraFiles::movie());
        EXPECT_EQ(inspect(card).clipNumberGaps, gaps) << files[0].toStdString();
    }
}

TEST(ClipNames, FindsGapsWithinEachSeries) {
    struct Case {
        QStringList names;
        const char* gaps;
    };
    // In the first row A001 and B001 are two series, and just B001 lacks its clip 2. A jump from 1
    // to 7000 counts as no gap. Between x001 and x014 twelve numbers are missing: eight are
    // listed, the total follows in brackets. 0099 and 0160 cannot be times of day, so that row is
    // counted and lacks 101 to 158, which is 58 numbers.
    const Case cases[] = {
        {{"A001C001_230101AB", "B001C003_230101AB", "B001C001_230101AB", "A001C002_230101AB"}, "2"},
        {{"CLIP0001", "CLIP0004", "CLIP0004"}, "2, 3"},
        {{"CLIP0001", "CLIP7000"}, ""},
        {{"A001C001_230101AB\n", "A001C003_230101AB"}, ""},  // the first is no clip's name
        {{"x001", "x014"}, "2, 3, 4, 5, 6, 7, 8, 9 … (12)"},
        {{"A", "12"}, ""},
        {{"261231_120001", "261231_120107"}, ""},  // of this time
        {{"VID_20261231_120001", "VID_20261231_120107"}, ""},
        {{"261231-1200", "261231-1207"}, ""},
        {{"261231_0001", "261231_0003"}, "2"},  // of this day
        {{"261231_0007", "261231_0130", "261231_2359"}, ""},
        {{"261231_0099", "261231_0100", "261231_0159", "261231_0160"},
         "101, 102, 103, 104, 105, 106, 107, 108 … (58)"},
        {{"261231_0158", "261231_0159", "261231_0160", "270101_1200", "270101_1207"}, ""},
        {{"CONTENTS/CLIPS001/AA0001/AA000101", "CONTENTS/CLIPS001/AA0002/AA000201"}, ""},
        {{"CONTENTS/CLIPS001/AA0001/AA000101", "CONTENTS/CLIPS001/AA0003/AA000301"}, "2"},
        {{"CONTENTS/CLIPS001/AA0001/AA000101", "CONTENTS/CLIPS001/AA0001/AA000103"}, "2"},
        {{"CONTENTS/VIDEO/000112", "CONTENTS/VIDEO/000247"}, ""},
        {{"DCIM/100GOPRO/GX010001", "DCIM/100GOPRO/GX010003"}, "10002"},
    };
    for (const Case& test : cases) {
        QList<ClipRef> clips;
        for (const QString& path : test.names) {
            clips.emplaceBack();
            clips.last().name = Paths::name(path);
            clips.last().mediaPath = path;
        }
        EXPECT_EQ(ClipNames::describe(ClipNames::gaps(clips)), test.gaps) << test.names[0].toStdString();
    }
    EXPECT_EQ(ClipNames::parse("B012R0034_230101X1"), (ParsedClipName{"B", 12, 34}));
    EXPECT_EQ(ClipNames::parse("a001c002_230101ab"), std::nullopt);
}

TEST(SonyMediaProfile, TakesTheFirstUsableFile) {
    const TemporaryFolder card;
    const auto profile = [](const char* kind) { return QByteArray("<System systemKind=\"") + kind + "\">"; };
    // A profile with a blank kind is passed over, and so is the next one, which has more than a
    // million bytes. XDROOT then holds the first usable file.
    TestFiles::write(card.path("PRIVATE/M4ROOT/MEDIAPRO.XML"), profile("  "));
    TestFiles::write(card.path("M4ROOT/MEDIAPRO.XML"), profile("BIG") + QByteArray(1'000'000, ' '));
    TestFiles::write(card.path("XDROOT/MEDIAPRO.XML"), profile("MODEL-1 Ver.2"));
    TestFiles::write(card.path("X/BROOT/MediaPro.xml"), profile("MODEL-2 ver.2"));
    EXPECT_EQ(SonyMediaProfile::read(card.path()), (SonyMediaProfile::Info{"MODEL-1 Ver.2", std::nullopt}));
    // With a list of paths the file named there is taken, although XDROOT still holds a usable
    // one. A trailing "ver.2" is cut off, while the "Ver.2" above stays.
    EXPECT_EQ(SonyMediaProfile::read(card.path(), {"a", "X/BROOT/MediaPro.xml"})->modelRaw, "MODEL-2");
    // The first System element has no systemKind, and the one in the second does not make up for
    // it.
    EXPECT_FALSE(SonyMediaProfile::parse("<System a=\"1\"><System systemKind=\"late\">"));
}

TEST(SoundDevice, NamesTheRecorder) {
    // A1B2C3D4 and 0012345 are cut off as serials, together with the blanks before them. SN12 and
    // 12345-67 stay, and so does a name that consists of such a word alone, or nothing would be
    // left.
    const std::pair<const char*, const char*> names[] = {
        {"Mixer 8 A1B2C3D4", "Mixer 8"},
        {" Recorder  0012345", "Recorder"},
        {"Unit SN12", "Unit SN12"},
        {"8AB12CD34", "8AB12CD34"},
        {"Recorder 12345-67", "Recorder 12345-67"},
        {"", ""},
    };
    for (const auto& [name, stripped] : names) EXPECT_EQ(SoundDevice::stripSerial(name), stripped);

    const TemporaryFolder card;
    // The size of the bext chunk, 5a010000, is little-endian: 0x15a or 346 bytes, made up of 256
    // for the description and 90 for what follows. The device's name starts right after the
    // description.
    TestFiles::write(card.path("T001.WAV"),
                     "RIFF....WAVEbext" + QByteArray::fromHex("5a010000") + QByteArray(256, 0) +
                         QByteArray("SoundDev: Mixer 8 4FA3B2C1").leftJustified(90, 0));
    EXPECT_EQ(inspect(card).device, "SoundDev: Mixer 8 4FA3B2C1");
    // SOUNDDEV is the one thing that differs from the inspection before. With it the prefix and
    // the serial are dropped from the device, and the name also becomes the model.
    TestFiles::make(card.path(), {{"SOUNDDEV/"}});
    const CardInfo info = inspect(card);
    EXPECT_EQ(info.device, "Mixer 8");
    EXPECT_EQ(info.model, "Mixer 8");
}

}  // namespace
