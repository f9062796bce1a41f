#pragma once

#include "Reports/CardReport.h"
#include "Reports/DayReport.h"
#include "Reports/MetadataExport.h"
#include "Support/TimedCall.h"

// What was written. A file that could not be written is only among the failures.
struct WrittenReport {
    QList<QString> files;  // full paths: first those on the drives, then the local ones
    QMap<QString, QString> sha256;
    QMap<QString, QString> failures;  // by full path: the reason, for people
    QString cardName;  // what the card is called in the names of its files: "A001", or "A001_2"
};

// Puts reports on disk: the whole set into the local folder, and one file for people (the PDF, or the page
// when there is none) into the report folder of every drive. Never throws; what went wrong is in the log.
//
// Writing again replaces. A drive that is not mounted gets no folder, and one that hangs keeps nobody waiting
// for longer than the patience. So never on the main thread.
namespace ReportWriter {

constexpr qint64 largestReport = 500'000'000;  // bytes, for whoever reads one back

QString localRoot();
// Below the root: <project>/<day>. None when the day is no folder name. Which one a project has is known by
// LocalReports.
std::optional<QString> dayFolder(const QString& project, const QString& day);

// `local` is the folder on this computer. `own` are the checksums of what the card's record knows as its
// reports: where something else has the report's name, that stays, and the report gets the next number.
WrittenReport writeCard(const CardReport& report, const QList<QString>& reportDirs,
                        const std::optional<QString>& local, const std::optional<QByteArray>& pdf,
                        const QSet<QString>& own, std::chrono::duration<double> patience = devicePatience);
// Replaces the day's earlier reports, whatever their language was. Those of another computer that closes the
// same day on the same drives stay, and this one gets the next number.
WrittenReport writeDay(const DayReport& report, const QList<QString>& reportDirs,
                       const std::optional<QString>& local, const std::optional<QByteArray>& pdf);
// The checksums of all that this computer wrote as the report of the day that has this local folder.
QSet<QString> writtenForDay(const QString& local);

// The lists for the editors. Gives the files written.
QList<QString> writeExports(const QList<ExportClip>& clips, const QList<QString>& dirs, const QString& name);

// "A001_Kartenbericht", "DT03_2026-03-01_Day_Report": without the extension.
enum class Kind { card, day };
QString baseName(Kind kind, const QString& name, ReportLanguage language);
// For reports that would have the same name in a folder: "A001_2_Card_Report.pdf" is the second.
QString numbered(const QString& fileName, int number);
// What the file of a report would be called.
QStringList inOtherLanguages(const QString& fileName);

// For a report that another one has replaced. It goes only if it is ours: with one of these checksums.
void remove(const QString& file, const QSet<QString>& own,
            std::chrono::duration<double> patience = devicePatience);

}  // namespace ReportWriter
