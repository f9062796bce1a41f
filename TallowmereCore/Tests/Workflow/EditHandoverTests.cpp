/*
 * Tests the folder that editors get for a shooting day, with lists of the clips, proxies, reports
 * and a text to read first. add() puts a record and its report into day, make() hands day over as
 * it stands, and text() reads back what lies in the folder. Some tests call make() again after a
 * change, as a later hand-over works on the folder of the earlier one. Reports find their record
 * by ID, or by roll when they name none.
 */
#include "Workflow/EditHandover.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

#include "Cards/ShootDay.h"
#include "Files/AppPaths.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Reports/ReportWriter.h"

namespace {

class EditHandoverTest : public testing::Test {
protected:
    // The override outlives the test, so the destructor has to take it back. folder is a member
    // and therefore exists before this runs.
    EditHandoverTest() { AppPaths::setOverride(folder.path("support")); }
    ~EditHandoverTest() override { AppPaths::setOverride(std::nullopt); }

    // A card with one clip, and its backup.
    void add(const QString& roll, CardKind kind) {
        const QString backup = folder.path("backup/" + roll);
        TestFiles::write(backup + "/" + roll + "C001.MOV", "clip");
        // The ID ties the report to the record. Both lists grow together, so tests can reach a
        // card by the same index in each.
        CardRecord record{.roll = roll};
        record.copies << VerifiedCopy{.rollPath = backup};
        CardReport report{.roll = roll, .cameraName = "Cam", .kind = kind, .recordID = record.id};
        report.clips << CardReport::Clip{.meta = {.name = roll + "C001", .path = roll + "C001.MOV"}};
        day.records << record;
        day.reports << report;
    }

    EditHandover::Result make() { return EditHandover::make(day, {}, folder.path("editors")); }
    QString text(const EditHandover::Result& result, const QString& name) const {
        return QString::fromUtf8(TestFiles::read(result.folder + "/" + name));
    }

    const TemporaryFolder folder;
    // The question mark comes out as a dash in the name of the folder, while the text to read
    // keeps it. Day 3 becomes DT03.
    EditHandover::Day day{.project = Project("Was nun?"), .day = "2026-03-01", .dayNumber = 3};
};

TEST_F(EditHandoverTest, LeadsToTheClipsWithProxiesAndReports) {
    add("A001", CardKind::video);
    add("S001", CardKind::audio);
    add("X001", CardKind::unknown);
    add("B001", CardKind::video);
    // Has to be set while the first record is still the good one, as the next step puts a failed
    // one before it.
    day.proxyFolders[day.records[0].id] = folder.path("proxies");
    // The first try of the card had failed, and the report of an earlier version names no record.
    day.records.prepend(CardRecord{.roll = "A001"});
    // Without an ID just the roll A001 is left to go by, and two records have it; the one with a
    // copy has to be found.
    day.reports[0].recordID.reset();
    TestFiles::make(folder.path("proxies"), {{"A001C001.mov", 20 << 20}, {".half", 10}});
    day.dayReport = folder.path("day.pdf");
    TestFiles::write(*day.dayReport, "day report");
    const QString cardReport = *ReportWriter::dayFolder("Was nun?", day.day) + "/A001_Kartenbericht.pdf";
    TestFiles::write(cardReport, "card report");
    day.records.last().reportFiles = {cardReport};

    auto result = make();
    EXPECT_EQ(result.folder, folder.path("editors/Was nun-_DT03_2026-03-01_Schnitt"));
    // Four cards with a clip each, but the one of unknown kind doesn't count. Of the two video
    // cards A001 has its proxy and B001 lacks one; sound needs none.
    EXPECT_EQ(result.clips, 3);
    EXPECT_EQ(result.proxies, 1);
    EXPECT_EQ(result.missingProxies, 1);
    QStringList names;
    for (const QString& file : result.files) names << file.mid(result.folder.size() + 1);
    EXPECT_EQ(names, QStringList({"Avid.ale", "Premiere_FCP7.xml", "Resolve.csv", "Clipliste.csv",
                                  "Tagesbericht.pdf", "LIESMICH.txt"}));
    EXPECT_TRUE(text(result, "Avid.ale").contains("A001C001"));
    // The lists choose differently: sound is missing for Avid but there for Premiere, and X001 is
    // missing for Resolve but there in the plain list.
    EXPECT_FALSE(text(result, "Avid.ale").contains("S001C001"));
    EXPECT_TRUE(text(result, "Premiere_FCP7.xml").contains("backup/S001/S001C001.MOV"));
    EXPECT_TRUE(text(result, "Premiere_FCP7.xml").contains("DT03"));
    EXPECT_FALSE(text(result, "Resolve.csv").contains("X001C001"));
    EXPECT_TRUE(text(result, "Clipliste.csv").contains("X001C001"));
    EXPECT_EQ(text(result, "Kartenberichte/A001_Kartenbericht.pdf"), "card report");
    EXPECT_EQ(TestFiles::listing(result.folder + "/Proxys/A001").keys(), QStringList{"A001C001.mov"});
    EXPECT_EQ(TestFiles::read(result.folder + "/Proxys/A001/A001C001.mov"),
              TestFiles::read(folder.path("proxies/A001C001.mov")));
    const QString readMe = text(result, "LIESMICH.txt");
    EXPECT_TRUE(readMe.startsWith("Schnittübergabe Was nun?, Drehtag 3 (2026-03-01)\n3 Clips. Originale"));
    EXPECT_TRUE(readMe.endsWith("\n\nErstellt von Vasterline."));
    EXPECT_EQ(readMe.count('\n'), 13);

    // Again: reports and a proxy that was made again are replaced, one that cannot be copied is told.
    TestFiles::write(*day.dayReport, "new");
    const QString proxy = folder.path("proxies/A001C001.mov");
    TestFiles::write(proxy, "of the whole clip");
    // The date an hour ahead makes the proxy newer than the copy from the first hand-over, so it
    // is replaced. Further down it is written without such a date, and the copy stays.
    TestFiles::setModified(proxy, currentDate() + std::chrono::hours(1));
    QFile::link(*day.dayReport, folder.path("proxies/A001C002.mov"));  // links are not followed
    TestFiles::make(folder.path("proxies"), {{"A001C003.mov", 5}});
    result = make();
    EXPECT_EQ(text(result, "Tagesbericht.pdf"), "new");
    EXPECT_EQ(text(result, "Proxys/A001/A001C001.mov"), "of the whole clip");
    TestFiles::write(proxy, "the same");
    EXPECT_EQ(text(make(), "Proxys/A001/A001C001.mov"), "of the whole clip") << "editors may have changed it";
    // These are the numbers of the second hand-over: A001C001 and A001C003 were copied, while B001
    // still has none and the link was refused.
    EXPECT_EQ(result.proxies, 2);
    EXPECT_EQ(result.missingProxies, 2);
}

TEST_F(EditHandoverTest, BringsTheClipsOfACardThatGoesOnOnce) {
    add("A001", CardKind::video);
    add("S001", CardKind::audio);
    for (CardRecord& card : day.records) {
        card.day = "2026-02-28";
        card.createdAt = ShootDay::date(card.day);
        card.furtherDays = {day.day};
        // Set but empty means that nothing was added on the further day. The first card gets
        // NEW.MOV below, so just one of its two clips belongs to this day.
        card.laterClips.emplace();
        card.files = {{card.roll + "C001.MOV", 1}, {"NEW.MOV", 1}};
    }
    day.records[0].laterClips = {{"NEW.MOV", day.day}};
    day.reports[0].clips << CardReport::Clip{.meta = {.name = "NEW", .path = "NEW.MOV"}};
    day.proxyFolders[day.records[0].id] = folder.path("proxies");
    TestFiles::make(folder.path("proxies"), {{"A001C001_proxy.mov", 5}, {"NEW_proxy.mov", 5}});
    // A card that can't be reached would be told as left out if this day had a clip of it.
    day.records[1].copies[0].rollPath = folder.path("away");  // it has nothing new
    const auto result = make();
    EXPECT_EQ(result.clips, 1);
    EXPECT_TRUE(result.leftOut.isEmpty());
    EXPECT_EQ(TestFiles::listing(result.folder + "/Proxys/A001").keys(), QStringList{"NEW_proxy.mov"});
    for (const char* list : {"Avid.ale", "Premiere_FCP7.xml", "Resolve.csv", "Clipliste.csv"}) {
        EXPECT_TRUE(text(result, list).contains("NEW")) << list;
        EXPECT_FALSE(text(result, list).contains("C001")) << list;
    }
}

// Both have the letter A, and call their first clip alike.
TEST_F(EditHandoverTest, BringsTheProxiesOfTwoCamerasWithOneRoll) {
    for (const char* camera : {"one", "two"}) {
        add("A001", CardKind::video);
        day.reports.last().clips[0].hash = camera;
        day.proxyFolders[day.records.last().id] = folder.path(camera);
        TestFiles::write(folder.path(camera) + "/C0001.mov", camera);
    }
    const auto result = make();
    EXPECT_EQ(result.proxies, 2);
    // Folders are named after the roll, and the second card with the same roll gets a number, in
    // the order of the records.
    EXPECT_EQ(text(result, "Proxys/A001/C0001.mov"), "one");
    EXPECT_EQ(text(result, "Proxys/A001_2/C0001.mov"), "two");
}

// One card was copied before the language of the reports was changed, and the other after it.
TEST_F(EditHandoverTest, BringsReportsWhoseNamesDifferInLanguage) {
    const auto makeAgain = [&](const QStringList& names) {
        for (qsizetype i = 0; i < names.size(); ++i) {
            const QString report = *ReportWriter::dayFolder("Was nun?", day.day) + u'/' + names[i];
            TestFiles::write(report, "report");
            day.records[i].reportFiles = {report};
        }
        return TestFiles::listing(make().folder + "/Kartenberichte").keys();
    };
    for (int i = 0; i < 2; ++i) add("A001", CardKind::video);
    const QStringList both{"A001_Card_Report.pdf", "A001_Kartenbericht.pdf"};
    EXPECT_EQ(makeAgain(both), both);
    // The second report still lies in the day's report folder, but no record names it any more, so
    // its copy has to go.
    day.records.removeLast();
    EXPECT_EQ(makeAgain(both.first(1)), both.first(1)) << "of an earlier hand-over";
}

TEST_F(EditHandoverTest, NamesAllListsForAvid) {
    for (const double rate : {25.0, 50.0, 100.0}) {
        add(u"A%1"_s.arg(rate), CardKind::video);
        day.reports.last().clips[0].meta.fps = rate;
    }
    // 50 stands before 100, so the lists are in the order of their rates and not of their names.
    EXPECT_TRUE(text(make(), "LIESMICH.txt").contains("Avid_50fps.ale, Avid_100fps.ale"));
}

TEST_F(EditHandoverTest, LeavesTheFolderOfAnotherComputer) {
    add("A001", CardKind::video);
    const auto theirs = make();
    const QString list = text(theirs, "Clipliste.csv");
    // With no card in common, the folder must count as somebody else's although its name fits. The
    // second round has to find its own folder again and not make a third.
    day.records.clear();
    day.reports.clear();
    add("B001", CardKind::video);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(make().folder, theirs.folder + "_2");
    EXPECT_EQ(text(theirs, "Clipliste.csv"), list);
}

TEST_F(EditHandoverTest, NamesTheCardsThatAreLeftOut) {
    using LeftOut = EditHandover::LeftOut;
    add("A001", CardKind::video);
    add("A002", CardKind::video);
    add("X001", CardKind::unknown);
    day.reports[2].clips.clear();
    day.records[1].copies[0].rollPath = folder.path("away");
    // A001 failed once but also has a good record, so only A003 is told as not copied.
    day.records << CardRecord{.roll = "A001", .status = CardStatus::failed}
                << CardRecord{.roll = "A003", .status = CardStatus::failed};
    const auto result = make();
    EXPECT_EQ(result.clips, 1);
    EXPECT_EQ(result.leftOut, (QMap<LeftOut, QStringList>{{LeftOut::unknownCamera, {"X001"}},
                                                          {LeftOut::notConnected, {"A002"}},
                                                          {LeftOut::notCopied, {"A003"}}}));
}

TEST_F(EditHandoverTest, KeepsItsListsCompleteWhileADriveIsAway) {
    add("A001", CardKind::video);
    add("A002", CardKind::video);
    // The next hand-over can fall back on this one when the drive is gone. Without it the cards
    // would be told as not connected, like A002 in the test above.
    make();
    ASSERT_TRUE(QDir(folder.path()).rename("backup", "away"));
    auto result = make();
    EXPECT_EQ(result.clips, 2);
    EXPECT_TRUE(result.leftOut.isEmpty());
    for (const char* list : {"Avid.ale", "Premiere_FCP7.xml", "Resolve.csv"})
        EXPECT_TRUE(text(result, list).contains("A001C001") && text(result, list).contains("A002C001"));

    // Nobody is led to what is gone for good.
    day.records[0].copies[0].lostAt = currentDate();
    result = make();
    EXPECT_EQ(result.clips, 1);
    EXPECT_EQ(result.leftOut.value(EditHandover::LeftOut::notConnected), QStringList{"A001"});
}

TEST_F(EditHandoverTest, LeadsToADamagedCopyOnlyWhenThereIsNoOther) {
    add("A001", CardKind::video);
    day.records[0].copies[0].damagedAt = currentDate();
    EXPECT_TRUE(text(make(), "Premiere_FCP7.xml").contains("backup/A001/A001C001.MOV"));
    TestFiles::write(folder.path("second/A001C001.MOV"), "clip");
    // The undamaged copy wins although it comes second.
    day.records[0].copies << VerifiedCopy{.rollPath = folder.path("second")};
    EXPECT_TRUE(text(make(), "Premiere_FCP7.xml").contains("second/A001C001.MOV"));
}

TEST_F(EditHandoverTest, TellsWhatCannotBeWritten) {
    // A file lies where the folder for the hand-over has to be made.
    TestFiles::write(folder.path("editors"), "a file");
    EXPECT_THROW(make(), TMError);
}

}  // namespace
