/*
 * Makes a further copy of one card through FurtherCopy, counts what a scanned folder lacks of a
 * card, and takes reports along to a target drive. copy and copyReports both look the card up in
 * the history first, since the caller's record may be out of date. copyReports works day by day:
 * it gathers the files, finds the day's folder on the target, writes there under a time limit and
 * enters the new places in the history. Errors are logged and turned into an outcome or a shorter
 * list.
 */
#include "Workflow/BackupCopier.h"

#include "Files/AppLog.h"
#include "Planning/DestinationPicker.h"
#include "Platform/DriveWriter.h"
#include "Projects/FolderTemplate.h"
#include "Reports/LocalReports.h"
#include "Reports/ReportCopies.h"
#include "Reports/ReportWriter.h"
#include "Support/Paths.h"
#include "Support/Text.h"
#include "Workflow/ArchiveFolder.h"
#include "Workflow/FurtherCopy.h"

namespace {

// The folder of a day, relative to where the copies lie: two levels above a roll, as in the usual templates.
QString dayFolder(const QList<CardRecord>& records, const QString& day, const Project& project) {
    // The first copy of the day with a deep enough place decides. “Archiv/Film/Day 1/A/A001” loses
    // the archive folder, then two levels, and gives “Film/Day 1”. A copy whose place is unknown
    // or too short gives an empty folder and is passed over; if none is left, the folder is built
    // from the project's name and the day.
    for (const CardRecord& record : records) {
        if (record.day != day) continue;
        for (const VerifiedCopy& copy : record.copies) {
            const QString folder = Paths::parent(Paths::parent(Archive::usualPlace(copy)));
            if (!folder.isEmpty()) return folder;
        }
    }
    return FolderTemplate::sanitize(project.name) + u'/' + FolderTemplate::sanitize(day);
}

QList<ReportCopy> papersOf(const Project& project, const QString& day, const QList<CardRecord>& records) {
    QList<ReportCopy> papers;
    for (const QString& file : LocalReports::pdfs(project, day, records)) {
        const auto card = std::ranges::find_if(
            records, [&](const CardRecord& record) { return record.reportFiles.contains(file); });
        // A file that no record lists is taken for a report of the day, and gets its versions from
        // the folder it lies in. It carries no card, which later keeps it out of the history.
        if (card == records.end()) {
            papers << ReportCopy{file, ReportWriter::writtenForDay(Paths::parent(file))};
        } else {
            papers << ReportCopy{file, card->reportVersions(), card->id};
        }
    }
    return papers;
}

}  // namespace

BackupCopier::Outcome BackupCopier::copy(const CardRecord& record, const VolumeInfo& target) const {
    const CardRecord current = context->history->record(record.id).value_or(record);
    const DriveWriter writer(target.mountPath);
    try {
        // Exceptions end here and become a failed outcome, so that a caller working through a list
        // can go on with the next card.
        return FurtherCopy(*this, current, target).run();
    } catch (const std::exception& error) {
        const QString reason = errorDescription(error);
        AppLog::write(u"card %1 not copied to “%2”: %3"_s.arg(current.roll, target.name, reason));
        return {.kind = Outcome::Kind::failed, .reason = reason};
    }
}

qint64 BackupCopier::missing(const ScanResult& folder, const CardRecord& record) {
    QMap<QString, quint64> sizes;
    for (const ScannedFile& file : folder.files) {
        // Both sides are composed before they are compared, because the same name can be spelled
        // with different Unicode sequences on different file systems.
        const QString path = Text::composed(file.relativePath);
        if (!sizes.contains(path)) sizes[path] = file.size;
    }
    qint64 missing = 0;
    for (auto file = record.files.begin(); file != record.files.end(); ++file) {
        const auto found = sizes.constFind(Text::composed(file.key()));
        // A file counts once, whether it is absent or has another size. With a.mov recorded at 100
        // bytes and found at 90, the result is 1, unless the record says that the file may be
        // newer. Extra files in the folder are not counted.
        if (found == sizes.constEnd() || (*found != *file && !record.mayBeNewer(file.key()))) ++missing;
    }
    // A record without sizes may still have checksums by path. Then just the presence of the files
    // can be checked.
    if (record.files.isEmpty())
        for (auto file = record.fileHashes.begin(); file != record.fileHashes.end(); ++file)
            if (!sizes.contains(Text::composed(file.key()))) ++missing;
    return missing;
}

QList<QString> BackupCopier::copyReports(const QList<CardRecord>& records, const Project& project,
                                         const VolumeInfo& target) const {
    if (DestinationPicker::cardReason(target)) return {};  // nothing is written to a card
    const DriveWriter writer(target.mountPath);
    QString base = target.mountPath + u'/';
    if (!subfolder.isEmpty()) base += FolderTemplate::sanitize(subfolder) + u'/';
    QMap<QString, QList<CardRecord>> days;
    for (const CardRecord& record : records)
        days[record.day] << context->history->record(record.id).value_or(record);

    QList<QString> copied;
    for (const QString& day : days.keys()) {
        const QList<ReportCopy> papers = papersOf(project, day, days[day]);
        if (papers.isEmpty()) continue;
        const QString folder = base + dayFolder(records, day, project) + u'/' +
                               FolderTemplates::reportFolderName(project.settings.language);
        try {
            // The work gets its own copies of the list, the folder and the volume, so it holds no
            // references to this call's locals if it outlasts the wait.
            const auto present = callWhileAlive(
                patience, [papers, folder, volume = VolumeFolder::Volume{target.mountPath, target.uuid}](
                              Heartbeat& heart) { return putReports(papers, folder, volume, heart); });
            // No answer in time becomes an error with ETIMEDOUT, so that the handler below can
            // tell a hanging drive from other failures.
            if (!present) throw TMError::io(u"write "_s + folder, ETIMEDOUT);
            for (const ReportCopy& paper : *present) {
                copied << paper.place;
                if (!paper.card) continue;
                // The change is made to the stored record, not to the copy in days, so other
                // changes made to it meanwhile are kept. Copying again adds no second entry for a
                // place but renews its checksum.
                context->history->modify(*paper.card, [&](CardRecord& stored) {
                    if (!stored.reportFiles.contains(paper.place)) stored.reportFiles << paper.place;
                    stored.reportSHA256[paper.place] = paper.placeSHA256;
                });
            }
        } catch (const TMError& error) {
            AppLog::write(
                u"reports of %1 not copied to “%2”: %3"_s.arg(day, target.name, error.description()));
            // The other days go to the same drive, which would have to be waited for again each
            // time. Other errors cost just the one day, and reports copied before are still
            // returned.
            if (error.errorNumber() == ETIMEDOUT) break;
        }
    }
    return copied;
}
