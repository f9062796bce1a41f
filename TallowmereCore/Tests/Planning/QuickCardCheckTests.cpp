/*
 * Checks how quickCardCheck tells a camera card from a backup drive, a media collection or a
 * volume that gives no answer. The tests build small folder trees and compare the CardAnswer,
 * partly with both values of the second argument, which decides whether loose media files count.
 * Camera folders, hash lists and file types can contradict each other, and several cases fix which
 * of them wins. The last two tests limit the effort: the number of entries looked at and the time
 * spent waiting.
 */
#include "Planning/QuickCardCheck.h"

#include <gtest/gtest.h>

#include <QFile>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Support/Program.h"

namespace {

using namespace std::chrono_literals;

TEST(QuickCardCheck, LooksForCameraFoldersThenForMedia) {
    const TemporaryFolder folder;
    EXPECT_EQ(quickCardCheck(folder.path("missing"), false), CardAnswer::none);
    // Neither clip counts, as one lies in a folder and the other has a name that starts with a
    // dot.
    TestFiles::make(folder.path(), {{"dcim/.hidden/a.mov"}, {".b.mov"}});
    EXPECT_EQ(quickCardCheck(folder.path(), false), CardAnswer::noCard);
    TestFiles::make(folder.path(), {{"dcim/a.MXF"}});
    EXPECT_EQ(quickCardCheck(folder.path(), false), CardAnswer::card);
    // With true, a clip in a lower-case dcim folder is not enough; the Clip folder made next is,
    // even while empty.
    EXPECT_EQ(quickCardCheck(folder.path(), true), CardAnswer::noCard);
    TestFiles::make(folder.path(), {{"Clip/"}});
    EXPECT_EQ(quickCardCheck(folder.path(), true), CardAnswer::card);
}

TEST(QuickCardCheck, SomebodysFilmsAndMusicAreNoCard) {
    // Music with a cover or an mkv film makes a collection, but an mp3 beside a wav of the same
    // name does not. Photos in a folder named by a person are no card, while loose ones are. DCIM
    // outweighs the film next to it.
    const struct {
        QStringList files;
        CardAnswer answer;
    } cases[] = {
        {{u"Album/01.mp3"_s, u"Album/cover.jpg"_s}, CardAnswer::collection},
        {{u"Film.mkv"_s, u"poster.jpg"_s}, CardAnswer::collection},
        {{u"Holiday/1.heic"_s, u"Holiday/2.raf"_s}, CardAnswer::noCard},
        {{u"1.jpg"_s, u"2.txt"_s}, CardAnswer::card},
        {{u"T01.wav"_s, u"T01.mp3"_s}, CardAnswer::card},
        {{u"00000.m2ts"_s}, CardAnswer::card},
        {{u"DCIM/"_s, u"Film.mkv"_s}, CardAnswer::card},
    };
    for (const auto& [files, answer] : cases) {
        const TemporaryFolder folder;
        // The link leads nowhere and must not change any of the answers.
        QFile::link(u"nowhere"_s, folder.path(u"link"_s));
        for (const QString& file : files) TestFiles::make(folder.path(), {{file}});
        EXPECT_EQ(quickCardCheck(folder.path(), false), answer) << files.join(u' ').toStdString();
    }
}

// Cameras write hash lists as well.
TEST(QuickCardCheck, ABackupDriveIsNoCard) {
    const auto list = [](const QString& tool, const QString& process) {
        return u"<?xml version=\"1.0\"?><hashlist version=\"2.0\" xmlns=\"urn:ASC:MHL:v2.0\"><creatorinfo>"
               "<tool version=\"1.0\">%1</tool></creatorinfo><processinfo><process>%2</process></processinfo>"
               "<hashes/></hashlist>"_s.arg(tool, process)
                   .toUtf8();
    };
    // Only a list that names this program and the process "transfer" marks a backup. The same
    // program sealing in place, or another tool, leaves it a card. The empty folder in the last
    // case puts the list at the top of the volume.
    const struct {
        QString folder, tool, process;
        CardAnswer answer;
    } cases[] = {
        {u"Film/Day 1/A001/"_s, Program::name(), u"transfer"_s, CardAnswer::noCard},
        {u"Film/Day 1/A001/"_s, Program::name(), u"in-place"_s, CardAnswer::card},
        {u"Film/Day 1/A001/"_s, u"Camera"_s, u"transfer"_s, CardAnswer::card},
        {u""_s, u"Camera"_s, u"in-place"_s, CardAnswer::card},
    };
    for (const auto& [roll, tool, process, answer] : cases) {
        const TemporaryFolder folder;
        TestFiles::write(folder.path(roll + u"ascmhl/0001_A001.mhl"_s), list(tool, process));
        TestFiles::write(folder.path(roll + u"A001C001.mov"_s), "x");
        EXPECT_EQ(quickCardCheck(folder.path(), false), answer) << tool.toStdString();
        // Another tool has sealed all of the drive.
        TestFiles::write(folder.path(u"ascmhl/0001_all.mhl"_s), list(u"Other"_s, u"in-place"_s));
        EXPECT_EQ(quickCardCheck(folder.path(), true), answer) << tool.toStdString();
        // A camera folder outweighs even this program's own list. It comes last because from here
        // on the answer is card in every case.
        TestFiles::make(folder.path(), {{"DCIM/"}});
        EXPECT_EQ(quickCardCheck(folder.path(), false), CardAnswer::card);
    }
}

TEST(QuickCardCheck, LooksAtFourHundredEntriesAtMost) {
    // With 399 nested folders the clip is entry 400 and is still found; with 400 it is entry 401
    // and is missed. The one-letter names keep the path to about 800 characters.
    for (const int folders : {399, 400}) {
        const TemporaryFolder folder;
        TestFiles::write(folder.path(u"a/"_s.repeated(folders) + u"clip.mov"_s), "x");
        EXPECT_EQ(quickCardCheck(folder.path(), false),
                  folders < 400 ? CardAnswer::card : CardAnswer::noCard);
    }
}

TEST(QuickCardCheck, DoesNotWaitForASilentVolume) {
    NEEDS_DISKS();
    TestDrive card({.name = "SILENT", .faulty = true});
    TestFiles::make(card.path(), {{"DCIM/"}});
    card.eject();
    card.connect();
    card.faults().strike(Fault::Hang, Transfer::Read);
    // The answer is none, as for a missing path, and not noCard: silence says nothing about the
    // content.
    EXPECT_EQ(quickCardCheckWithTimeout(card.path(), true, 200ms), CardAnswer::none);
    card.faults().heal();
}

}  // namespace
