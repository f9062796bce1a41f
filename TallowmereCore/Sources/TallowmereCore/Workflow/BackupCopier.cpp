#include "Workflow/BackupCopier.h"

#include "Engine/AppleDouble.h"
#include "Files/AppLog.h"
#include "Files/WholeFile.h"
#include "Hashing/Hashing.h"
#include "Planning/DestinationPicker.h"
#include "Platform/DriveWriter.h"
#include "Projects/FolderTemplate.h"
#include "Reports/LocalReports.h"
#include "Reports/ReportWriter.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"
#include "Support/Text.h"
#include "Volumes/VolumeFolder.h"
#include "Workflow/ArchiveFolder.h"
#include "Workflow/FurtherCopy.h"

namespace {

// The folder of a day, relative to where the copies lie: two levels above a roll, as in the usual templates.
QString dayFolder(const QList<CardRecord>& records, const QString& day, const Project& project) {
    for (const CardRecord& record : records) {
        if (record.day != day) continue;
        for (const VerifiedCopy& copy : record.copies) {
            const QString folder = Paths::parent(Paths::parent(Archive::usualPlace(copy)));
            if (!folder.isEmpty()) return folder;
        }
    }
    return FolderTemplate::sanitize(project.name) + u'/' + FolderTemplate::sanitize(day);
}

struct Paper {
    QString file;                          // on this computer
    QSet<QString> versions;                // the checksums of all that is known of it
    std::optional<QUuid> card = {};        // whose report it is; none for that of the day
    QString place = {}, placeSHA256 = {};  // where it lies in the end
};

QList<Paper> papersOf(const Project& project, const QString& day, const QList<CardRecord>& records) {
    QList<Paper> papers;
    for (const QString& file : LocalReports::pdfs(project, day, records)) {
        const auto card = std::ranges::find_if(
            records, [&](const CardRecord& record) { return record.reportFiles.contains(file); });
        if (card == records.end()) {
            papers << Paper{file, ReportWriter::writtenForDay(Paths::parent(file))};
        } else {
            const QList<QString> known = card->reportSHA256.values();
            papers << Paper{file, QSet<QString>(known.begin(), known.end()), card->id};
        }
    }
    return papers;
}

// An earlier version is replaced. What else has the name stays: another computer's card can be called alike.
// Gives those that lie there in the end.
QList<Paper> copyPapers(const QList<Paper>& papers, const QString& folder, const VolumeFolder::Volume& volume,
                        Heartbeat& heart) {
    const HeldFolder place = VolumeFolder::make(folder, volume);
    const auto checksum = [&](const QString& file) {
        heart.beat();
        return SHA256::hex(readFile(file, ReportWriter::largestReport));
    };
    QList<Paper> present;
    QSet<QString> taken;
    for (Paper paper : papers) {
        try {
            paper.placeSHA256 = checksum(paper.file);
            for (int number = 1; paper.place.isEmpty(); ++number) {
                const QString name = ReportWriter::numbered(Paths::name(paper.file), number);
                const QString path = folder + u'/' + name;
                if (taken.contains(name)) continue;
                const auto there = place.stat(name) ? std::optional(checksum(path)) : std::nullopt;
                if (there && *there != paper.placeSHA256 && !paper.versions.contains(*there)) continue;
                if (there != paper.placeSHA256)
                    WholeFile::copy(paper.file, place, name, true, [&heart] { heart.beat(); });
                taken << name;
                paper.place = path;
            }
            present << paper;
        } catch (const TMError& error) {
            AppLog::write(u"report not copied: "_s + error.description());
        }
    }
    AppleDouble::tidy({folder}, [&heart] { heart.beat(); });
    return present;
}

}  // namespace

BackupCopier::Outcome BackupCopier::copy(const CardRecord& record, const VolumeInfo& target) const {
    const CardRecord current = context->history->record(record.id).value_or(record);
    const DriveWriter writer(target.mountPath);
    try {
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
        const QString path = Text::composed(file.relativePath);
        if (!sizes.contains(path)) sizes[path] = file.size;
    }
    qint64 missing = 0;
    for (auto file = record.files.begin(); file != record.files.end(); ++file) {
        const auto found = sizes.constFind(Text::composed(file.key()));
        if (found == sizes.constEnd() || (*found != *file && !record.mayBeNewer(file.key()))) ++missing;
    }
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
        const QList<Paper> papers = papersOf(project, day, days[day]);
        if (papers.isEmpty()) continue;
        const QString folder = base + dayFolder(records, day, project) + u'/' +
                               FolderTemplates::reportFolderName(project.settings.language);
        try {
            const auto present = callWhileAlive(
                patience, [papers, folder, volume = VolumeFolder::Volume{target.mountPath, target.uuid}](
                              Heartbeat& heart) { return copyPapers(papers, folder, volume, heart); });
            if (!present) throw TMError::io(u"write "_s + folder, ETIMEDOUT);
            for (const Paper& paper : *present) {
                copied << paper.place;
                if (!paper.card) continue;
                context->history->modify(*paper.card, [&](CardRecord& stored) {
                    if (!stored.reportFiles.contains(paper.place)) stored.reportFiles << paper.place;
                    stored.reportSHA256[paper.place] = paper.placeSHA256;
                });
            }
        } catch (const TMError& error) {
            AppLog::write(
                u"reports of %1 not copied to “%2”: %3"_s.arg(day, target.name, error.description()));
            if (error.errorNumber() == ETIMEDOUT) break;
        }
    }
    return copied;
}
