/*
 * Replays the stored jobs of a card and derives what they left in its folders: faulty copies,
 * older versions, proved files, refuted folders. jobs() loads the list that the other functions
 * work on, and its order matters, since a later job can clear or overwrite what an earlier one
 * left. Folders are compared through placeOf() and isSameAs(), files by their path on the card,
 * while results for a new job's drives are keyed by that job's own rootPath. Nothing is kept
 * between calls, and the answers rest on job states and the record, not on a look at the drives.
 */
#include "Automation/CopyTraces.h"

#include <QSet>

#include "Cards/MediaTypes.h"
#include "Support/IssueCode.h"
#include "Support/Text.h"

namespace {

FolderPlace placeOf(const DestinationState& destination) {
    return {destination.volumeUUID, destination.pathInVolume(), destination.rootPath};
}

// The state of one folder while refuted() goes through the jobs: `bad` grows and shrinks with each
// of them.
struct Folder {
    FolderPlace place;
    QSet<QString> bad;  // files
};

// Searched one by one, because places are matched by isSameAs() and not by a key. The reference
// holds only until the next folder is added, since the list may then move its items.
Folder& folderAt(const FolderPlace& place, QList<Folder>& folders) {
    for (Folder& folder : folders)
        if (folder.place.isSameAs(place)) return folder;
    folders << Folder{place, {}};
    return folders.last();
}

// The faulty copies in one folder, with their checksums.
QMap<QString, QString> badCopies(const QList<JobState>& jobs, const FolderPlace& place) {
    // Jobs are replayed in order, so a later faulty copy replaces the checksum of an earlier one.
    QMap<QString, QString> bad;
    for (const JobState& job : jobs)
        for (const DestinationState& earlier : job.destinations) {
            if (!placeOf(earlier).isSameAs(place)) continue;
            for (auto file = earlier.files.begin(); file != earlier.files.end(); ++file) {
                // A copy can match what was read and still be faulty, when the card's data is
                // itself in doubt. Then our own write counts as bad with the checksum it has on
                // the drive. An entry goes away when a later job verifies that very checksum:
                // after a bad "aa", a verified "aa" removes it, while a verified "bb" leaves "aa"
                // listed as replaceable.
                const bool isUnproved = job.isDoubtful(file.key());
                if (const auto copy = file->ownBadCopy())
                    bad[file.key()] = *copy;
                else if (isUnproved && file->ownWrite.value_or(false) && file->verifiedHash)
                    bad[file.key()] = *file->verifiedHash;
                else if (!isUnproved && file->status == DestFileStatus::verified &&
                         file->verifiedHash == bad.value(file.key()))
                    bad.remove(file.key());
            }
        }
    return bad;
}

// What a stopped copy has written, and a later one has found in its way, with the checksums: the card gives
// other data now, and nobody had read it again before.
QMap<QString, QString> readOtherwise(const QList<JobState>& jobs) {
    // `readOnce` holds the checksums of files we wrote without reading the card twice. It is kept
    // by path and not by drive, so a conflict on one drive can match what was read for another.
    QMap<QString, QString> readOnce, found;
    for (const JobState& job : jobs)
        for (const DestinationState& drive : job.destinations)
            for (auto file = drive.files.begin(); file != drive.files.end(); ++file) {
                const QString& path = file.key();
                // Say job 1 writes a file as "aa" without a second read. If job 2 finds "aa" in
                // its way as a conflict, the path goes to `found`. If a second read gives "aa"
                // instead, the first one is confirmed and forgotten. The conflict is tested first,
                // so that the later branches cannot overwrite or drop the entry it needs.
                const QString again = job.secondReadHashes.value(path);
                if (file->status == DestFileStatus::conflict && file->verifiedHash == readOnce.value(path))
                    found[path] = *file->verifiedHash;
                else if (again.isEmpty() && file->ownWrite.value_or(false))
                    readOnce[path] = job.sourceHash(path).value_or(QString());
                else if (again == readOnce.value(path))
                    readOnce.remove(path);
            }
    return found;
}

QMap<QString, quint64> sizesOf(const QSet<QString>& paths, const QList<ScannedFile>& files) {
    QMap<QString, quint64> sizes;
    // With no paths asked for, the walk over the card's files is spared.
    if (paths.isEmpty()) return sizes;
    for (const ScannedFile& file : files)
        if (paths.contains(file.relativePath)) sizes[file.relativePath] = file.size;
    return sizes;
}

using ReadBefore = QMap<QString, QSet<QString>>;  // checksums by path

// Updates `bad` by one job's outcome in one folder. States that prove nothing either way leave a
// file as earlier jobs had it, so a fault stands until a verified copy clears it.
void note(const JobState& job, const DestinationState& destination, const ReadBefore& before,
          QSet<QString>& bad) {
    // These files failed on the card's side, so a failed status for them is not held against the
    // folder.
    QSet<QString> notRead;
    for (const Issue& issue : job.issues)
        if (issue.path && issue.isOf("source-")) notRead << *issue.path;
    for (auto file = destination.files.begin(); file != destination.files.end(); ++file) {
        switch (file->status) {
            case DestFileStatus::verified:
                bad.remove(file.key());
                break;
            case DestFileStatus::failed:
                if (!notRead.contains(file.key())) bad.insert(file.key());
                break;
            case DestFileStatus::conflict:
                // An older version of the card's file: the folder is what it was.
                if (before.value(file.key()).contains(file->verifiedHash.value_or(QString()))) break;
                // The checksum is none that an earlier job had read from the card for this path,
                // or it is unknown, so the folder holds something foreign.
                bad.insert(file.key());
                break;
            case DestFileStatus::verifyFailed:
                bad.insert(file.key());
                break;
            case DestFileStatus::pending:
            case DestFileStatus::copied:
            case DestFileStatus::skippedIdentical:
                break;
        }
    }
}

}  // namespace

VerifiedCopy CopyTraces::verifiedCopy(const DestinationState& destination, const QString& hashList,
                                      Date verifiedAt) {
    // With an empty hashList, mhlFile stays unset instead of naming no file.
    return {.volumeUUID = destination.volumeUUID,
            .volumeName = destination.volumeName,
            .physicalIdentity = destination.physicalIdentity,
            .rollPath = destination.rootPath,
            .pathInVolume = destination.pathInVolume(),
            .verifiedAt = verifiedAt,
            .mhlFile = hashList.isEmpty() ? std::nullopt : std::optional(hashList)};
}

std::optional<QMap<QString, QMap<QString, QString>>> CopyTraces::ownBadCopies(
    const QList<JobState>& jobs, const QList<DestinationState>& destinations) {
    QMap<QString, QMap<QString, QString>> found;
    const QMap<QString, QString> otherwise = readOtherwise(jobs);
    for (const DestinationState& destination : destinations) {
        // Starts with what holds for each drive and then adds the folder's own findings. Where
        // both know a path, insert() lets the folder's checksum win.
        QMap<QString, QString> bad = otherwise;
        bad.insert(badCopies(jobs, placeOf(destination)));
        if (!bad.isEmpty()) found[destination.rootPath] = bad;
    }
    return found.isEmpty() ? std::nullopt : std::optional(found);
}

std::optional<QMap<QString, QList<QString>>> CopyTraces::doubtful(const QList<JobState>& jobs) {
    QMap<QString, QList<QString>> found;
    for (const JobState& job : jobs) {
        // Kept in a variable, so that begin() and end() belong to the same map.
        const auto ofJob = job.allDoubtful();
        for (auto file = ofJob.begin(); file != ofJob.end(); ++file)
            for (const QString& checksum : *file)
                if (!found[file.key()].contains(checksum)) found[file.key()] << checksum;
    }
    const QMap<QString, QString> otherwise = readOtherwise(jobs);
    for (auto file = otherwise.begin(); file != otherwise.end(); ++file)
        if (!found[file.key()].contains(*file)) found[file.key()] << *file;
    return found.isEmpty() ? std::nullopt : std::optional(found);
}

QList<JobState> CopyTraces::jobs(const CardRecord& record, const JobStore& store) {
    QList<JobState> jobs;
    // A job that is no longer stored is skipped, and the others keep their order.
    for (const QUuid& id : record.jobIDs)
        if (const auto job = store.load(id)) jobs << *job;
    return jobs;
}

std::optional<QMap<QString, QList<QMap<QString, QString>>>> CopyTraces::olderVersions(
    const CardRecord& record, const QList<JobState>& jobs, const JobState& next) {
    // A folder on a drive may have the name in another Unicode form.
    QMap<QString, QList<QMap<QString, QString>>> known;
    const auto add = [&](const QString& path, const QMap<QString, QString>& checksums) {
        // Each distinct set of checksums is listed once per path, in the order found.
        QList<QMap<QString, QString>>& versions = known[Text::composed(path)];
        if (!checksums.isEmpty() && !versions.contains(checksums)) versions << checksums;
    };
    const QSet<QString> unfinished = record.unfinishedClips();
    const QMap<QString, quint64> sizes = sizesOf(unfinished, next.files);
    // Anything but footage may be replaced. Footage has to be an unfinished clip whose size is
    // known from both times and differs: one that had 2 GB and now has 3 GB counts, one that kept
    // its size does not. `sizes` holds unfinished clips alone, so other footage fails the first
    // test.
    const auto isOlder = [&](const QString& path, const QMap<QString, quint64>& before) {
        if (!MediaTypes::isFootage(path)) return true;
        return sizes.contains(path) && before.contains(path) && sizes[path] != before[path];
    };
    for (const JobState& job : jobs) {
        const QMap<QString, quint64> before = sizesOf(unfinished, job.files);
        for (auto file = job.sourceHashes.begin(); file != job.sourceHashes.end(); ++file)
            if (isOlder(file.key(), before)) add(file.key(), *file);
        // A drive that was away then, or whose turn did not come, still has what that job was to replace.
        const auto known = job.olderVersions.value_or(QMap<QString, QList<QMap<QString, QString>>>());
        // Inside this loop, `known` is the job's own list and hides the outer map, which add()
        // still fills. These versions are taken over without asking isOlder() again.
        for (auto file = known.begin(); file != known.end(); ++file)
            for (const QMap<QString, QString>& checksums : *file) add(file.key(), checksums);
    }
    // The record has a single checksum per file, so it is entered under the key of the next job's
    // primary().
    for (auto file = record.fileHashes.begin(); file != record.fileHashes.end(); ++file)
        if (isOlder(file.key(), record.files)) add(file.key(), {{rawValue(next.primary()), *file}});

    QMap<QString, QList<QMap<QString, QString>>> found;
    // Looked up in composed form but returned under the path as the card spells it now. What is no
    // longer on the card drops out.
    for (const ScannedFile& file : next.files)
        if (const auto versions = known.constFind(Text::composed(file.relativePath));
            versions != known.cend())
            found[file.relativePath] = *versions;
    return found.isEmpty() ? std::nullopt : std::optional(found);
}

QMap<QString, QMap<QString, QMap<QString, QString>>> CopyTraces::provedBefore(const CardRecord& record,
                                                                              const QList<JobState>& jobs,
                                                                              const JobState& next) {
    QMap<QString, QMap<QString, QMap<QString, QString>>> found;
    for (const DestinationState& destination : next.destinations) {
        const FolderPlace place = placeOf(destination);
        // The entry is made even if nothing is proved, so each destination of the next job has
        // one.
        QMap<QString, QMap<QString, QString>>& proved = found[destination.rootPath];
        for (const JobState& job : jobs)
            for (const DestinationState& earlier : job.destinations) {
                if (!placeOf(earlier).isSameAs(place)) continue;
                for (auto file = earlier.files.begin(); file != earlier.files.end(); ++file) {
                    // Where a drive dropped out, what was written is ours, too, whatever it has lost since.
                    const bool isWritten =
                        file->status == DestFileStatus::copied && file->ownWrite.value_or(false);
                    // What counts is the checksum of the source, and later jobs overwrite earlier
                    // ones. Data in doubt proves nothing, however well it was copied.
                    if ((isWritten || file->status == DestFileStatus::verified) &&
                        !job.isDoubtful(file.key()))
                        proved[file.key()] = job.sourceHashes.value(file.key());
                }
            }
        const bool isCopy = std::ranges::any_of(
            record.copies, [&](const VerifiedCopy& copy) { return copy.place().isSameAs(place); });
        // The record's checksums apply just where it lists a copy in this folder. They come last
        // and outweigh those of the jobs.
        if (!isCopy) continue;
        for (auto file = record.fileHashes.begin(); file != record.fileHashes.end(); ++file)
            proved[file.key()] = {{rawValue(next.primary()), *file}};
    }
    return found;
}

QSet<QString> CopyTraces::written(QList<JobState> jobs, const QList<VolumeInfo>& drives) {
    QSet<QString> paths;
    for (JobState& job : jobs) {
        // `jobs` is taken by value because this changes the paths to where the drives are mounted
        // now. It has to come before the paths are put together below.
        job.remap(drives);
        for (const DestinationState& destination : std::as_const(job.destinations)) {
            // Without its drive, the path may lead to another one.
            if (std::ranges::find(drives, destination.volumeUUID, &VolumeInfo::uuid) == drives.end())
                continue;
            for (auto file = destination.files.begin(); file != destination.files.end(); ++file)
                if (file->ownWrite.value_or(false)) paths << destination.rootPath + u'/' + file.key();
        }
    }
    return paths;
}

QList<ScannedFile> CopyTraces::unproved(const QList<JobState>& jobs, const DestinationState& destination,
                                        const JobState& next) {
    QSet<QString> onCard;
    for (const ScannedFile& file : next.files) onCard << file.relativePath;
    QList<ScannedFile> found;
    for (const JobState& job : jobs) {
        // Jobs that never had this folder as a destination cannot have left anything in it.
        const bool isThere = std::ranges::any_of(job.destinations, [&](const DestinationState& earlier) {
            return placeOf(earlier).isSameAs(placeOf(destination));
        });
        if (!isThere) continue;
        // A missing source checksum marks what the job never noted. A file that several jobs left
        // so is listed once for each, with the size and date of that scan.
        for (const ScannedFile& file : job.files)
            if (!job.sourceHashes.contains(file.relativePath) && onCard.contains(file.relativePath) &&
                !MediaTypes::ofFile(file.relativePath).isFootage())
                found << file;
    }
    return found;
}

QList<FolderPlace> CopyTraces::refuted(const QList<JobState>& earlier, const JobState& job,
                                       const QList<VerifiedCopy>& between) {
    QList<Folder> folders;
    ReadBefore before;
    // The job is judged before its own checksums are added. Say job 1 read "aa" and job 2 reads
    // "bb": if job 2 meets "aa" in its way, that is an older version and no fault, while "cc" is
    // one. Checksums in doubt are not remembered, so they excuse nothing.
    const auto go = [&](const JobState& job) {
        for (const DestinationState& destination : job.destinations)
            note(job, destination, before, folderAt(placeOf(destination), folders).bad);
        for (auto file = job.sourceHashes.begin(); file != job.sourceHashes.end(); ++file)
            if (const auto hash = job.sourceHash(file.key()); hash && !job.isDoubtful(file.key()))
                before[file.key()] << *hash;
    };
    for (const JobState& each : earlier) go(each);
    // A copy proved in between clears the whole folder. This has to stand between the two replays:
    // earlier, old faults would come back, and later, it would wipe out what this job found.
    for (const VerifiedCopy& copy : between) folderAt(copy.place(), folders).bad.clear();
    go(job);

    QList<FolderPlace> refuted;
    // A bad file counts only if this job still has it. One that has left the card since does not
    // refute the folder.
    for (const Folder& folder : std::as_const(folders))
        if (std::ranges::any_of(
                job.files, [&](const ScannedFile& file) { return folder.bad.contains(file.relativePath); }))
            refuted << folder.place;
    return refuted;
}
