/*
 * Brings the files of the card to every drive that can take them. Preparing opens the folders and
 * notes which are blocked, copying relies on both, and flushing comes when the copies are made, so
 * the public calls need that order. Work in the folders runs on threads of each place, while the
 * run's thread alone waits for results and enters them in the job, mostly through the recorder.
 * Files move through a line in which several may be on their way at once, but they are recorded
 * from its head, in the order of the job.
 */
#include "Engine/CopyPhase.h"

#include <QDir>

#include "Engine/Obstacle.h"
#include "Files/PartialFiles.h"
#include "Support/ByteFormat.h"
#include "Support/IssueCode.h"
#include "Support/Paths.h"
#include "Volumes/VolumeFolder.h"

namespace {

// Enough small files to keep the drives busy while each is flushed, and enough bytes to read the next large
// one while the last one is being finished.
constexpr size_t mostFiles = 32;
constexpr quint64 mostBytes = 256 * 1024 * 1024;

// A drive that wrote no more than this is neither judged nor taken as the fastest.
constexpr quint64 leastJudgedBytes = 256 * 1024 * 1024;

const QString flushMarker = u".tallowmere-flush"_s;

// A new folder that a power cut undoes would take all copies in it along.
void syncParents(QString folder, const QString& mountPoint) {
    // Starts with the parent and ends with the mount point: for /mnt/a/b mounted at /mnt, it syncs
    // /mnt/a and /mnt. The folder itself is left to flushDestinations(). The check of the size
    // ends the walk at the root, should the mount point not be met.
    while (folder != mountPoint && folder.size() > 1) {
        folder = Paths::parent(folder);
        try {
            RawIO::syncFolder(folder);
        } catch (const TMError& error) {
            if (error.errorNumber() != EACCES) throw;  // in a folder of others nothing was made
        }
    }
}

// Another run may be flushing the same folder.
RawIO::File newMarker(const HeldFolder& root) {
    constexpr int mostAttempts = 10;
    // EEXIST means that a marker appeared between the removal and the creation, so both are tried
    // again. The tenth such failure, or any other error at once, goes to the caller.
    for (int attempt = 1;; ++attempt) {
        root.removeFile(flushMarker);
        try {
            return RawIO::File(root.createExclusive(flushMarker));
        } catch (const TMError& error) {
            if (error.errorNumber() != EEXIST || attempt == mostAttempts) throw;
        }
    }
}

// The drive writes out its own cache when a file is flushed that has something new.
std::optional<TMError> flushThroughMarker(const HeldFolder& root) {
    std::optional<TMError> failure;
    try {
        const RawIO::File marker = newMarker(root);
        RawIO::writeFully(marker.fd(), "1", 1);
        RawIO::fullSync(marker.fd());
    } catch (const TMError& error) {
        // No room for the marker's single byte says nothing against the copies, so it is not
        // counted as a failure.
        const bool isFull = error.errorNumber() == ENOSPC || error.errorNumber() == EDQUOT;
        if (!isFull) failure = error;
    }
    // The marker is removed whatever happened above. An error here counts only if there was none
    // before, so the caller learns of the first cause.
    try {
        root.removeFile(flushMarker);
        root.syncFolder({});  // else it is back when the drive is pulled now
    } catch (const TMError& error) {
        if (!failure) failure = error;
    }
    return failure;
}

}  // namespace

CopyPhase::CopyPhase(Conductor& conductor, JobRecorder& recorder, JobState& job,
                     std::function<void()> onStateChange)
    : conductor(conductor),
      recorder(recorder),
      job(job),
      onStateChange(std::move(onStateChange)),
      context(conductor.context),
      blocked(size_t(job.destinations.size())) {}

// --- destinations ------------------------------------------------------------------------------------------

struct CopyPhase::Prepared {
    // Set last, so it stays null whenever the preparation ended with an error.
    std::shared_ptr<const HeldFolder> folder;
    std::optional<TMError> error;
    // Set for ENODEV alone, and `error` then stays empty: a drive is entered either as gone or as
    // unusable, not as both.
    bool isGone = false;
    QList<Blocked> blocked;
    // Their entries are dropped from the destination, so that an old status no longer keeps
    // start() from copying them again.
    QList<QString> undone;  // files that should be there
};

// A blocked folder stands for all that lies in it: no folder there is made or synced, and no file
// there is copied.
bool CopyPhase::isBelow(const QString& path, const QList<Blocked>& folders) {
    return std::ranges::any_of(folders,
                               [&](const Blocked& folder) { return Paths::liesIn(path, folder.path); });
}

// Sends one task for each drive before it awaits the first, so that a slow drive does not delay
// the start of the others. The tasks only read, and the job is changed in the second loop, on the
// run's thread.
void CopyPhase::prepareDestinations(bool isResumed) {
    std::vector<std::future<Prepared>> preparations;
    for (qsizetype i = 0; i < job.destinations.size(); ++i) {
        const DestinationState& destination = job.destinations[i];
        // Two copies in one place are one copy.
        const bool isTaken = std::any_of(
            job.destinations.cbegin(), job.destinations.cbegin() + i, [&](const DestinationState& other) {
                return QDir::cleanPath(other.rootPath) == QDir::cleanPath(destination.rootPath);
            });
        const QString path = QDir::cleanPath(destination.rootPath);
        const VolumeFolder::Volume volume{destination.volumeMountPath, destination.volumeUUID};
        const CopyPlacePtr drive = context->drives[size_t(i)];
        const auto mount = Mounts::holding(path);
        // Without a mount, isPresent() can check only the folder, and hasFailed() stays false.
        if (mount && Mounts::isConnected(*mount)) drive->mount = mount;
        QList<ScannedFile> expected;
        for (const ScannedFile& file : job.files) {
            const DestFileStatus status = destination.status(file.relativePath);
            if (isResumed &&
                (status == DestFileStatus::copied || status == DestFileStatus::skippedIdentical ||
                 status == DestFileStatus::verified))
                expected << file;
        }
        // The task owns or shares everything it uses. If it hangs it is left behind, and may then
        // outlive this call and the job.
        preparations.push_back(conductor.send(drive, [context = context, drive, path, volume, mount, isTaken,
                                                      expected, folders = job.directories] {
            Prepared result;
            const Device::Use use(*drive->device);
            try {
                // Of /Volumes/A/Roll and /Volumes/A/Roll/, which clean to one path, the first in
                // the job gets the folder. ENODEV makes the second one count as gone.
                if (isTaken) throw TMError::io(u"open "_s + path, ENODEV);
                const auto folder = std::make_shared<const HeldFolder>(VolumeFolder::make(path, volume));
                if (mount) FailedMounts::noteWritable(*mount);
                drive->device->signOfLife();  // asking for its id may have taken seconds
                syncParents(path, mount ? mount->mountPoint : u"/"_s);
                drive->device->signOfLife();
                for (const QString& name : folders) {
                    if (isBelow(name, result.blocked)) continue;
                    try {
                        folder->makeFolder(name);
                    } catch (const TMError& error) {
                        const TMError reason = Obstacle::explained(error, *folder, name + u'/');
                        // An explanation without an error number concerns this one folder, and the
                        // loop goes on. With a number, the original error is thrown on and ends
                        // the preparation of the drive.
                        if (reason.errorNumber() != 0) throw;
                        result.blocked << Blocked{name, reason};  // the drive takes all others
                    }
                    // Given for each folder, so that a long list does not add up to a silence
                    // beyond the patience.
                    drive->device->signOfLife();
                }
                PartialFiles::removeLeftOvers(folder->heldPath(), [&] {
                    drive->device->signOfLife();
                    return !context->isCancelled() && !drive->device->isGivenUp();
                });
                for (const ScannedFile& file : expected) {
                    const auto status = folder->stat(file.relativePath);
                    // Compares sizes and reads no bytes: of a file of 4000 bytes, a copy with 3999
                    // is undone, just like a missing one.
                    if (!status || quint64(status->st_size) != file.size) result.undone << file.relativePath;
                    drive->device->signOfLife();
                }
                result.folder = folder;
            } catch (const TMError& error) {
                result.isGone = error.errorNumber() == ENODEV;
                if (!result.isGone) result.error = error;
            }
            return result;
        }));
    }
    for (qsizetype i = 0; i < job.destinations.size(); ++i) {
        const CopyPlacePtr& drive = context->drives[size_t(i)];
        auto& preparation = preparations[size_t(i)];
        // Without an answer there is nothing to get: get() would block for as long as the thread
        // hangs. The folder of the drive stays null.
        if (!conductor.await(drive, preparation)) {
            recorder.registerDestError(i, context->silenceError(), std::nullopt);
            continue;
        }
        const Prepared result = preparation.get();
        drive->folder = result.folder;
        if (result.isGone) recorder.driveGone(i);
        if (result.error) recorder.driveUnusable(i, *result.error);
        for (const QString& path : result.undone) job.destinations[i].files.remove(path);
        for (const Blocked& folder : result.blocked) recorder.folderBlocked(i, folder.path, folder.reason);
        blocked[size_t(i)] = result.blocked;
    }
}

// Syncs the roll folder, then the folders in it, and the drive's cache last, since that flush has
// to cover what the syncs before it wrote. The drives do this side by side.
void CopyPhase::flushDestinations() {
    std::vector<std::pair<qsizetype, std::future<std::optional<TMError>>>> flushes;
    for (qsizetype i = 0; i < job.destinations.size(); ++i) {
        if (job.destinations[i].offline) continue;
        const CopyPlacePtr drive = context->drives[size_t(i)];
        QStringList folders = job.directories;
        // A blocked folder could not be made, and a failed sync of it would cost the whole drive.
        folders.removeIf([&](const QString& folder) { return isBelow(folder, blocked[size_t(i)]); });
        flushes.emplace_back(i, conductor.send(drive, [drive, folders]() -> std::optional<TMError> {
            const Device::Use use(*drive->device);
            const HeldFolder& root = *drive->folder;
            try {
                // The new names of the copies are in their folders.
                root.syncFolder({});
                for (const QString& folder : folders) {
                    root.syncFolder(folder);
                    drive->device->signOfLife();
                }
            } catch (const TMError& error) {
                // The rest is skipped, since one error is enough to make the drive unusable below.
                return error;
            }
            return flushThroughMarker(root);
        }));
    }
    for (auto& [destination, flush] : flushes) {
        const bool isDone = conductor.await(context->drives[size_t(destination)], flush);
        const std::optional<TMError> error = isDone ? flush.get() : context->silenceError();
        if (!error) continue;
        recorder.registerDestError(destination, *error, std::nullopt);
        recorder.driveUnusable(destination, *error);  // what it had in its cache may be lost
    }
}

void CopyPhase::checkSlowDestinations() {
    double fastest = 0;
    for (const DestinationState& destination : job.destinations)
        if (destination.bytesWritten > leastJudgedBytes)
            fastest = std::max(fastest, destination.averageSpeed());
    // The lower limit counts. At a ratio of 0.35 and a fastest drive of 200 MB/s, the share is 70
    // MB/s, and slowSpeed applies if it is below that. A drive that reaches slowSpeed is thus
    // never reported, however fast the others are.
    const double threshold = std::min(context->options.slowDiskRatio * fastest, DriveMeter::slowSpeed);
    for (const DestinationState& destination : job.destinations) {
        const double speed = destination.averageSpeed();
        if (destination.bytesWritten <= leastJudgedBytes || speed >= threshold) continue;
        const QString slow = ByteFormat::speed(speed);
        const QString fast = ByteFormat::speed(fastest);
        recorder.raise(Severity::warning, "slow-disk",
                       text("„%1“ schreibt auffällig langsam (%2 gegenüber %3).",
                            "“%1” is unusually slow (%2 vs %3).", destination.volumeName, slow, fast));
    }
}

// --- files -------------------------------------------------------------------------------------------------

void CopyPhase::openCard() {
    const CopyPlacePtr& card = context->card;
    const auto mount = Mounts::holding(job.sourceRoot);
    if (mount && Mounts::isConnected(*mount)) card->mount = mount;
    auto opening = conductor.send(card, [card, root = job.sourceRoot, uuid = job.sourceVolumeUUID] {
        const Device::Use use(*card->device);
        VolumeFolder::require(root, {std::nullopt, uuid});  // another card may lie at its path by now
        return std::make_shared<const HeldFolder>(root);
    });
    // Leaves either a folder or a failure behind. get() throws on here what the task threw, such
    // as the error for a wrong card. The run continues even so, because start() hands the failure
    // to each copy.
    try {
        if (conductor.await(card, opening))
            card->folder = opening.get();
        else
            card->failure = context->silenceError();
    } catch (const TMError& error) {
        card->failure = error;
    }
}

bool CopyPhase::hasRoom() const {
    if (job.mode == CopyMode::sequential) return line.empty();
    // The first one does not count: behind a file of any size, the next may get ready.
    quint64 bytes = 0;
    // Behind a first file of 10 GB, one of 200 MB and one of 100 MB may start. Their 300 MB exceed
    // the 256 MiB, and the next has to wait until the head is through. The sum is taken before a
    // file joins, so the last one may overshoot the limit.
    for (size_t i = 1; i < line.size(); ++i)
        if (line[i]) bytes += line[i]->file.size;
    return line.size() < mostFiles && bytes < mostBytes;
}

QList<FileCopy::Hashes> CopyPhase::olderVersions(const QString& relativePath) const {
    QList<FileCopy::Hashes> versions;
    if (!job.olderVersions) return versions;
    for (const QMap<QString, QString>& stored : job.olderVersions->value(relativePath)) {
        // Stored hashes go by the name of their algorithm. One under an unknown name is passed
        // over and does not end the run.
        FileCopy::Hashes hashes;
        for (auto hash = stored.begin(); hash != stored.end(); ++hash)
            if (const auto algorithm = fromRawValue<HashAlgorithm>(hash.key())) hashes[*algorithm] = *hash;
        versions << hashes;
    }
    return versions;
}

// Others write to the drives, too, and may be the ones who are told that something did not get there.
void CopyPhase::leaveFailedDrives() {
    for (qsizetype i = 0; i < job.destinations.size(); ++i)
        if (!job.destinations[i].offline && context->drives[size_t(i)]->hasFailed()) recorder.driveGone(i);
}

FileCopyPtr CopyPhase::start(const ScannedFile& file) {
    std::vector<FileCopy::Target> targets;
    const QList<QString> doubtful = job.doubtful ? job.doubtful->value(file.relativePath) : QList<QString>();
    for (qsizetype i = 0; i < job.destinations.size(); ++i) {
        const DestinationState& destination = job.destinations[i];
        const DestFileStatus status = destination.status(file.relativePath);
        // Decided for each drive: a file that is verified on one and failed on another gets a
        // single target.
        const bool isOpen = status == DestFileStatus::pending || status == DestFileStatus::failed ||
                            status == DestFileStatus::verifyFailed;
        // The conductor gives up a silent drive in the middle of a wait, which may be before the
        // job calls it offline, so both are asked.
        if (destination.offline || context->drives[size_t(i)]->device->isGivenUp() || !isOpen) continue;
        if (isBelow(file.relativePath, blocked[size_t(i)])) continue;
        // What the destination itself knows comes first, and the list of the job fills in only
        // where that is nothing.
        std::optional<QString> badCopy = destination.files.value(file.relativePath).ownBadCopy();
        if (!badCopy && job.ownBadCopies) {
            const auto copies = job.ownBadCopies->value(destination.rootPath);
            if (copies.contains(file.relativePath)) badCopy = copies.value(file.relativePath);
        }
        targets.push_back({i, badCopy, badCopy && doubtful.contains(*badCopy)});
    }
    // Null tells copyFiles() that no drive needs this file or can take it now.
    if (targets.empty()) return nullptr;
    const auto copy = std::make_shared<FileCopy>(context, file, std::move(targets),
                                                 olderVersions(file.relativePath), job.mode);
    // No reader starts without a card. The copy has to be told instead, because copyFiles() waits
    // until it is finished. Otherwise the thread shares ownership of the copy, which lives on if
    // the read hangs after the line has let go of it.
    if (context->card->failure)
        copy->loseCard(*context->card->failure);
    else
        context->crew.start(context->card->device, [copy] { copy->run(); });
    return copy;
}

void CopyPhase::copyFiles() {
    quint64 finishedBytes = 0;
    const auto count = [&](CopyProgress& progress) {
        progress.bytesDone = finishedBytes;
        for (const FileCopyPtr& copy : line)
            if (copy) progress.bytesDone += std::min(copy->bytesDone(), copy->file.size);
        // Built anew each time, so that a drive that has recovered disappears from the list.
        progress.slowDrives.clear();
        for (qsizetype i = 0; i < job.destinations.size(); ++i)
            if (const auto speed = context->drives[size_t(i)]->meter.slowNow())
                progress.slowDrives[job.destinations[i].volumeUUID.value_or(job.destinations[i].volumeName)] =
                    *speed;
    };
    // Runs on the run's thread in the middle of a wait. The failure is stored first, since the
    // copies in the line are given it, and start() looks at the card's for all files still to
    // come.
    const auto onSilence = [&](const CopyPlacePtr& place) {
        place->failure = context->silenceError();
        for (const FileCopyPtr& copy : line) {
            if (!copy) continue;
            place == context->card ? copy->loseCard(*place->failure) : copy->loseDrive(place);
        }
    };
    // Both callbacks refer to locals of this method. The phase is declared after them so that it
    // ends first, on an exception as well.
    const Conductor::Phase phase(conductor, JobPhase::copying, job.totalBytes(), job.files.size(), count,
                                 onSilence);

    openCard();
    try {
        // The line holds the files from i up to next - 1, those without a copy included, so its
        // front always belongs to files[i].
        qsizetype next = 0;
        for (qsizetype i = 0; i < job.files.size(); ++i) {
            const ScannedFile& file = job.files[i];
            if (context->isCancelled()) throw TMError::cancelled();
            // Asked before each file, since a drive may fail at any time, and before the line is
            // filled, since start() goes by what the job says of its drives.
            leaveFailedDrives();
            while (next < job.files.size() && hasRoom()) line.push_back(start(job.files[next++]));
            conductor.progress.filesDone = i;
            conductor.progress.currentFile = file.relativePath;
            conductor.report(true);
            // Never an empty line: hasRoom() is true for one in either mode, so file i has joined
            // by now at the latest.
            const FileCopyPtr copy = line.front();
            if (copy) {
                // Only the head is awaited, even if files behind it are finished sooner. This
                // keeps the records in the order of the job.
                conductor.await([&] { return copy->isFinished() || context->isCancelled(); });
                if (context->isCancelled()) throw TMError::cancelled();
                copy->record(recorder);
            }
            line.pop_front();
            // The full size counts even if the file was skipped or broke off. One of 100 MB that
            // had reached 60 MB adds 100 from here on, so the progress does not fall back when its
            // copy leaves the line.
            finishedBytes += file.size;
            onStateChange();
        }
    } catch (...) {
        // Tells all threads to stop, also when the error came from this one. The copies are
        // recorded only after the crew has settled, because until then their outcome may still
        // change.
        context->stopped = true;
        conductor.awaitCrew();
        endLine();
        throw;
    }
    // The threads of the last copies may still be at work when these count as finished, and the
    // flush that follows has to find them through.
    conductor.awaitCrew();
}

// Of the files that were on their way when the run ended, those count that are in place.
void CopyPhase::endLine() {
    // The line is emptied before anything is recorded. Each copy has its own try, so that one that
    // throws does not keep the others from being recorded.
    for (const FileCopyPtr& copy : std::exchange(line, {})) {
        if (!copy) continue;
        try {
            copy->record(recorder);
        } catch (const std::exception&) {
            // One error has ended the run already.
        }
    }
}
