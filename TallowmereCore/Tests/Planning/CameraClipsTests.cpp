/*
 * Lays out drives in temporary folders, with camera footage, exported films, photos or finished
 * backups, and checks which files CameraClips takes for a camera's. find goes through the whole
 * drive and gives paths, whereas atTop gives a short list of lines that tells whether a camera has
 * been at the drive again. isOne judges a path by its text alone. Both searches have a time limit
 * and give no value if they fail, which the helpers turn into a text that no path resembles.
 */
#include "Planning/CameraClips.h"

#include <gtest/gtest.h>

#include "Kit/Cameras.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Support/Program.h"

namespace {

using namespace std::chrono_literals;

// An empty list means that nothing was found. "no answer" keeps a failed search from passing for
// that.
QStringList found(const TemporaryFolder& drive, const QSet<QString>& own = {}) {
    const auto clips = CameraClips::find(drive.path(), own, 5s);
    if (!clips) return {u"no answer"_s};
    QStringList paths;
    for (const ScannedFile& clip : *clips) paths << clip.relativePath;
    return paths;
}

QStringList atTop(const TemporaryFolder& drive, bool takesBackups = false) {
    return CameraClips::atTop(drive.path(), {}, 5s, takesBackups).value_or(QStringList{u"no answer"_s});
}

// Writes a checksum list into the folder. The tool named in it is what tells a backup of this
// program from one made by another.
void list(const QString& folder, const QString& tool) {
    TestFiles::write(folder + u"/ascmhl/0001_A001.mhl"_s,
                     u"<?xml version=\"1.0\"?><hashlist version=\"2.0\" xmlns=\"urn:ASC:MHL:v2.0\">"
                     "<creatorinfo><tool version=\"1.0\">%1</tool></creatorinfo><processinfo>"
                     "<process>transfer</process></processinfo><hashes/></hashlist>"_s.arg(tool)
                         .toUtf8());
}

TEST(CameraClips, TellsClipsFromCollections) {
    const struct {
        QString path;
        bool isOne;
    } cases[] = {
        {u"A001C001_260301AB.MXF"_s, true},
        {u"scan.R3D"_s, true},
        {u"C0001.MP4"_s, true},
        {u"00000.MTS"_s, true},
        {u"GX010001.MP4"_s, true},
        {u"A001C001_260301_R1AB.mov"_s, true},
        {u"A001_C002_260301_AB/A001_C002_260301_AB_000001.dng"_s, true},
        {u"T001.WAV"_s, true},
        {u"DSC_0001.dng"_s, false},
        {u"DSC_0001.JPG"_s, false},
        {u"Trailer.mov"_s, false},
        {u"Trailer v12.mov"_s, false},
        {u"Film 2019.mp4"_s, false},
        {u"1917.mp4"_s, false},
        {u"Track 001.mp3"_s, false},
        {u"Episode 101.mkv"_s, false},
        {u"C0001M01.XML"_s, false},
    };
    // None of these files exist. A number alone is not enough, as films, songs and years have them
    // too; the form of the whole name counts. A dng belongs to a clip if its folder is named like
    // one, and is a photo otherwise.
    for (const auto& [path, isOne] : cases) EXPECT_EQ(CameraClips::isOne(path), isOne) << path.toStdString();
}

TEST(CameraClips, FindsWhatEveryCameraHasRecorded) {
    for (const Camera::Model model : Camera::all()) {
        const TemporaryFolder drive;
        EXPECT_EQ(atTop(drive), QStringList());
        // Neither of these may turn up in what is found below.
        TestFiles::make(drive.path(), {{"Film 2019.mp4"}, {"Music/Track 001.mp3"}});
        Camera camera(model);
        const QStringList clips = camera.shoot(drive.path(), 2);
        EXPECT_FALSE(atTop(drive).isEmpty()) << camera.name();
        QStringList expected;
        // A camera may also write files that are no clips, such as photos, so its own list is
        // filtered the same way.
        for (const QString& clip : clips)
            if (CameraClips::isOne(clip)) expected << clip;
        QStringList there = found(drive);
        there.removeIf(
            [](const QString& path) { return path.startsWith(u"Proxy/"_s); });  // the camera's doubles
        EXPECT_EQ(there, expected) << camera.name();
        // Guards against a filter that leaves nothing: a photo camera is the one model without
        // clips. Its drive still has lines at the top, as checked above.
        EXPECT_EQ(expected.isEmpty(), model == Camera::Model::photo) << camera.name();
    }
}

// Films are exported to them on normal evenings, and cameras come again.
TEST(CameraClips, ABackupDriveIsACamerasByWhatOnlyCamerasMake) {
    // Dates, sizes in pixels, versions and sample rates look like the counters of cameras. On a
    // drive that takes backups, none of these names may count.
    const TemporaryFolder exports;
    for (const char* film :
         {"Dailies_260301.mov", "Dailies_2026-03-01.mp4", "20260301.mov", "Film_260301_1920.mov",
          "Teaser_1080.mov", "Teaser_1920x1080.mp4", "Trailer_v003.mov", "Schnitt V0012.mxf", "Playout.mxf",
          "Szene_012_0030.mov", "Mix_48000.wav", "260301_260302.mov", "A001C001_260301AB_proxy.mov"})
        TestFiles::write(exports.path(QString::fromLatin1(film)), "film");
    EXPECT_EQ(atTop(exports, true), QStringList());

    for (const Camera::Model model : Camera::all()) {
        const TemporaryFolder drive;
        Camera camera(model);
        camera.shoot(drive.path());
        const QStringList first = atTop(drive, true);
        EXPECT_FALSE(first.isEmpty()) << camera.name();
        // Inserting a card makes the camera rewrite some of its small files. That alone is no new
        // footage, so the lines must stay the same.
        camera.insert(drive.path());
        EXPECT_EQ(atTop(drive, true), first) << camera.name();
        // New takes must change the lines, or a returning camera would go unnoticed.
        camera.shoot(drive.path());
        // This recorder's dated folders are nobody's sign.
        EXPECT_EQ(atTop(drive, true) == first, model == Camera::Model::recorder) << camera.name();
    }
    for (const char* clip :
         {"C0001.MP4", "IMG_1234.MOV", "NINJAV_S001_S001_T001.MOV", "HyperDeck_0001.mov", "260301_120711.WAV",
          "scan.R3D", "Blackmagic Cinema Camera_1_2026-03-01_1200_C0001.mov", "Capture0001.mov",
          "DSCF0001.MOV", "GOPR0001.MP4", "P1000001.MP4", "PIX_0001.mov", "VideoAssist_0001.mov",
          "C2001.MP4"}) {
        const TemporaryFolder drive;
        TestFiles::write(drive.path(QString::fromLatin1(clip)), "film");
        // A line is the size in bytes, a space and the name; "film" has 4 bytes.
        EXPECT_EQ(atTop(drive, true), QStringList{u"4 "_s + QString::fromLatin1(clip)});
        // One of the names contains spaces itself, so the name is what follows the first one.
        EXPECT_EQ(CameraClips::nameAtTop(atTop(drive, true).value(0)), clip);
    }
}

// They are called like a camera's.
TEST(CameraClips, PeopleKeepPhotosAndFilmsInFoldersOfTheirOwn) {
    const TemporaryFolder drive;
    // Files pile up on the same drive from call to call, so each answer is compared with the state
    // before it.
    const auto lines = [&](const TestFile& file) {
        TestFiles::make(drive.path(), {file});
        return atTop(drive, true);
    };
    TestFiles::make(drive.path(), {{"PRIVATE/notes.txt"}, {"DCIM/100/DSC_2019.JPG", 100}});
    // The lines that the rest of the test starts from: a clip and a photo under names that cameras
    // give.
    const QStringList known = lines({"Clip/C0001.MP4", 100});
    // The photo grows from 100 to 120 and its line stays the same, unlike that of a film below.
    EXPECT_EQ(lines({"DCIM/100/DSC_2019.JPG", 120}), known) << "somebody has rated it";
    for (const char* own : {"Clip/Teaser_v2.mov", "PRIVATE/kid.mp4", "PRIVATE/kid.jpg", "Clip/Track 001.mp3"})
        EXPECT_EQ(lines({own, 100}), known) << own;
    // Footage does not change once it is recorded. Another size under the same name means another
    // clip.
    EXPECT_NE(lines({"Clip/C0001.MP4", 120}), known);
    for (const char* cameras : {"DCIM/100/DSC_2020.JPG", "Clip/C2001.MP4", "PRIVATE/AVCHD/00001.MTS"}) {
        // Counted again for each file, as the one before has added its own line.
        const qsizetype count = atTop(drive, true).size();
        EXPECT_EQ(lines({cameras, 100}).size(), count + 1) << cameras;
    }
}

TEST(CameraClips, WhatIsOursOrThrownAwayCountsAsNothing) {
    const TemporaryFolder drive;
    // One clip per reason: a checksum list by this program, a folder the caller knows as its own,
    // a list by another tool, a handover for editing, and two kinds of wastebasket.
    TestFiles::make(drive.path(), {{"Film/DT01/ACam/A001/C0001.MP4"},
                                   {"Known/DT01/A002/C0002.MP4"},
                                   {"Theirs/A003/C0003.MP4"},
                                   {"Edit/Film_DT01/Proxys/A001/C0004.MP4"},
                                   {"$Recycle.Bin/C0005.MP4"},
                                   {".Trash-1000/files/C0006.MP4"}});
    // The list is kept apart from the footage. Its path below the folder of checksums repeats the
    // one of the clips, ACam/A001.
    list(drive.path(u"Film/DT01/Z_Kopierbericht/Prüfsummen/ACam/A001"_s), Program::name());
    list(drive.path(u"Theirs/A003"_s), u"Other"_s);
    TestFiles::write(drive.path(u"Edit/Film_DT01/LIESMICH.txt"_s), "Schnittübergabe Film, Drehtag 1");
    // The clip with the other tool's list remains: a foreign checksum list does not make a backup
    // ours.
    EXPECT_EQ(found(drive, {u"Known"_s}), QStringList{u"Theirs/A003/C0003.MP4"_s});
    EXPECT_EQ(atTop(drive), QStringList());
}

// However much lies on it, and whatever its folders are called.
TEST(CameraClips, LooksIntoTheFoldersOfCamerasFirst) {
    const TemporaryFolder drive;
    // 400 folders inside each other, in one that comes first by name. A search that simply
    // followed the names would get lost there before it reached the camera's folder.
    TestFiles::make(drive.path(), {{u"A/"_s + u"a/"_s.repeated(400) + u"C0002.MP4"_s},
                                   {"XDROOT/Clip/A001C001_260301AB.MXF"}});
    EXPECT_EQ(found(drive), QStringList{u"XDROOT/Clip/A001C001_260301AB.MXF"_s});
    // A folder that is missing gives no value, in contrast to the empty list for an empty drive.
    EXPECT_FALSE(CameraClips::find(drive.path(u"missing"_s), {}, 5s));
    EXPECT_FALSE(CameraClips::atTop(drive.path(u"missing"_s), {}, 5s, true));
}

}  // namespace
