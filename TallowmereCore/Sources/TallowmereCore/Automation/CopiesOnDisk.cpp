/*
 * Relates the copies recorded in the history to a volume that is itself scanned as a card.
 * Recorded copies can be taken out of a scan result, so that only the remaining files are treated
 * as the card's, and the volume can be checked for copies that other cards still depend on. Both
 * of these match by volume UUID and give an empty list without one. They change nothing on the
 * disk; only the scan result is edited, in place.
 */
#include "Automation/CopiesOnDisk.h"

#include "Volumes/PhysicalIdentity.h"

namespace {

// Everything that lies in the folder belongs to the copy.
bool holdsOnly(const QString& folder, const QMap<QString, quint64>& copy, const ScanResult& card) {
    // The slash keeps neighbours apart: “Backup/A001” must not claim “Backup/A0012/x.mov”.
    const QString prefix = folder + u'/';
    const auto isInside = [&](const QString& path) { return path.startsWith(prefix); };
    // Checks one direction only. Recorded files that are missing from the folder do no harm, but a
    // single extra, resized or unreadable one does.
    return std::ranges::all_of(card.files,
                               [&](const ScannedFile& file) {
                                   if (!isInside(file.relativePath)) return true;
                                   // With the folder “Backup/A001”, the scanned
                                   // “Backup/A001/Clip/1.mov” is looked up as “Clip/1.mov”,
                                   // because the record's paths are relative to the roll folder.
                                   const auto own = copy.constFind(file.relativePath.mid(prefix.size()));
                                   return own != copy.constEnd() && *own == file.size;
                               }) &&
           std::ranges::none_of(card.unreadable, isInside);
}

}  // namespace

QSet<QString> CopiesOnDisk::topFolders(const History& history) {
    QSet<QString> names;
    for (const CardRecord& record : history.cards()) {
        if (record.rollFolder && !record.rollFolder->isEmpty()) names << record.rollFolder->first();
        for (const VerifiedCopy& copy : record.allCopies())
            if (copy.pathInVolume) names << copy.pathInVolume->section(u'/', 0, 0);
    }
    // An empty path gives an empty first section, which names no folder.
    names.remove(QString());
    return names;
}

QStringList CopiesOnDisk::leaveOut(ScanResult& card, const History& history,
                                   const std::optional<QString>& volumeUUID) {
    QStringList rolls;
    if (!volumeUUID) return rolls;
    const auto leave = [&](const QString& roll, const VerifiedCopy& copy,
                           const QMap<QString, quint64>& files) {
        const QString folder = copy.pathInVolume.value_or(QString());
        // holdsOnly has to see the list before anything is taken out of it. An empty folder would
        // mean the volume itself, so it is refused.
        if (copy.volumeUUID != volumeUUID || folder.isEmpty() || !holdsOnly(folder, files, card)) return;
        const auto isInside = [&](const QString& path) {
            return path == folder || path.startsWith(folder + u'/');
        };
        // Nothing removed also means that an earlier record has already taken out the same folder,
        // so it is added to skipped only once.
        if (!card.directories.removeIf(isInside)) return;  // it is no longer there
        card.files.removeIf([&](const ScannedFile& file) { return isInside(file.relativePath); });
        card.skipped << folder;
        if (!rolls.contains(roll)) rolls << roll;
    };
    for (const CardRecord& record : history.cards()) {
        for (const VerifiedCopy& copy : record.copies) leave(record.roll, copy, record.files);
        for (const EarlierCopy& earlier : record.earlierCopies.value_or(QList<EarlierCopy>()))
            leave(record.roll, earlier.copy, earlier.files);
    }
    return rolls;
}

QStringList CopiesOnDisk::neededOn(const History& history, const std::optional<QString>& volumeUUID) {
    QStringList rolls;
    if (!volumeUUID) return rolls;
    for (const CardRecord& record : history.cards()) {
        QStringList here, elsewhere;
        for (const VerifiedCopy& copy : record.copies)
            if (copy.state() == CopyState::proved)
                (copy.volumeUUID == volumeUUID ? here : elsewhere) << copy.physicalIdentity;
        // Formatting erases the whole drive.
        elsewhere.removeIf([&](const QString& drive) {
            // A second volume on a drive that holds a copy here is lost as well, so it cannot
            // count as elsewhere.
            return std::ranges::any_of(
                here, [&](const QString& erased) { return PhysicalIdentity::shareADrive(drive, erased); });
        });
        // With proved copies here and on two other drives, the roll is not listed; with only one
        // other drive it is.
        if (!here.isEmpty() && PhysicalIdentity::separateDrives(elsewhere) < 2) rolls << record.roll;
    }
    return rolls;
}
