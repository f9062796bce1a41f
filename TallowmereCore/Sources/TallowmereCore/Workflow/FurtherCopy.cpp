/*
 * Makes one more copy of a card from a backup, without needing the card itself. It looks for a
 * connected backup that has all the files of the card and a known checksum for each, copies from
 * it to the target, and compares what was read with those checksums. The chosen source and the job
 * are fields that every try replaces, and a backup that proves damaged is remembered so that the
 * next choice passes over it. A copy enters the history only after full success, once the hash
 * lists were attempted, the folders tidied and the drive found still mounted.
 */
#include "Workflow/FurtherCopy.h"

#include <algorithm>
#include <cerrno>

#include "Automation/CopyTraces.h"
#include "Engine/AppleDouble.h"
#include "Engine/CopyEngine.h"
#include "Files/AppLog.h"
#include "Files/PartialFiles.h"
#include "MHL/FolderRead.h"
#include "MHL/MHLJob.h"
#include "MHL/MHLLocation.h"
#include "Planning/CardOnDrives.h"
#include "Planning/DestinationPicker.h"
#include "Platform/Disks.h"
#include "Preflight/Preflight.h"
#include "Projects/FolderTemplate.h"
#include "Support/ByteFormat.h"
#include "Support/IssueCode.h"
#include "Support/Paths.h"
#include "Volumes/VolumeFolder.h"
#include "Workflow/ArchiveFolder.h"

using Kind = BackupCopier::Outcome::Kind;

// The search works with the drives that are mounted at this moment. One that is connected later is
// not considered by this object.
FurtherCopy::FurtherCopy(const BackupCopier& how, const CardRecord& record, const VolumeInfo& target)
    : how(how),
      record(record),
      target(target),
      search{how.context->volumes->mountedVolumes(), how.patience, how.cancel.get()} {}

FurtherCopy::Outcome FurtherCopy::run() {
    if (const auto reason = DestinationPicker::cardReason(target))
        throw TMError::message(
            text("Auf „%1“ wird nichts kopiert: %2", "Nothing is copied to “%1”: %2", target.name, *reason));
    // Without any names of files, no backup could be told to be complete: nothing would count as
    // missing from it.
    if (record.files.isEmpty() && record.fileHashes.isEmpty())
        throw TMError::message(text("Es ist nicht bekannt, welche Dateien auf der Karte waren.",
                                    "It is not known which files were on the card."));
    if (isOnTarget()) return {.kind = Kind::alreadyThere};
    // An outcome from chooseSource means that there is no source. Nothing means that the field
    // source is now set, which copyFromSource relies on.
    if (const auto outcome = chooseSource()) return *outcome;

    Outcome first = copyFromSource();
    Outcome last = first;
    // Each round adds the source to the damaged ones, and chooseSource leaves those out, so the
    // loop ends when the backups run out. If A differs and B is good, the result is B's copy with
    // A named as damaged. If both differ and there is no third, the first outcome is returned and
    // names both.
    while (last.kind == Kind::backupDiffers && !(how.cancel && how.cancel->isCancelled())) {
        damaged << source.copy.place();
        first.damagedDrives << source.copy.volumeName;
        if (chooseSource()) return first;  // there is no other one
        last = copyFromSource();
    }
    last.damagedDrives = first.damagedDrives;
    return last;
}

// One try with the current source. Gives backupDiffers when the backup is to blame, so that run
// can take another one, and throws for whatever another backup would not be tried for.
FurtherCopy::Outcome FurtherCopy::copyFromSource() {
    const QString folder = newFolder();
    // This check and the next come before the folders are made and hours of copying begin.
    refuseForeignFolder(folder);
    requireRoom(folder);
    makeFolders(folder);
    const Date start = how.context->clock->now();
    copyFiles(folder);

    // Looked at before the job's own success: files that differ or are lost on the backup make the
    // try fail too, but they call for another source and not for an error.
    const QStringList differing = differingFiles() + unreadableFiles();
    // Also called when nothing differs, since files whose verification failed on the target have
    // to go as well.
    removeBadCopies(differing);
    if (!differing.isEmpty()) {
        // The finding is kept for the place of the backup, not for the new copy, and carries the
        // time at which the try began.
        how.context->history->noteCheck({source.copy.place(), start, differing});
        return {.kind = Kind::backupDiffers, .files = differing.size()};
    }
    if (!job.isCompleteSuccess()) throw TMError::message(whyFailed());

    const QString hashList = writeHashLists();
    // Follows the writing of the hash lists, so that their folders are tidied with them.
    tidy(folder);
    // Somebody may have erased or pulled the drive meanwhile.
    if (!Disks::current()->isMounted(target.mountPath, target.uuid))
        throw TMError::message(
            text("„%1“ ist nicht mehr angeschlossen.", "“%1” is no longer connected.", target.name));
    const auto copy = CopyTraces::verifiedCopy(job.destinations.first(), hashList, how.context->clock->now());
    remember(copy);
    return {.kind = Kind::copied, .copy = copy};
}

// --- what there is -----------------------------------------------------------------------------------------

bool FurtherCopy::isOnTarget() const {
    // The target is added to a copy of the search, so that a copy is looked for there even if the
    // list of mounted drives lacks it. The member itself stays unchanged for chooseSource.
    CopySearch onTarget = search;
    onTarget.volumes.prepend(target);
    return std::ranges::any_of(record.copies, [&](const VerifiedCopy& copy) {
        // A target without a UUID is not taken to have the copy, as nothing ties the record to
        // that drive.
        if (!target.uuid || copy.volumeUUID != target.uuid || copy.state() != CopyState::proved) return false;
        const auto folder = onTarget.locate(copy);
        const auto files = folder ? search.list(*folder) : std::nullopt;
        // A proved copy from which files have gone since is not enough. Then the copying goes on
        // and can fill the gap.
        return files && BackupCopier::missing(*files, record) == 0;
    });
}

std::optional<FurtherCopy::Outcome> FurtherCopy::chooseSource() {
    QList<VerifiedCopy> copies = record.copies;
    // Proved copies are tried first, each group in the order of the record. The others are not
    // ruled out, because the checksums decide in the end.
    std::ranges::stable_partition(copies,
                                  [](const VerifiedCopy& copy) { return copy.state() == CopyState::proved; });
    std::optional<qint64> fewest;
    bool isUnproved = false;
    copies.removeIf([&](const VerifiedCopy& copy) {
        return std::ranges::any_of(damaged,
                                   [&](const FolderPlace& place) { return place.isSameAs(copy.place()); });
    });
    for (const VerifiedCopy& copy : std::as_const(copies)) {
        const auto folder = search.locate(copy);
        // A copy on the target itself cannot be the source for a further one there.
        if (!folder || Paths::liesIn(*folder, target.mountPath)) continue;
        const auto files = search.list(*folder);
        if (!files) continue;
        if (const qint64 missing = BackupCopier::missing(*files, record)) {
            // Remembers the backup that comes closest: if one lacks 5 files and another 2, the
            // outcome says 2.
            fewest = std::min(fewest.value_or(missing), missing);
        } else if (const auto known = checksums(*folder, *files)) {
            source = {copy, *folder, *files, *known};
            return std::nullopt;
        } else {
            // The backup is complete, but a checksum is unknown. The search goes on, as another
            // one may have hash lists that help.
            isUnproved = true;
        }
    }
    // Goes before the report of incomplete backups. After a damaged backup it does not throw, so
    // that run can return its first outcome with the damaged drives.
    if (isUnproved && damaged.isEmpty())
        throw TMError::message(text(
            "Nicht für alle Dateien der Karte ist eine Prüfsumme bekannt. Ohne sie ist keine Kopie bewiesen.",
            "The checksums of some of the card's files are not known. Without them, no copy is proved."));
    if (fewest) return Outcome{.kind = Kind::backupIncomplete, .files = *fewest};
    return Outcome{.kind = Kind::noBackupConnected};
}

// None when a file of the card has none. Files that were added to the backup later need none.
std::optional<FurtherCopy::Checksums> FurtherCopy::checksums(const QString& folder,
                                                             const ScanResult& files) const {
    // Holds the files that need a checksum, in the form that MHLReader::key gives them, so that
    // paths from the record, the drive and the hash lists can be compared. Files that may be newer
    // than the card's are left out.
    QSet<QString> ofCard;
    QMap<QString, QString> recorded;
    for (auto file = record.files.begin(); file != record.files.end(); ++file)
        if (!record.mayBeNewer(file.key())) ofCard << MHLReader::key(file.key());
    for (auto file = record.fileHashes.begin(); file != record.fileHashes.end(); ++file) {
        if (record.mayBeNewer(file.key())) continue;
        ofCard << MHLReader::key(file.key());
        recorded[MHLReader::key(file.key())] = *file;
    }
    Checksums found;
    std::optional<MHLReader::Entries> lists;
    for (const ScannedFile& file : files.files) {
        const QString key = MHLReader::key(file.relativePath);
        if (!ofCard.contains(key)) continue;
        // Creates the entry at once, still without a value. If none can be found, the function
        // returns nothing and the half-filled map is dropped.
        MHLHashValue& checksum = found[file.relativePath];
        // The path as it was recorded comes first, then the same path in its key form.
        checksum.value = record.fileHashes.value(file.relativePath, recorded.value(key));
        if (!checksum.value.isEmpty()) continue;
        // Read only when the record lacks a checksum, and once for all files.
        if (!lists) lists = listed(folder);
        const QList<MHLHashValue> hashes = lists->value(key).hashes;
        if (hashes.isEmpty()) return std::nullopt;
        // The usual algorithm is preferred. If the lists have only others, the first is taken, and
        // copyFiles makes the engine compute that one too.
        const auto usual = std::ranges::find(hashes, mainChecksum, &MHLHashValue::algorithm);
        checksum = usual == hashes.end() ? hashes.first() : *usual;
    }
    return found;
}

// What the backup's own hash lists say. Nothing when one of them cannot be read: it may be the newest.
MHLReader::Entries FurtherCopy::listed(const QString& folder) const {
    try {
        const auto lists = callWhileAlive(
            how.patience,
            [folder](Heartbeat& heart) { return MHLReader::fullHistory(folder, [&heart] { heart.beat(); }); },
            how.cancel.get());
        // Silence and an unreadable list both fall through to the empty result, which makes
        // checksums fail for a file that needs the lists.
        if (lists && lists->unreadable.isEmpty()) return MHLReader::expectedHashes(lists->generations);
    } catch (const TMError& error) {
        // Passed on, because a cancelled run would otherwise look like a backup without checksums.
        if (error.isCancelled()) throw;
        AppLog::write(u"hash lists of %1 not read: %2"_s.arg(folder, error.description()));
    }
    return {};
}

// --- the copy ----------------------------------------------------------------------------------------------

// The same place as on the backup.
QString FurtherCopy::newFolder() const {
    // With the subfolder Extra and the place Day1/R1, a target at /Volumes/B gives
    // /Volumes/B/Extra/Day1/R1. If no usual place is known, the name of the backup's folder is
    // used.
    QString place = Archive::usualPlace(source.copy);
    if (place.isEmpty()) place = Paths::name(source.folder);
    if (!how.subfolder.isEmpty()) place.prepend(FolderTemplate::sanitize(how.subfolder) + u'/');
    return target.mountPath + u'/' + place;
}

// Two cards are never mixed, whatever they are called. Other computers copy to the same drives, so what lies
// there counts, and not only what the history knows.
void FurtherCopy::refuseForeignFolder(const QString& folder) const {
    const auto refuse = [&](const QString& roll) {
        throw TMError::message(text("Auf „%1“ liegt an dieser Stelle schon eine andere Karte: %2",
                                    "“%1” has another card in this place already: %2", target.name, roll));
    };
    const auto liesAt = [](const CardRecord& card, const FolderPlace& place) {
        const QList<VerifiedCopy> copies = card.allCopies();
        return std::ranges::any_of(copies,
                                   [&](const VerifiedCopy& copy) { return copy.place().isSameAs(place); });
    };
    // Looks through the history for another card with a copy in this place. One that also has a
    // copy at the source's place is let through: there the two records share a folder already.
    for (const CardRecord& card : how.context->history->cards())
        if (card.id != record.id && liesAt(card, FolderPlace::on(target, folder)) &&
            !liesAt(card, source.copy.place()))
            refuse(card.roll);
    // The part after the mount path, so /Volumes/B/Day1/R1 becomes Day1 and R1. What is really in
    // that folder is compared with the files of the source.
    const QString place = folder.mid(target.mountPath.size());
    CardOnDrives there(source.files, {target.mountPath}, how.patience);
    if (!there.canContinue(place.split(u'/', Qt::SkipEmptyParts), CardOnDrives::Claim::copied))
        refuse(Paths::name(folder));
}

// Better said now than after hours. What an earlier try has copied needs no room any more.
void FurtherCopy::requireRoom(const QString& folder) const {
    // Left-overs of interrupted copies go first, so that the room they took counts as free below.
    callWhileAlive(
        how.patience,
        [folder](Heartbeat& heart) {
            PartialFiles::removeLeftOvers(folder, [&heart] {
                heart.beat();
                return true;
            });
        },
        how.cancel.get());
    const QMap<QString, quint64> present = search.list(folder).value_or(ScanResult()).sizes();
    quint64 needed = 0;
    // A file that is there with the same size needs nothing, any other its full size. Of three
    // files of 10 GB, with one complete and one of 4 GB on the drive, 20 GB are needed.
    for (const ScannedFile& file : source.files.files)
        if (present.value(file.relativePath) != file.size) needed += file.size;
    const auto now = how.context->volumes->info(target.mountPath);
    // If the drive cannot be asked, or gives no capacity, the copy is not refused for lack of
    // room.
    if (now && now->capacity > 0 && now->available < needed)
        throw TMError::message(text("Zu wenig Platz auf „%1“: %2 frei, %3 nötig.",
                                    "Not enough space on “%1”: %2 free, %3 needed.", target.name,
                                    ByteFormat::string(now->available), ByteFormat::string(needed)));
}

// With a report folder above it, the hash lists go there, as on the backup.
void FurtherCopy::makeFolders(const QString& folder) const {
    const auto isMade = callWithin(
        how.patience,
        [folder, backup = source.folder, volume = VolumeFolder::Volume{target.mountPath, target.uuid}] {
            VolumeFolder::make(folder, volume);
            // Two levels up: /Volumes/B/Day1/Cam/R1 gives /Volumes/B/Day1. For /Volumes/B/Day1/R1
            // this is the drive's root, and for /Volumes/B/R1 it lies outside the drive. In both
            // cases no report folder is made, nor if there is one already.
            const QString above = Paths::parent(Paths::parent(folder));
            if (!Paths::liesIn(above, *volume.mountPath) || above == *volume.mountPath ||
                !MHLLocation::candidates(folder).isEmpty())
                return;
            const auto known = MHLLocation::candidates(backup);
            // The name on the backup is kept, whatever its language. The German one is used only
            // when the backup has none.
            const QString name = known.isEmpty() ? FolderTemplates::reportFolderName(ReportLanguage::de)
                                                 : Paths::name(known.first().report);
            try {
                VolumeFolder::make(above + u'/' + name, volume);
            } catch (const TMError& error) {
                // Does not stop the copy, unlike a failure to make the card's own folder above.
                AppLog::write(u"no report folder: "_s + error.description());
            }
        },
        how.cancel.get());
    if (!isMade) throw TMError::message(text("„%1“ antwortet nicht.", "“%1” does not respond.", target.name));
}

void FurtherCopy::copyFiles(const QString& folder) {
    const PreflightOptions separate{.treatDiskImagesAsSeparateDevices =
                                        how.context->treatDiskImagesAsSeparateDevices()};
    QList<HashAlgorithm> algorithms{mainChecksum};
    // Adds each algorithm that a known checksum uses. Without it, differingFiles would have no
    // value to compare for those files.
    for (const MHLHashValue& checksum : std::as_const(source.checksums))
        if (!algorithms.contains(checksum.algorithm)) algorithms << checksum.algorithm;
    job = JobState(source.folder, std::nullopt, source.files, algorithms, CopyMode::simultaneous,
                   {DestinationState::on(target, folder, Preflight::physicalKey(target, separate))});
    // Earlier jobs of this card tell the engine what was proved before, and the job which versions
    // are older.
    const QList<JobState> earlierJobs = CopyTraces::jobs(record, *how.context->jobs);
    job.olderVersions = CopyTraces::olderVersions(record, earlierJobs, job);
    // Noted before the copying starts, so that whyFailed can still name a backup drive that was
    // pulled on the way.
    sourceMount = Mounts::holding(source.folder);

    // The backup is read once: its checksums are known.
    CopyEngine engine(CopyOptions(), how.cancel ? how.cancel : std::make_shared<CancelToken>());
    engine.clock = how.context->clock;
    engine.patience = how.patience;
    engine.provedBefore = CopyTraces::provedBefore(record, earlierJobs, job);
    engine.run(job);
}

// --- what came of it ---------------------------------------------------------------------------------------

// A file that was not read differs from nothing.
QStringList FurtherCopy::differingFiles() const {
    QStringList differing;
    for (auto file = source.checksums.begin(); file != source.checksums.end(); ++file) {
        // Asks for the hash by the algorithm of the known checksum, since values of two algorithms
        // cannot be compared.
        const auto read = job.sourceHash(file.key(), file->algorithm);
        if (read && *read != file->value) differing << file.key();
    }
    return differing;
}

// Those that the backup's drive cannot read although it gives others: they are lost there, and the next copy
// is better made from another backup.
QStringList FurtherCopy::unreadableFiles() const {
    QSet<QString> notRead;
    // Only files whose reading failed during the copy are read again, and only those with a known
    // checksum.
    for (const Issue& issue : job.issues)
        if (issue.path && issue.is("source-read")) notRead << *issue.path;
    std::vector<FolderRead::File> files;
    for (const ScannedFile& file : source.files.files)
        if (notRead.contains(file.relativePath) && source.checksums.contains(file.relativePath))
            files.push_back(
                {file.relativePath, file.size, source.checksums.value(file.relativePath).algorithm});
    if (files.empty()) return {};
    QStringList unreadable;
    try {
        const auto outcomes =
            FolderRead{how.cancel, nullptr, nullptr, how.patience}.check(source.folder, files);
        // Outcomes stand in the order of the files, so the index joins the two. If check throws,
        // the list stays empty, and the try ends with the reasons of whyFailed instead of another
        // backup.
        for (size_t i = 0; i < files.size(); ++i)
            if (outcomes[i].error) unreadable << files[i].path;
    } catch (const TMError& error) {  // it is the drive or its cable, not the files
        AppLog::write(u"backup on “%1” not read: %2"_s.arg(source.copy.volumeName, error.description()));
    }
    return unreadable;
}

// They would be in the way of every later copy from a good backup. What lay there before stays.
void FurtherCopy::removeBadCopies(const QStringList& differing) const {
    const DestinationState& drive = job.destinations.first();
    QStringList bad;
    // Takes only files that this job wrote itself. The good ones stay, so that a try with another
    // backup need not copy them again.
    for (auto file = drive.files.begin(); file != drive.files.end(); ++file)
        if (file->ownWrite.value_or(false) &&
            (file->status == DestFileStatus::verifyFailed || differing.contains(file.key())))
            bad << file.key();
    // A drive that has gone cannot be cleaned up, and trying would only add waiting.
    if (bad.isEmpty() || drive.offline) return;
    try {
        callWhileAlive(how.patience,
                       [bad, folder = drive.rootPath,
                        volume = VolumeFolder::Volume{target.mountPath, target.uuid}](Heartbeat& heart) {
                           const HeldFolder place = VolumeFolder::make(folder, volume);
                           for (const QString& path : bad) {
                               place.removeFile(path);
                               heart.beat();
                           }
                       });
    } catch (const TMError& error) {
        AppLog::write(u"bad copies stay on “%1”: %2"_s.arg(target.name, error.description()));
    }
}

// Gives one reason, the most telling first: cancelled, target gone, backup gone, backup silent.
// Only when none of these fits are the messages of all issues joined, as in “A; B”.
LText FurtherCopy::whyFailed() const {
    if (how.cancel && how.cancel->isCancelled()) return TMError::cancelled().text();
    const DestinationState& drive = job.destinations.first();
    if (drive.offline)
        return text("„%1“: %2", "“%1”: %2", drive.volumeName, drive.offlineReason.value_or(QString()));
    if (sourceMount && !Mounts::isConnected(*sourceMount))
        return text("„%1“ ist nicht mehr angeschlossen.", "“%1” is no longer connected.",
                    source.copy.volumeName);
    if (std::ranges::any_of(job.issues, [](const Issue& issue) { return issue.is("second-read-hung"); }))
        return text("„%1“ antwortet nicht mehr.", "“%1” no longer responds.", source.copy.volumeName);
    LText reasons;
    for (const Issue& issue : job.issues) {
        const QString separator = reasons.de.isEmpty() ? QString() : u"; "_s;
        reasons.de += separator + issue.message.de;
        reasons.en += separator + issue.message.en;
    }
    return reasons;
}

QString FurtherCopy::writeHashLists() const {
    const auto written =
        MHLJob::write(job, how.context->creator, *how.context->clock, how.patience).destinations.first();
    // A hash list that could not be written does not undo the copy. It is logged, and the file is
    // passed on as it was returned.
    if (written.error)
        AppLog::write(u"no hash list on “%1”: %2"_s.arg(target.name, written.error->current()));
    return written.file;
}

void FurtherCopy::tidy(const QString& folder) const {
    callWhileAlive(how.patience, [folder](Heartbeat& heart) {
        QStringList folders{folder};
        // The report folders above the card are tidied too, since hash lists can lie there.
        for (const auto& above : MHLLocation::candidates(folder)) folders << above.report;
        AppleDouble::tidy(folders, [&heart] { heart.beat(); });
    });
}

// Whatever has to be acknowledged is there before the copy counts.
void FurtherCopy::remember(const VerifiedCopy& copy) const {
    QList<Issue> open = job.issues;
    // Issues that are closed already are not carried over to the card.
    open.removeIf([](const Issue& issue) { return !issue.isOpen(); });
    if (!open.isEmpty())
        how.context->history->modify(record.id, [&](CardRecord& stored) {
            for (const Issue& issue : std::as_const(open))
                if (std::ranges::find(stored.issues, issue.message, &Issue::message) == stored.issues.end())
                    stored.issues << issue;
        });
    how.context->history->addCopy(record, copy);
}
