/*
 * Runs the archive of a whole project onto one drive and checks the order of the cards, the
 * reports that go along and when the result counts as complete. The cards' copies are on a volume
 * that is not connected, so no card is really copied; the lines, the progress and the list of what
 * was not copied show how the run went. The last test checks only how a path in the cloud account
 * is built.
 */
#include "Workflow/Archive.h"

#include <gtest/gtest.h>

#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestProduction.h"
#include "Reports/ReportWriter.h"

namespace {

class ArchiveTest : public testing::Test {
protected:
    // The one copy is on the volume "away", which no test connects. The record therefore counts as
    // copied once, but has no source to read from.
    CardRecord card(const QString& day, const QString& roll, const QString& path = {}) const {
        CardRecord record{.roll = roll, .day = day, .files = {{u"A001C001.MXF"_s, 5}}};
        record.copies << VerifiedCopy{.volumeUUID = u"away"_s, .pathInVolume = path};
        return record;
    }

    Archive::Result run(const QList<CardRecord>& records, const VolumeInfo& drive) {
        return Archive::run(records, film.project(), drive, film.context, cancel,
                            [&](qsizetype index, qsizetype total, const QString& roll) {
                                told << u"%1/%2 %3"_s.arg(index).arg(total).arg(roll);
                            });
    }

    TestProduction film;
    const std::shared_ptr<CancelToken> cancel = std::make_shared<CancelToken>();
    QStringList told;
};

TEST_F(ArchiveTest, GoesByDayAndRollAndTakesTheReportsAlong) {
    NEEDS_DISKS();
    const TestDrive drive({.name = "ARCHIVE"});
    const VolumeInfo volume = *film.context->volumes->info(drive.path());
    const QString reports = *ReportWriter::dayFolder(film.project().name, u"2026-03-02"_s);
    for (const char* name : {"A001_Kartenbericht.pdf", "A001_Kartenbericht.csv", "DT02_Tagesbericht.pdf"})
        TestFiles::write(reports + u'/' + QLatin1String(name), name);
    // Another computer has its own there.
    const QString folder = drive.path(u"Archiv/Film/DT02/Z_Kopierbericht"_s);
    TestFiles::write(folder + u"/DT02_Tagesbericht.pdf"_s, "theirs");
    // Given out of order on purpose. The run goes by day first and then by roll: C001 of the first
    // day, then A001 and B001 of the second. The last record has no copy at all and gets no line,
    // only a place in notCopied.
    QList<CardRecord> cards{card(u"2026-03-02"_s, u"B001"_s, u"Archiv/Film/DT02/B-Cam/B001"_s),
                            card(u"2026-03-02"_s, u"A001"_s), card(u"2026-03-01"_s, u"C001"_s),
                            CardRecord{.roll = u"never copied"_s}};

    cards[1].projectID = film.project().id;
    cards[1].reportFiles = {reports + u"/A001_Kartenbericht.pdf"_s};

    const Archive::Result result = run(cards, volume);
    // The index counts the cards already done, so the first call says 0 of 3, and a last call with
    // an empty roll says 3 of 3.
    EXPECT_EQ(told, QStringList({u"0/3 C001"_s, u"1/3 A001"_s, u"2/3 B001"_s, u"3/3 "_s}));
    ASSERT_EQ(result.lines.size(), 3);
    EXPECT_EQ(result.lines[0].outcome.kind, BackupCopier::Outcome::Kind::noBackupConnected);
    EXPECT_EQ(result.notCopied, QStringList{u"never copied"_s});
    EXPECT_FALSE(result.ok());
    // The CSV stays behind, as no card lists it in its reportFiles. The day report finds its name
    // taken and gets a 2 after the day, so the other computer's file keeps its content.
    EXPECT_EQ(result.reportsCopied, QList<QString>({folder + u"/A001_Kartenbericht.pdf"_s,
                                                    folder + u"/DT02_2_Tagesbericht.pdf"_s}));
    EXPECT_EQ(TestFiles::read(folder + u"/DT02_Tagesbericht.pdf"_s), "theirs");

    // The token stays cancelled for the later runs that use it. An empty run is still ok then,
    // since nothing was left undone.
    cancel->cancel();
    const Archive::Result stopped = run(cards, volume);
    EXPECT_TRUE(stopped.lines.isEmpty());
    EXPECT_FALSE(stopped.ok());
    EXPECT_EQ(stopped.reportsCopied.size(), 2);
    EXPECT_TRUE(run({}, volume).ok());
    EXPECT_FALSE(run({CardRecord{.roll = u"never copied"_s}}, volume).ok());
    // This card has a copy, but a file whose copying was only started makes it count as not
    // copied.
    cards[1].startedFiles = {{u"new.mov"_s, 1}};
    EXPECT_EQ(run({cards[1]}, volume).notCopied, QStringList{u"A001"_s});
    // A card that was pulled before its copy began has no record.
    film.context->history->seen.see(
        {.name = u"UNTITLED"_s, .day = u"2026-03-01"_s, .projectID = film.project().id, .roll = u"A009"_s});
    EXPECT_EQ(run({}, volume).notCopied, QStringList{u"A009"_s});
    // Asks about one day alone, without a cancel token or a progress function. The card A009 was
    // seen on the first day and spoils only that one.
    const auto isWhole = [&](const QString& day) {
        return Archive::run({}, film.project(), volume, film.context, nullptr, nullptr, day).ok();
    };
    EXPECT_FALSE(isWhole(u"2026-03-01"_s));
    EXPECT_TRUE(isWhole(u"2026-03-02"_s));
}

TEST_F(ArchiveTest, TellsWhereReportsGoInTheAccount) {
    // A slash in the project name would make one more folder, so it becomes a hyphen. Of the local
    // path only the file name is kept.
    EXPECT_EQ(Archive::cloudPath(u"A/B"_s, u"2026-03-01"_s, u"/tmp/x.pdf"_s), u"A-B/2026-03-01/x.pdf"_s);
}

}  // namespace
