/*
 * Writes card, day and edit list files into temporary folders and checks their names, contents and
 * what happens to files already there. The fixture points the application's own folder at one
 * temporary folder, while paths in a second one stand for drives. Card tests mostly go through
 * write(), which passes on a fixed list of hashes that the record knows as its own. Names are the
 * heart of it: a report keeps its name on every further write, and a name taken by another report
 * gets a number.
 */
#include "Reports/ReportWriter.h"

#include <gtest/gtest.h>

#include <QDir>
#include <thread>

#include "Files/AppPaths.h"
#include "Hashing/Hashing.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestReports.h"
#include "Support/JSON.h"
#include "Support/Paths.h"

namespace {

class ReportWriterTests : public testing::Test {
protected:
    // The override is global. The destructor clears it in its body, before the members and thus
    // the folder itself are destroyed.
    ReportWriterTests() { AppPaths::setOverride(support.path()); }
    ~ReportWriterTests() override { AppPaths::setOverride(std::nullopt); }

    // Hidden files are listed too, so a temporary file left behind would spoil the count.
    QStringList localNames() const {
        return QDir(support.path("Berichte/Das Haus/2026-12-31"))
            .entryList(QDir::Files | QDir::Hidden, QDir::Name);
    }
    static QStringList names(const WrittenReport& written) {
        QStringList names;
        for (const QString& file : written.files) names << QFileInfo(file).fileName();
        return names;
    }
    WrittenReport write(const CardReport& report, const QList<QString>& dirs = {},
                        const std::optional<QByteArray>& pdf = QByteArray("%PDF")) const {
        // The hashes stand for PDFs this record has written before. A file on a drive with one of
        // these contents may be replaced, and another file of that name may not.
        return ReportWriter::writeCard(report, dirs, ReportWriter::dayFolder("Das Haus", report.day), pdf,
                                       {SHA256::hex("%PDF"), SHA256::hex("%PDF 1")});
    }

    const TemporaryFolder support, drives;
};

}  // namespace

TEST_F(ReportWriterTests, DrivesGetOneFileAndTheLocalFolderAll) {
    CardReport report = TestReports::card(1);
    report.clips[0].stillJPEG = "picture";
    const WrittenReport written = write(report, {drives.path("A/Berichte"), drives.path("B")});
    // The files come in the order of writing: one PDF for each drive folder, then the four local
    // ones.
    EXPECT_EQ(names(written),
              QStringList({"A001_Kartenbericht.pdf", "A001_Kartenbericht.pdf", "A001_Kartenbericht.html",
                           "A001_Kartenbericht.json", "A001_Kartenbericht.csv", "A001_Kartenbericht.pdf"}));
    for (const QString& file : written.files)
        EXPECT_EQ(written.sha256[file], SHA256::hex(TestFiles::read(file))) << qPrintable(file);
    const auto stored = fromJSON<CardReport>(
        parseJSON(TestFiles::read(support.path("Berichte/Das Haus/2026-12-31/A001_Kartenbericht.json"))),
        DateForm::iso8601);
    EXPECT_EQ(stored.recordID, report.recordID);
    // The JSON leaves the picture out, while the page carries it as Base64.
    EXPECT_FALSE(stored.clips[0].stillJPEG);
    EXPECT_TRUE(TestFiles::read(written.files[2]).contains(QByteArray("picture").toBase64()));

    // Without a PDF the drives get the page.
    const WrittenReport page = write(report, {drives.path("C")}, std::nullopt);
    EXPECT_EQ(page.files.first(), drives.path("C/A001_Kartenbericht.html"));

    DayReport day = TestReports::day(1, ReportLanguage::en);
    day.project = "Das Haus";
    day.dayNumber = 3;
    // Without a PDF the drive gets the page, and the local folder gets page and JSON. A day has no
    // CSV here.
    EXPECT_EQ(names(ReportWriter::writeDay(day, {drives.path("A")}, drives.path("local"), std::nullopt)),
              QStringList({"DT03_2026-12-31_Day_Report.html", "DT03_2026-12-31_Day_Report.html",
                           "DT03_2026-12-31_Day_Report.json"}));
}

// Two cameras with one letter bring two cards A001, and both may finish at the same moment.
TEST_F(ReportWriterTests, CardsOfTheSameNameKeepTheirOwnReports) {
    const CardReport one = TestReports::card(1), other = TestReports::card(1);
    const auto nameOf = [&](const CardReport& report) {
        return names(write(report, {drives.path("A")})).first();
    };
    QString first, second;
    // Both writes compete for the name A001. Which one wins is open, so the names are compared as
    // a set and the later checks ask who got which.
    std::thread beside([&] { first = nameOf(one); });
    second = nameOf(other);
    beside.join();
    EXPECT_EQ(QSet<QString>({first, second}),
              QSet<QString>({"A001_Kartenbericht.pdf", "A001_2_Kartenbericht.pdf"}));
    EXPECT_EQ(nameOf(one), first);
    EXPECT_EQ(nameOf(other), second);
    EXPECT_EQ(write(second.startsWith("A001_2") ? other : one).cardName, "A001_2");
    // Two cards with four files each. The repeated writes replaced files and added none.
    EXPECT_EQ(localNames().size(), 8);

    // Another run of the application knows it from the files, in either language.
    const QString folder = support.path("Berichte/Das Haus/2027-01-01/");
    // A day not written so far, with one report placed there by hand, leaves the JSON as the only
    // sign that A001 is taken.
    CardReport foreign = one, mine = other;
    foreign.day = mine.day = "2027-01-01";
    TestFiles::write(folder + "A001_Kartenbericht.json", jsonText(toJSON(foreign, DateForm::iso8601)));
    mine.language = ReportLanguage::en;
    // The German file blocks the name for an English report as well. The drive folder is new, so
    // the number cannot come from there.
    EXPECT_EQ(names(write(mine, {drives.path("Next day")})).first(), "A001_2_Card_Report.pdf");
}

// Another computer, or this one before it was installed anew, has written to the drive.
TEST_F(ReportWriterTests, LeavesTheReportsOfOthersOnDrives) {
    const QString theirs = drives.path("A/A001_Kartenbericht.pdf");
    TestFiles::write(theirs, "%PDF theirs");
    const CardReport report = TestReports::card(1);
    // The first round must step aside to A001_2. The hash of "%PDF 1" is among the known ones, so
    // the second round replaces that file instead of moving on to A001_3.
    for (const char* page : {"%PDF 1", "%PDF 2"}) {
        const WrittenReport written = write(report, {drives.path("A"), drives.path("B")}, QByteArray(page));
        EXPECT_EQ(written.cardName, "A001_2");
        EXPECT_EQ(TestFiles::read(drives.path("A/A001_2_Kartenbericht.pdf")), page);
    }
    EXPECT_EQ(TestFiles::read(theirs), "%PDF theirs");

    // What the record knows as its own is replaced.
    CardReport known = TestReports::card(1);
    known.day = "2027-01-02";
    // This time the hash of the file on the drive is in the list, so it counts as the record's own
    // and keeps the name A001.
    const auto written = ReportWriter::writeCard(known, {drives.path("A")}, drives.path("local"),
                                                 QByteArray("%PDF new"), {SHA256::hex("%PDF theirs")});
    EXPECT_EQ(written.cardName, "A001");
    EXPECT_EQ(TestFiles::read(theirs), "%PDF new");
}

// Both close the same day on the same drive, again and again.
TEST_F(ReportWriterTests, TwoComputersHaveADayReportEach) {
    const QString drive = drives.path("A/Z_Kopierbericht");
    // The two computers share the drive and differ in their local folder and in the page they
    // write. Each call checks at once that its own page is on the drive.
    const auto close = [&](const char* computer, const char* page, ReportLanguage language) {
        DayReport day = TestReports::day(1, language);
        day.dayNumber = 1;
        const auto written =
            ReportWriter::writeDay(day, {Paths::sibling(drive, FolderTemplates::reportFolderName(language))},
                                   drives.path(computer), QByteArray(page));
        EXPECT_EQ(TestFiles::read(written.files.first()), page);
    };
    close("one", "%PDF 1", ReportLanguage::de);
    close("two", "%PDF 2", ReportLanguage::de);
    close("one", "%PDF 1, later", ReportLanguage::de);
    close("two", "%PDF 2, later", ReportLanguage::de);
    const QString name = drive + "/DT01_2026-12-31";
    EXPECT_EQ(TestFiles::read(name + "_Tagesbericht.pdf"), "%PDF 1, later");
    EXPECT_EQ(TestFiles::read(name + "_2_Tagesbericht.pdf"), "%PDF 2, later");

    // A drive that was away has an older version.
    TestFiles::write(name + "_2_Tagesbericht.pdf", "%PDF 2");
    // The English report goes into a folder beside the German one. The German file of this
    // computer must vanish although its content is not the latest, and that of the other computer
    // must stay.
    close("two", "%PDF 2, in English", ReportLanguage::en);
    EXPECT_EQ(QDir(drive).entryList(QDir::Files), QStringList("DT01_2026-12-31_Tagesbericht.pdf"));
    EXPECT_EQ(QDir(drives.path("two")).entryList({"*Tagesbericht*"}).size(), 0);
}

TEST_F(ReportWriterTests, KeepsTheGoodFileWhenOneCannotBeWritten) {
    CardReport report = TestReports::card(1);
    write(report);
    const QString json = support.path("Berichte/Das Haus/2026-12-31/A001_Kartenbericht.json");
    const QByteArray before = TestFiles::read(json);
    // JSON has no way to write NaN, so this file fails and is missing from the list, while the
    // earlier version stays on disk unchanged.
    report.clips[0].meta.fps = std::nan("");
    EXPECT_FALSE(write(report).files.contains(json));
    EXPECT_EQ(TestFiles::read(json), before);

    // One drive is full of something else, the others get theirs.
    TestFiles::write(drives.path("file"), "x");
    // A folder cannot be made below a plain file, so the first target fails. The next one is still
    // served and leads the list.
    const WrittenReport written = write(report, {drives.path("file/Berichte"), drives.path("B")});
    EXPECT_EQ(written.files.first(), drives.path("B/A001_Kartenbericht.pdf"));

    // A day that is no date gives no local folder, so nothing is written outside it and just the
    // file on the drive remains.
    report.day = "../../..";
    EXPECT_EQ(write(report, {drives.path("B")}).files.size(), 1);
    EXPECT_FALSE(ReportWriter::dayFolder("P", "a/b"));
}

TEST_F(ReportWriterTests, MakesNoFolderForADriveThatIsAway) {
    NEEDS_DISKS();
    TestDrive drive({.name = "FILM_A", .fileSystem = "exfat"});
    const QString folder = drive.path("Z_Kopierbericht");
    // One file on the drive and four local ones. After ejecting, the four local ones are left.
    EXPECT_EQ(write(TestReports::card(1), {folder}).files.size(), 5);
    drive.eject();
    EXPECT_EQ(write(TestReports::card(1), {folder}).files.size(), 4);
    // A folder created at the path of the ejected drive would lie on the computer's own disk and
    // look like a delivered report.
    EXPECT_FALSE(QFileInfo::exists(folder));
}

TEST_F(ReportWriterTests, WritesTheEditListsIntoEachFolder) {
    const ExportClip clip{.meta = {.name = "c"}, .file = "/a/c.mov", .roll = "A001"};
    // 300 of these letters take 600 bytes in UTF-8, more than the 255 that common file systems
    // allow for a name. All three files must still be written.
    const QString name = QString(300, u'ü');
    EXPECT_EQ(
        ReportWriter::writeExports({clip}, {drives.path("A"), drives.path("B")}, "DT03_A001"),
        QList<QString>({drives.path("A/DT03_A001_Resolve.csv"), drives.path("A/DT03_A001.ale"),
                        drives.path("A/DT03_A001_Premiere_FCP7.xml"), drives.path("B/DT03_A001_Resolve.csv"),
                        drives.path("B/DT03_A001.ale"), drives.path("B/DT03_A001_Premiere_FCP7.xml")}));
    EXPECT_EQ(ReportWriter::writeExports({clip}, {drives.path("C")}, name).size(), 3);
}
