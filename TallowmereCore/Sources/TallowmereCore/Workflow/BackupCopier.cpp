#include "Workflow/BackupCopier.h"

#include "Engine/AppleDouble.h"
#include "Files/AppLog.h"
#include "Files/WholeFile.h"
#include "Planning/DestinationPicker.h"
#include "Projects/FolderTemplate.h"
#include "Reports/LocalReports.h"
#include "Support/Paths.h"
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

// Gives those that lie there in the end.
QList<QString> copyMissing(const QList<QString>& reports, const QString& folder,
                           const VolumeFolder::Volume& volume, Heartbeat& heart) {
    const HeldFolder place = VolumeFolder::make(folder, volume);
    QList<QString> present;
    for (const QString& report : reports) {
        const QString name = Paths::name(report);
        try {
            if (!place.stat(name)) WholeFile::copy(report, place, name, false, [&heart] { heart.beat(); });
            present << folder + u'/' + name;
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
        if (found == sizes.constEnd() || *found != *file) ++missing;
    }
    if (record.files.isEmpty())
        for (auto file = record.fileHashes.begin(); file != record.fileHashes.end(); ++file)
            if (!sizes.contains(Text::composed(file.key()))) ++missing;
    return missing;
}

QList<QString> BackupCopier::copyReports(const QList<CardRecord>& records, const Project& project,
                                         const VolumeInfo& target, const QString& subfolder,
                                         std::chrono::duration<double> patience) {
    if (DestinationPicker::cardReason(target)) return {};  // nothing is written to a card
    QString base = target.mountPath + u'/';
    if (!subfolder.isEmpty()) base += FolderTemplate::sanitize(subfolder) + u'/';
    QMap<QString, QList<CardRecord>> days;
    for (const CardRecord& record : records) days[record.day] << record;

    QList<QString> copied;
    for (const QString& day : days.keys()) {
        const QList<QString> reports = LocalReports::pdfs(project, day, days[day]);
        if (reports.isEmpty()) continue;
        const QString folder = base + dayFolder(records, day, project) + u'/' +
                               FolderTemplates::reportFolderName(project.settings.language);
        try {
            const auto present = callWhileAlive(
                patience, [reports, folder, volume = VolumeFolder::Volume{target.mountPath, target.uuid}](
                              Heartbeat& heart) { return copyMissing(reports, folder, volume, heart); });
            if (!present) throw TMError::io(u"write "_s + folder, ETIMEDOUT);
            copied << *present;
        } catch (const TMError& error) {
            AppLog::write(
                u"reports of %1 not copied to “%2”: %3"_s.arg(day, target.name, error.description()));
            if (error.errorNumber() == ETIMEDOUT) break;
        }
    }
    return copied;
}
