/*
 * Renders a card's report, writes it to this computer and the drives, and keeps the record's list
 * of report files and hashes in step with what lies there. write() notes the new page's hash in
 * the record, finds where the earlier reports lie now, writes the new ones, removes those they
 * replace and updates the list last. isOutdated() and catchUp() compare the listed hashes with
 * that of the local page, which is how they find the reports on drives that write() did not reach.
 */
#include "Automation/CardPapers.h"

#include <QFileInfo>

#include "Files/AppLog.h"
#include "Hashing/Hashing.h"
#include "Reports/LocalReports.h"
#include "Reports/ReportCopies.h"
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
        // The path within the drive is joined to today's mount path: a report noted as
        // /mnt/a/Roll/r.pdf is looked for at /mnt/b/Roll/r.pdf if the drive with that UUID is now
        // at /mnt/b.
        for (const VolumeInfo& volume : volumes)
            if (volume.uuid == copy.volumeUUID) return volume.mountPath + u'/' + *path;
        // The drive is known and away. The old path is not tried, since another drive may be
        // mounted there now.
        return std::nullopt;
    }
    // Nothing tells which drive it was. With the file on it, it is this one.
    return QFileInfo::exists(file) ? std::optional(file) : std::nullopt;
}

// What people open: the PDF, else the page. All drives have got this one.
std::optional<QString> localPage(const CardRecord& record) {
    // The ending is the outer loop, so a PDF wins wherever it stands in the list.
    for (const QString& ending : {u".pdf"_s, u".html"_s})
        for (const QString& file : record.reportFiles)
            if (LocalReports::isLocal(file) && file.endsWith(ending)) return file;
    return std::nullopt;
}

// The reports that are another page than this one: what the record calls them, and where they lie now.
QMap<QString, QString> outdated(const CardRecord& record, const QString& page,
                                const QList<VolumeInfo>& volumes) {
    QMap<QString, QString> found;
    for (const QString& file : record.reportFiles) {
        // Equal hashes mean the same page. A report without a noted hash counts as another page as
        // long as the local page has one.
        if (LocalReports::isLocal(file) || record.reportSHA256.value(file) == record.reportSHA256.value(page))
            continue;
        const auto path = presentPath(file, record, volumes);
        const auto isThere = [path = path.value_or(QString())] { return QFileInfo::exists(path); };
        // A drive that does not answer in time is passed over, so its report does not count as
        // outdated for now.
        if (path && callWithin(devicePatience, isThere).value_or(false)) found[file] = *path;
    }
    return found;
}

}  // namespace

WrittenReport CardPapers::write(const TallowmereContext& context, const CardRecord& made,
                                const CardReport& report, const Drives& drives,
                                std::chrono::duration<double> patience) {
    const QString page = ReportHTML::card(report);
    const auto pdf = context.pdfRenderer ? context.pdfRenderer(page) : std::nullopt;
    // Known before it is on a drive: should the program end now, nobody takes it for another computer's.
    context.history->modify(made.id, [&](CardRecord& stored) {
        // The hash is that of the PDF, or of the page's UTF-8 bytes when no PDF was made.
        if (!stored.reportPages) stored.reportPages.emplace();
        *stored.reportPages << SHA256::hex(pdf.value_or(page.toUtf8()));
    });
    context.history->flush();

    // Read again, so that reportVersions() below is taken from a record that knows the hash just
    // added. If the record has gone, the caller's serves.
    const CardRecord record = context.history->record(made.id).value_or(made);
    const QList<VolumeInfo> volumes =
        context.cameraDrives->leaveOut(context, context.volumes->mountedVolumes());
    // Gives files on one drive the same key. On the system disk, or where no volume is found, the
    // key is the folder: a new report in one folder there must not pass for the replacement of one
    // in another.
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
        // What is left out of `earlier` is neither replaced nor removed below, and its entry stays
        // in the record.
        if (!path || drives.silent.contains(driveOf(*path))) continue;
        earlier[file] = *path;
        const QString folder = Paths::parent(*path);
        // A drive that has an earlier report but is not among the given folders gets the new one
        // beside the old.
        if (!LocalReports::isLocal(file) && !renewed.contains(driveOf(*path)) && !folders.contains(folder))
            folders << folder;
    }

    const auto local = LocalReports::folder(record, report.project, context.history->cards());
    const QSet<QString> own = record.reportVersions();
    const WrittenReport written = ReportWriter::writeCard(report, folders, local, pdf, own, patience);

    // Until here this held the drives that were to get the report; from here on it holds those
    // that really got it.
    renewed.clear();
    QSet<QString> names;
    for (const QString& file : written.files) {
        renewed << driveOf(file);
        names << QFileInfo(file).completeBaseName();
    }
    for (const QString& file : std::as_const(earlier)) {
        // An old report goes only if its drive has got a new one under another path. Where writing
        // failed, the old one stays.
        const bool isReplaced = renewed.contains(driveOf(file)) && !written.files.contains(file);
        // Without a PDF this time, the last one stays on this computer.
        const bool isKept = LocalReports::isLocal(file) && names.contains(QFileInfo(file).completeBaseName());
        if (isReplaced && !isKept) ReportWriter::remove(file, own, patience);
    }
    context.history->modify(record.id, [&](CardRecord& stored) {
        QList<QString> files = written.files;
        QMap<QString, QString> hashes = written.sha256;
        // With drive A written, B failed and C away, the list ends up with A's new file and the
        // old entries of B and C. Their old hashes are what later shows them as outdated.
        for (const QString& file : std::as_const(stored.reportFiles)) {
            // On drives that are away, or could not be written.
            if (earlier.contains(file) && renewed.contains(driveOf(earlier[file]))) continue;
            if (files.contains(file)) continue;
            files << file;
            hashes[file] = stored.reportSHA256.value(file);
        }
        stored.reportFiles = files;
        stored.reportSHA256 = hashes;
        const bool isInPlace = !local || renewed.contains(ReportWriter::localRoot());
        // A due date set after `made` was taken is later than the one in it and stays. It also
        // stays when the local copy was wanted and could not be written.
        if (isInPlace && stored.reportDue <= made.reportDue) stored.reportDue.reset();
    });
    return written;
}

bool CardPapers::isOutdated(const CardRecord& record, const QList<VolumeInfo>& volumes) {
    const auto page = localPage(record);
    return page && !outdated(record, *page, volumes).isEmpty();
}

bool CardPapers::catchUp(const TallowmereContext& context, const CardRecord& record,
                         std::chrono::duration<double> patience) {
    const auto page = localPage(record);
    if (!page || !QFileInfo::exists(*page)) return false;
    const QMap<QString, QString> files =
        outdated(record, *page, context.cameraDrives->leaveOut(context, context.volumes->mountedVolumes()));
    const QSet<QString> own = record.reportVersions();
    for (auto file = files.begin(); file != files.end(); ++file) {
        try {
            const auto put = [report = ReportCopy{*page, own}, folder = Paths::parent(*file)](
                                 Heartbeat& heart) { return putReports({report}, folder, {}, heart); };
            const auto present = callWhileAlive(patience, put);
            // Nothing was put there, so the old file and its entry stay, and the next call finds
            // them outdated again.
            if (!present || present->isEmpty()) continue;
            const ReportCopy& report = present->first();
            // The old report is removed after the new one is in place. Under the same path it has
            // been overwritten, and removing it would delete the new one.
            if (report.place != *file) ReportWriter::remove(*file, own, patience);
            context.history->modify(record.id, [&](CardRecord& stored) {
                stored.reportFiles.removeAll(file.key());
                stored.reportSHA256.remove(file.key());
                if (!stored.reportFiles.contains(report.place)) stored.reportFiles << report.place;
                stored.reportSHA256[report.place] = report.placeSHA256;
            });
        } catch (const TMError& error) {
            // The failure of one drive does not keep the remaining ones from getting their page.
            AppLog::write(u"report not renewed: "_s + error.description());
        }
    }
    // Tells only that there is a local page, not that each drive has got it.
    return true;
}
