/*
 * Searches a small history with FootageIndex::search and checks the hits, their order and the
 * places where copies lie. The fixture's card adds a record to the list, and found runs a query
 * over that list and gives back roll and path. Mounted volumes are passed in as plain data, so a
 * copy can be connected without a real drive; only the test of a hanging one needs a drive that
 * can be made to stall. The export as tab-separated text comes last.
 */
#include "History/FootageIndex.h"

#include <gtest/gtest.h>

#include <QDir>

#include "Kit/Eventually.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"

namespace {

class FootageIndexTest : public testing::Test {
protected:
    const QUuid project = QUuid::createUuid();
    QList<CardRecord> cards;

    // The reference holds until the next call, as appending may move the records, so use it before
    // adding another card.
    CardRecord& card(const QString& roll, const QString& day, const QMap<QString, quint64>& files) {
        cards << CardRecord{.projectID = project,
                            .cardName = "Card",
                            .kind = CardKind::video,
                            .family = CardFamily::arri,
                            .model = "Alexa",
                            .letter = "A",
                            .cameraName = "Äußere",
                            .roll = roll,
                            .day = day,
                            .dayNumber = 3,
                            .files = files};
        return cards.last();
    }
    // Searches with no volume mounted. The project is called Was nun?, so that its words can be
    // searched for as well.
    QList<QString> found(const QString& query, bool onlyClips = true, qsizetype limit = 1000) {
        QList<QString> names;
        for (const auto& hit : FootageIndex::search(query, cards, {{project, "Was nun?"}}, {}, onlyClips,
                                                    limit, false, nullptr))
            names << hit.roll + '/' + hit.path;
        return names;
    }
};

TEST_F(FootageIndexTest, FindsClipsByAllWordsInOrder) {
    card("A001", "2026-12-30",
         {{"b.MOV", 1}, {"a.mov", 2}, {"._a.mov", 1}, {"info.txt", 1}, {"noextension", 1}});
    card("A001", "2026-12-31", {{"Clips/c d.mxf", 3}}).clipNotes =
        QMap<QString, ClipNote>{{"Clips/c d.mxf", {true, "12", "", "Fokus"}}};
    card("A002", "2026-12-31", {{"\U0001F600.wav", 1}, {"\uFF21.wav", 1}});

    // Cards of the later day come first. Names are sorted by code point: U+FF21 goes before
    // U+1F600, which begins with 0xD83D in UTF-16 and would come first if code units were
    // compared.
    const QList<QString> all{"A002/\uFF21.wav", "A002/\U0001F600.wav", "A001/Clips/c d.mxf", "A001/a.mov",
                             "A001/b.MOV"};
    EXPECT_EQ(found(" \u00A0 "), all);
    EXPECT_EQ(found("", true, 2), all.first(2));
    // Eight files were added; info.txt and noextension join the five clips, but ._a.mov is left
    // out here too.
    EXPECT_EQ(found("", false).size(), 7);
    EXPECT_EQ(found("dt03 a002"), all.first(2));
    // Capitals do not matter, as the next query shows, but ß is not found as SS.
    EXPECT_EQ(found("ÄUSSERE"), QList<QString>());
    EXPECT_EQ(found("äUßERE was NUN? alexa"), all);
    EXPECT_EQ(found("A\u0308ußere"), all);  // as some file systems write it
    // The three words match in three different places: the mark for a good clip, the comment of
    // the note, and the path.
    EXPECT_EQ(found("good fokus clips/c"), all.mid(2, 1));
    EXPECT_EQ(found("a.mov a001 2026-12-30"), all.mid(3, 1));
}

TEST_F(FootageIndexTest, KnowsWhereTheCopiesAre) {
    const QString mount = TestFolder::unused("drive");
    QDir(mount).mkpath("Day1/A001");
    // An empty file will do, although the record gives it 1 byte: present tells that a file is
    // there, not that it is whole.
    QFile(mount + "/Day1/A001/a.mov").open(QIODevice::WriteOnly);
    CardRecord& record = card("A001", "2026-12-31", {{"a.mov", 1}, {"b.mov", 2}});
    VerifiedCopy byUUID{
        .volumeUUID = "u", .volumeName = "Old name", .rollPath = "/gone/A001", .pathInVolume = "Day1/A001"};
    // This copy and the next differ only in rollPath, and both bear the name of a mounted volume.
    // As only this one is connected, the name alone does not decide.
    VerifiedCopy byName{.volumeName = "Share", .rollPath = mount + "/Day1/A001"};
    VerifiedCopy gone{.volumeName = "Share", .rollPath = "/gone/A001"};
    record.copies = {byUUID, byName, gone};
    record.earlierCopies =
        QList<EarlierCopy>{{{.volumeUUID = "v", .volumeName = "Early", .rollPath = "/e"}, {{"a.mov", 1}}}};
    const QList<VolumeInfo> mounted{{.mountPath = mount, .name = "New name", .uuid = "u"},
                                    {.mountPath = "/s", .name = "Share"}};

    const auto hits = FootageIndex::search("", cards, {}, mounted, true, 10, true, nullptr);
    ASSERT_EQ(hits.size(), 2);
    const auto& places = hits[0].places;
    ASSERT_EQ(places.size(), 4);
    // The UUID finds the volume although its name has changed and rollPath is gone. The path is
    // put together from the present mount path, pathInVolume and the clip.
    EXPECT_EQ(places[0].path, mount + "/Day1/A001/a.mov");
    EXPECT_EQ(places[0].present, true);
    EXPECT_TRUE(places[1].connected);
    EXPECT_FALSE(places[2].connected);
    // No value rather than false, since nobody can tell what lies on a drive that is not there.
    EXPECT_EQ(places[2].present, std::nullopt);
    EXPECT_EQ(places[3].volumeName, "Early");
    EXPECT_EQ(hits[1].places.size(), 3);  // the earlier copy lacks this clip
    // The folder can be reached but b.mov was never put there, so here the answer is a plain no.
    EXPECT_EQ(hits[1].places[0].present, false);
    // Names of volumes can be searched too, and only a.mov has an earlier copy on this one.
    EXPECT_EQ(found("early"), QList<QString>{"A001/a.mov"});
}

TEST_F(FootageIndexTest, ADriveThatHangsHoldsNoSearchUp) {
    NEEDS_DISKS();
    TestDrive drive({.faulty = true});
    TestFiles::make(drive.path(), {{"A001/a.mov", 10}});
    drive.eject();
    drive.connect();  // nothing of it is in memory now
    card("A001", "2026-12-31", {{"a.mov", 10}}).copies = {{.volumeUUID = "hangs",
                                                           .volumeName = "DRIVE",
                                                           .rollPath = drive.path("A001"),
                                                           .pathInVolume = "A001"}};
    const auto place = [&] {
        const QList<VolumeInfo> mounted{{.mountPath = drive.path(), .name = "DRIVE", .uuid = "hangs"}};
        // value(0) gives an empty hit or place where there is none, so a search without hits fails
        // the test instead of reading past the end.
        return FootageIndex::search("", cards, {}, mounted, true, 10, true, nullptr).value(0).places.value(0);
    };
    drive.faults().strike(Fault::Hang, Transfer::Read);
    EXPECT_TRUE(place().connected);
    // That the drive is connected follows from the list of volumes, but the look at the file
    // hangs, and the search has to answer without it.
    EXPECT_EQ(place().present, std::nullopt);
    drive.faults().heal();
    // The result arrives some time after the drive has recovered, hence the repeated search.
    EXPECT_TRUE(eventually([&] { return place().present == true; }));
}

TEST_F(FootageIndexTest, ACancelledSearchStops) {
    for (int i = 0; i < 100; ++i) card("A001", "2026-12-31", {{"a.mov", 1}, {"b.mov", 1}});
    int polls = 0;
    const auto hits =
        FootageIndex::search("", cards, {}, {}, true, 1000, false, [&] { return ++polls > 17; });
    // The callback says no 17 times and stops the search at the 18th call, long before the 200
    // clips are through. What was found until then is still returned.
    EXPECT_EQ(hits.size(), 16);
}

TEST_F(FootageIndexTest, ExportsOneLineAClip) {
    FootageIndex::Hit hit;
    hit.name = "a.mov";
    hit.path = "x\ty/a.mov";
    hit.size = 7;
    hit.projectID = project;
    hit.places = {{.volumeName = "A", .path = {}, .verifiedAt = {}},
                  {.volumeName = "B", .path = {}, .verifiedAt = {}}};
    hit.note = ClipNote{true, "12", "", "soft\nfocus"};
    // A tab or line feed would break the table, so both become spaces. The empty take leaves no
    // gap in the note.
    EXPECT_EQ(FootageIndex::tsv({hit}, {{project, "P"}}),
              "Clip\tPfad\tRolle\tKamera\tDrehtag\tProjekt\tBytes\tPlatten\tNotiz\n"
              "a.mov\tx y/a.mov\t\t\t\tP\t7\tA, B\t★ 12 soft focus\n");
    // What a spreadsheet would not take as it was typed.
    const auto noteAs = [&](const char* comment) {
        hit.note = ClipNote{false, "", "", comment};
        return FootageIndex::tsv({hit}, {}).section(u'\t', -1);
    };
    // A field that begins with a quote is put in quotes, and its own are doubled.
    EXPECT_EQ(noteAs("\"Cut\" late"), "\"\"\"Cut\"\" late\"\n");
    // A spreadsheet would take a leading equals sign for a formula, so a zero-width space goes
    // before it. Further inside, quotes and equals signs stay as they are.
    EXPECT_EQ(noteAs("=1+1"), QString(QChar(0x200b)) + "=1+1\n");
    EXPECT_EQ(noteAs("a \"b\" = c"), "a \"b\" = c\n");
}

}  // namespace
