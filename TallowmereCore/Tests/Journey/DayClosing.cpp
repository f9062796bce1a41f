/*
 * Follows an offloaded card to the end of its day and compares the finished documents with the
 * record. closeTheDay first checks the card's report files, then has dayReport check all copies,
 * build the day report and read its PDF back. It does this once with good copies and once with a
 * changed byte on the last copy, so both the good and the bad wording are seen. The original bytes
 * are written back at the end.
 */
#include "DayClosing.h"

#include <gtest/gtest.h>

#include <QFileInfo>

#include "Kit/Command.h"
#include "Kit/TestFiles.h"
#include "Platform/Mounts.h"
#include "Reports/DayClose.h"
#include "Reports/LocalReports.h"
#include "Reports/ReportHTML.h"
#include "Reports/ReportPDF.h"
#include "Reports/ReportWriter.h"
#include "Support/Paths.h"
#include "Volumes/SystemVolumeProvider.h"

namespace {

// simplified() turns each run of spaces and line breaks into one space, so the layout of a page
// can't split a phrase that is searched for.
QString readPDF(const QString& file) {
    return QString::fromUtf8(runTool("pdftotext", {"-layout", file, "-"})).simplified();
}

void expectAll(const QString& text, const QStringList& parts) {
    for (const QString& part : parts)
        EXPECT_TRUE(text.contains(part)) << qPrintable(part + " is not in\n" + text);
}

// What stands in the day report's PDF on the first drive after a check of all copies.
QString dayReport(const Project& project, const CardRecord& card, const QList<QString>& folders,
                  const std::optional<Date>& quickSince) {
    const DayCloseResult check =
        DayClose::check({card}, SystemVolumeProvider().mountedVolumes(), nullptr, quickSince);
    EXPECT_EQ(check.connectedChecks().size(), card.copies.size());
    DayReport report =
        DayReport::build(project, card.day, {card}, std::nullopt, {}, std::nullopt, currentDate());
    // The findings of the check have to be in the report before it is rendered, or the PDF
    // wouldn't tell of them.
    report.issues << check.issues;
    const auto written = ReportWriter::writeDay(report, folders, LocalReports::folder(card, project.name, {}),
                                                ReportPDF::renderFromAnyThread(ReportHTML::day(report)));
    EXPECT_EQ(written.files.size(), folders.size() + 3);
    return readPDF(written.files.value(0));
}

}  // namespace

void closeTheDay(const Project& project, const CardRecord& card) {
    // The loop below pairs reportFiles with copies by index, so a wrong count must stop here. Two
    // copies mean six files, and the first two lie on the drives in the order of the copies.
    ASSERT_EQ(card.reportFiles.size(), card.copies.size() + 4);
    // sha256sum prints the digest first and the file name after it, hence the comparison with the
    // start of its output.
    for (const QString& file : card.reportFiles)
        EXPECT_TRUE(runTool("sha256sum", {file}).startsWith(card.reportSHA256[file].toLatin1()));
    QStringList expected{"Kartenbericht " + card.roll, "Karte darf formatiert werden", "FX6"};
    for (const ClipTestResult& clip : card.clipTests) expected << QFileInfo(clip.path).completeBaseName();
    for (const VerifiedCopy& copy : card.copies) expected << copy.volumeName;
    QList<QString> folders;
    for (qsizetype i = 0; i < card.copies.size(); ++i) {
        const QString& file = card.reportFiles[i];
        EXPECT_EQ(Mounts::driveRoot(file), Mounts::driveRoot(card.copies[i].rollPath));
        expectAll(readPDF(file), expected);
        folders << Paths::parent(file);
    }

    expectAll(dayReport(project, card, folders, dateFromSeconds(0)),
              {"Alle Karten doppelt gesichert", "A001", "Keine Fehler oder Warnungen"});

    // Overnight, a byte changes in a file that nobody looks at.
    const VerifiedCopy& copy = card.copies.last();
    // Needs a file with content: an empty one has no byte to change.
    auto listed = card.files.begin();
    while (*listed == 0) ++listed;  // cameras leave empty markers
    const QString file = copy.rollPath + u'/' + listed.key();
    const QByteArray good = TestFiles::read(file);
    QByteArray damaged = good;
    // One bit in the middle changes and the length stays. In a file of 10 bytes it is the byte at
    // index 5.
    damaged[damaged.size() / 2] = char(damaged[damaged.size() / 2] ^ 1);
    TestFiles::write(file, damaged);
    expectAll(dayReport(project, card, folders, std::nullopt),
              {"Nicht alles vollständig", "A001 auf " + copy.volumeName + ": 1 abweichend, 0 fehlend"});
    TestFiles::write(file, good);
}
