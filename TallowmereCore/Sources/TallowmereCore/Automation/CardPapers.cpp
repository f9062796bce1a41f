#include "Automation/CardPapers.h"

#include <QFileInfo>

#include "Reports/LocalReports.h"
#include "Reports/ReportHTML.h"
#include "Support/Paths.h"
#include "Volumes/VolumeHolding.h"

namespace {

// Where a file of the record lies now: its drive may be mounted elsewhere. None while the drive is away.
std::optional<QString> presentPath(const QString& file, const CardRecord& record,
                                   const QList<VolumeInfo>& volumes) {
    if (LocalReports::isLocal(file)) return file;
    for (const VerifiedCopy& copy : record.allCopies()) {
        const auto drive = copy.volumeUUID ? copy.mountPath() : std::nullopt;
        const auto path = drive ? Paths::below(file, *drive) : std::nullopt;
        if (!path) continue;
        for (const VolumeInfo& volume : volumes)
            if (volume.uuid == copy.volumeUUID) return volume.mountPath + u'/' + *path;
        return std::nullopt;
    }
    // Nothing tells which drive it was. With the file on it, it is this one.
    return QFileInfo::exists(file) ? std::optional(file) : std::nullopt;
}

}  // namespace

WrittenReport CardPapers::write(const TallowmereContext& context, const CardReport& report,
                                const Drives& drives, std::chrono::duration<double> patience) {
    const CardRecord record = context.history->record(*report.recordID).value_or(CardRecord());
    const QList<VolumeInfo> volumes = context.volumes->mountedVolumes();
    const auto driveOf = [&](const QString& file) {
        if (LocalReports::isLocal(file)) return ReportWriter::localRoot();
        const auto volume = volumeHolding(file, volumes);
        return volume && !volume->isRootFileSystem ? volume->mountPath : Paths::parent(file);
    };

    QList<QString> folders = drives.folders;
    QSet<QString> renewed;
    for (const QString& folder : drives.folders) renewed << driveOf(folder + u"/report"_s);
    QMap<QString, QString> earlier;  // where the record's files lie now
    for (const QString& file : record.reportFiles) {
        const auto path = presentPath(file, record, volumes);
        if (!path || drives.silent.contains(driveOf(*path))) continue;
        earlier[file] = *path;
        const QString folder = Paths::parent(*path);
        if (!LocalReports::isLocal(file) && !renewed.contains(driveOf(*path)) && !folders.contains(folder))
            folders << folder;
    }

    const auto pdf = context.pdfRenderer ? context.pdfRenderer(ReportHTML::card(report)) : std::nullopt;
    const WrittenReport written = ReportWriter::writeCard(
        report, folders, LocalReports::folder(record, report.project, context.history->cards()), pdf,
        record.reportSHA256.values(), patience);

    renewed.clear();
    QSet<QString> names;
    for (const QString& file : written.files) {
        renewed << driveOf(file);
        names << QFileInfo(file).completeBaseName();
    }
    context.history->modify(record.id, [&](CardRecord& stored) {
        QList<QString> files = written.files;
        QMap<QString, QString> hashes = written.sha256;
        for (const QString& file : std::as_const(stored.reportFiles)) {
            // On drives that are away, or could not be written.
            if (earlier.contains(file) && renewed.contains(driveOf(earlier[file]))) continue;
            if (files.contains(file)) continue;
            files << file;
            hashes[file] = stored.reportSHA256.value(file);
        }
        stored.reportFiles = files;
        stored.reportSHA256 = hashes;
    });
    for (auto file = earlier.begin(); file != earlier.end(); ++file) {
        const bool isReplaced = renewed.contains(driveOf(*file)) && !written.files.contains(*file);
        // Without a PDF this time, the last one stays on this computer.
        const bool isKept =
            LocalReports::isLocal(*file) && names.contains(QFileInfo(*file).completeBaseName());
        if (isReplaced && !isKept)
            ReportWriter::remove(*file, record.reportSHA256.value(file.key()), patience);
    }
    return written;
}

bool CardPapers::isOutdated(const CardRecord& record, const QList<VolumeInfo>& volumes) {
    // All drives get the same page, and so does this computer.
    QSet<QString> current;
    for (const QString& file : record.reportFiles)
        if (LocalReports::isLocal(file)) current << record.reportSHA256.value(file);
    if (current.isEmpty()) return false;
    for (const QString& file : record.reportFiles) {
        if (current.contains(record.reportSHA256.value(file))) continue;
        const auto path = presentPath(file, record, volumes);
        const auto isThere = [path = path.value_or(QString())] { return QFileInfo::exists(path); };
        if (path && callWithin(devicePatience, isThere).value_or(false)) return true;
    }
    return false;
}
