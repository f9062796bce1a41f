#include "DayClosing.h"

#include <gtest/gtest.h>

#include "Files/AppPaths.h"
#include "Kit/Command.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Metadata/ClipMetadataReader.h"
#include "Platform/Mounts.h"
#include "Projects/FolderTemplate.h"
#include "Reports/DayClose.h"
#include "Reports/ReportHTML.h"
#include "Reports/ReportPDF.h"
#include "Reports/ReportWriter.h"
#include "Volumes/SystemVolumeProvider.h"

namespace {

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
    report.issues << check.issues;
    const auto written =
        ReportWriter::writeDay(report, folders, ReportPDF::renderFromAnyThread(ReportHTML::day(report)));
    EXPECT_EQ(written.files.size(), folders.size() + 3);
    return readPDF(written.files.value(0));
}

}  // namespace

void closeTheDay(const Project& project, const CardRecord& card, const CardPlan& plan, const JobState& job) {
    const TemporaryFolder support;
    AppPaths::setOverride(support.path());
    QList<ClipMetadata> clips;
    for (const ClipRef& clip : plan.card.clips) clips << ClipMetadataReader::read(clip, job.sourceRoot);
    QList<QString> folders;
    for (const VerifiedCopy& copy : card.copies)
        folders << FolderTemplate::resolve(*Mounts::driveRoot(copy.rollPath), plan.reportComponents);

    const CardReport report =
        CardReport::build(project, card, job, clips, {}, {}, {}, std::nullopt, currentDate());
    const auto written = ReportWriter::writeCard(report, folders, project.name,
                                                 ReportPDF::renderFromAnyThread(ReportHTML::card(report)));
    ASSERT_EQ(written.files.size(), folders.size() + 4);
    EXPECT_EQ(written.files.first(), folders.first() + "/A001_Kartenbericht.pdf");
    for (const QString& file : written.files)
        EXPECT_TRUE(runTool("sha256sum", {file}).startsWith(written.sha256[file].toLatin1()));
    QStringList expected{"Kartenbericht A001", "Karte darf formatiert werden", "FX6", "Leere Datei"};
    for (const ClipMetadata& clip : clips) expected << clip.name;
    for (const VerifiedCopy& copy : card.copies) expected << copy.volumeName;
    expectAll(readPDF(written.files.first()), expected);

    expectAll(dayReport(project, card, folders, dateFromSeconds(0)),
              {"Alle Karten doppelt gesichert", "A001", "Keine Fehler oder Warnungen"});

    // Overnight, a byte changes in a file that nobody looks at.
    const VerifiedCopy& copy = card.copies.last();
    const QString file = copy.rollPath + u'/' + job.files.first().relativePath;
    const QByteArray good = TestFiles::read(file);
    QByteArray damaged = good;
    damaged[damaged.size() / 2] = char(damaged[damaged.size() / 2] ^ 1);
    TestFiles::write(file, damaged);
    expectAll(dayReport(project, card, folders, std::nullopt),
              {"Nicht alles vollständig", "A001 auf " + copy.volumeName + ": 1 abweichend, 0 fehlend"});
    TestFiles::write(file, good);
    AppPaths::setOverride(std::nullopt);
}
