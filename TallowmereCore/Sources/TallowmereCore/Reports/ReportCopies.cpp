/*
 * Copies finished reports into a folder of a drive. Each gets the first name that is free or that
 * holds the same content or a known version of it. A report that fails is logged and left out of
 * the result, and the others still get their turn.
 */
#include "Reports/ReportCopies.h"

#include "Engine/AppleDouble.h"
#include "Files/AppLog.h"
#include "Files/WholeFile.h"
#include "Hashing/Hashing.h"
#include "Reports/ReportWriter.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"

QList<ReportCopy> putReports(const QList<ReportCopy>& reports, const QString& folder,
                             const VolumeFolder::Volume& volume, Heartbeat& heart) {
    const HeldFolder place = VolumeFolder::make(folder, volume);
    const auto checksum = [&](const QString& file) {
        heart.beat();
        return SHA256::hex(readFile(file, ReportWriter::largestReport));
    };
    QList<ReportCopy> present;
    QSet<QString> taken;
    for (ReportCopy report : reports) {
        try {
            report.placeSHA256 = checksum(report.file);
            // When A001_Card_Report.pdf holds unknown content, the next try is
            // A001_2_Card_Report.pdf.
            for (int number = 1; report.place.isEmpty(); ++number) {
                const QString name = ReportWriter::numbered(Paths::name(report.file), number);
                const QString path = folder + u'/' + name;
                // Two reports of one call can have the same file name, and the second could
                // replace the first.
                if (taken.contains(name)) continue;
                const auto there = place.stat(name) ? std::optional(checksum(path)) : std::nullopt;
                if (there && *there != report.placeSHA256 && !report.versions.contains(*there)) continue;
                // Also true when nothing lies there. Only identical content is spared the copy.
                if (there != report.placeSHA256)
                    WholeFile::copy(report.file, place, name, true, [&heart] { heart.beat(); });
                taken << name;
                report.place = path;
            }
            present << report;
        } catch (const TMError& error) {
            AppLog::write(u"report not copied: "_s + error.description());
        }
    }
    AppleDouble::tidy({folder}, [&heart] { heart.beat(); });
    return present;
}
