/*
 * Turns what happened to a file, a copy or a drive into lasting entries of the job: a state for
 * each file and destination, error counts, drives marked offline, and issues for the user.
 * Failures of a drive pass through registerDestError(), which works out whether just the file or
 * the whole drive is affected and calls markOffline() for the latter. After a drive is known to be
 * gone, that method only counts, so one pulled cable does not flood the issue list. File states
 * are mostly replaced as a whole, so what must survive is read beforehand.
 */
#include "Engine/JobRecorder.h"

#include <errno.h>

#include "Support/IssueCode.h"
#include "Support/Paths.h"
#include "Support/TimedCall.h"

namespace {

const LText disconnected{u"die Platte hat sich vom Mac getrennt, meist Kabel, Hub oder Stromversorgung"_s,
                         u"the drive disconnected from the Mac, usually cable, hub or power"_s};
const LText hung{u"die Platte reagiert nicht mehr (hängt), meist Kabel, Hub oder Stromversorgung"_s,
                 u"the drive no longer responds (hangs), usually cable, hub or power"_s};
const LText writeProtected{u"Platte ist schreibgeschützt"_s, u"drive is write-protected"_s};

// Why an error takes the whole drive offline; none when only the file failed.
std::optional<LText> offlineReason(const TMError& error) {
    // An error number that is not listed is taken as a matter of the file alone, and the drive
    // stays in use.
    switch (error.errorNumber()) {
        case ENXIO:
        case ENODEV:
        case ENOMEDIUM:
        case ESHUTDOWN:  // the file system noticed that its device has gone
        case ENOTCONN:   // so did the program behind it
            return disconnected;
        // A used-up quota stops further writing just as a full disk does, so both give the same
        // reason.
        case ENOSPC:
        case EDQUOT:
            return DestinationState::full;
        case EROFS:
            return writeProtected;
        case ETIMEDOUT:
            return hung;
        // These take the drive offline as well, but the error's own text serves as the reason
        // instead of one of the fixed wordings.
        case EIO:
        case ENOENT:
            return error.text();
        default:
            return std::nullopt;
    }
}

}  // namespace

const LText JobRecorder::couldNotWrite{u"die Platte konnte etwas nicht schreiben"_s,
                                       u"the drive could not write something"_s};

// Changes the list of issues and nothing else; the state of the file or the drive is up to the
// caller.
void JobRecorder::raise(Severity severity, IssueCode code, const LText& message,
                        const std::optional<QString>& path, bool requiresAck) {
    job.issues.append(Issue(severity, code, message, path, requiresAck));
}

// Replaces the whole state. Whoever wants to keep a part of the earlier one has to fetch it first,
// as identical() does with ownWrite.
void JobRecorder::record(const ScannedFile& file, qsizetype destination, const DestFileState& state) {
    job.destinations[destination].files[file.relativePath] = state;
}

void JobRecorder::failed(const ScannedFile& file, qsizetype destination, const QString& message) {
    // Creates a default state for a file that has none yet. Where the state is reset below, its
    // hash and ownWrite are lost with it; where it is kept, only the message changes.
    DestFileState& state = job.destinations[destination].files[file.relativePath];
    // A faulty copy of our own that could not be replaced is still there, and still known.
    if (!state.ownBadCopy()) state = {DestFileStatus::failed, std::nullopt, std::nullopt, std::nullopt};
    state.message = message;
}

// --- the card ----------------------------------------------------------------------------------------------

void JobRecorder::sourceUnreadable(const ScannedFile& file, const TMError& error) {
    // Raises an issue but fails no destination. That suits FileCopy::readCardAgain(), where the
    // files on the drives merely could not be compared; notCopied() sets the failed states itself.
    const QString& path = file.relativePath;
    raise(Severity::error, "source-read",
          text("Quelle nicht lesbar: %1: %2", "Cannot read source: %1: %2", path, error.text()), path);
}

void JobRecorder::notCopied(const ScannedFile& file, const SourceRead& read,
                            const QList<qsizetype>& destinations) {
    const QString& path = file.relativePath;
    QString message;
    // A read error is tested first, since a read that broke off may never have got as far as
    // setting the other two flags. With an empty list of destinations the issue is still raised,
    // and no state changes.
    if (read.error) {
        sourceUnreadable(file, *read.error);
        message = read.error->description();
    } else if (read.changed) {
        job.sourceChanged = true;
        raise(
            Severity::error, "source-changed",
            text(
                "%1 hat sich während des Kopierens auf der Karte verändert. Die Datei gilt als fehlgeschlagen.",
                "%1 changed on the card while copying. The file is marked as failed.", path),
            path);
        message = u"source changed"_s;
    } else {
        raise(Severity::error, "source-unstable",
              text("Die Karte lieferte beim erneuten Lesen andere Daten: %1. Kartenleser prüfen.",
                   "The card returned different data on a repeated read: %1. Check the card reader.", path),
              path);
        message = u"source unstable"_s;
    }
    for (const qsizetype destination : destinations) failed(file, destination, message);
}

void JobRecorder::sourceHashes(const ScannedFile& file, const QMap<HashAlgorithm, QString>& hashes) {
    const QString& path = file.relativePath;
    const auto earlier = job.sourceHashes.constFind(path);
    // Has to happen before the new hashes are stored below, after which old and new would be
    // equal. A file without an earlier entry raises nothing, as on a first run.
    if (earlier != job.sourceHashes.constEnd() && job.sourceHash(path) != hashes.value(job.primary())) {
        job.sourceChanged = true;
        raise(Severity::error, "source-changed",
              text("Die Datei %1 hat sich auf der Karte seit dem letzten Lauf geändert.",
                   "%1 changed on the card since the previous run.", path),
              path);
    }
    QMap<QString, QString> byName;
    for (auto hash = hashes.begin(); hash != hashes.end(); ++hash)
        byName[rawValue(hash.key())] = hash.value();
    // The entry is replaced and not merged, so that a checksum from an earlier read cannot remain
    // beside those of this one.
    job.sourceHashes[path] = byName;
}

// --- the copies --------------------------------------------------------------------------------------------

void JobRecorder::copied(const ScannedFile& file, qsizetype destination, quint64 bytes) {
    DestinationState& state = job.destinations[destination];
    state.bytesWritten += bytes;
    state.writeSeconds += context->drives[size_t(destination)]->writing.take();
    // The hash stays empty, because the copy has been written but not yet verified. ownWrite marks
    // it as this job's work, which copiesUnproved() asks for.
    record(file, destination, {DestFileStatus::copied, std::nullopt, std::nullopt, true});
}

void JobRecorder::writeFailed(const ScannedFile& file, qsizetype destination, const TMError& error) {
    // Files that were on their way when the drive dropped out were never really tried.
    if (job.destinations[destination].offline) return;
    // The offline test above comes before this call, which may itself mark the drive. So the file
    // whose error brings the drive down is still marked as failed, while files that fail after it
    // keep the state they had.
    registerDestError(destination, error, file.relativePath);
    failed(file, destination, error.description());
}

void JobRecorder::identical(const ScannedFile& file, qsizetype destination, const QString& hash) {
    // Fetched before record() replaces the state, so that a copy made by this job is still known
    // as its own after it was found identical. For an unknown file, value() returns a default
    // state.
    const auto earlier = job.destinations[destination].files.value(file.relativePath);
    record(file, destination, {DestFileStatus::skippedIdentical, hash, std::nullopt, earlier.ownWrite});
}

void JobRecorder::conflict(const ScannedFile& file, qsizetype destination, const QString& hash,
                           bool isEdited) {
    const QString& path = file.relativePath;
    const QString volume = job.destinations[destination].volumeName;
    // An empty hash is stored as none, so that it cannot pass for a checksum. ownWrite is cleared
    // even for an edited copy of our own: its content is no longer what the job wrote.
    record(file, destination,
           {DestFileStatus::conflict, hash.isEmpty() ? std::nullopt : std::optional(hash),
            u"different file exists"_s, std::nullopt});
    // Both cases get the same status and differ only in wording. The arguments are the volume and
    // then the path, which is why the first text can begin with %2.
    raise(
        Severity::error, "conflict",
        isEdited
            ? text(
                  "%2 auf „%1“ wurde seit dem Kopieren verändert und nicht angefasst. Bitte die Datei dort umbenennen und die Kopie fortsetzen: Dann wird sie neu kopiert.",
                  "%2 on “%1” was changed after it was copied, and was left untouched. Rename it there and resume the copy: the card's file is then copied again.",
                  volume, path)
            : text("Auf „%1“ liegt bereits eine andere Datei %2. Sie wurde nicht angefasst.",
                   "A different file %2 already exists on “%1”. It was left untouched.", volume, path),
        path, true);
}

// Adds only the issue. The file's state is `copied` by now, because FileCopy notes the new copy
// inside its replacement step and this afterwards.
void JobRecorder::ownCopyReplaced(const ScannedFile& file, qsizetype destination) {
    const QString& path = file.relativePath;
    const QString volume = job.destinations[destination].volumeName;
    raise(Severity::info, "own-copy-replaced",
          text("%1 auf „%2“ war eine fehlerhafte Kopie aus dem abgebrochenen Lauf und wurde ersetzt.",
               "%1 on “%2” was a faulty copy from the interrupted run and was replaced.", path, volume),
          path);
}

// Shares its code with ownCopyReplaced() but is a warning: the copy had been proved before and
// went bad later, which casts doubt on the drive.
void JobRecorder::decayedCopyReplaced(const ScannedFile& file, qsizetype destination) {
    const QString& path = file.relativePath;
    const QString volume = job.destinations[destination].volumeName;
    raise(
        Severity::warning, "own-copy-replaced",
        text(
            "%1 auf „%2“ war seit dem Kopieren beschädigt worden und wurde ersetzt. Bitte die Platte prüfen.",
            "%1 on “%2” had been damaged since it was copied, and was replaced. Please check the drive.",
            path, volume),
        path);
}

void JobRecorder::doubtfulCopyKept(const QString& relativePath, const QString& place,
                                   const QStringList& drives) {
    // The outer quotation marks around %2 belong to the text, and the separator closes and reopens
    // them: drives A and B read “A”, “B” in English and „A“, „B“ in German. It has to be
    // acknowledged, since formatting the card would remove one of the two versions to be compared.
    raise(
        Severity::warning, "own-copy-replaced",
        text(
            "Die Karte gab für %1 nicht immer dieselben Daten. Welche richtig sind, ist nicht bekannt. Die frühere Kopie liegt noch auf „%2“, im Ordner der Karte unter %3. Bitte beide ansehen, bevor die Karte formatiert wird.",
            "The card did not always return the same data for %1. It is not known which are right. The earlier copy is still on “%2”, in the card's folder at %3. Please look at both before the card is formatted.",
            relativePath, LText{drives.join(u"“, „"_s), drives.join(u"”, “"_s)}, place),
        relativePath, true);
}

// The camera has restored it, or has made another one with its name.
void JobRecorder::unfinishedClipKept(const QString& relativePath, const QString& place,
                                     const QStringList& drives) {
    // Unlike doubtfulCopyKept(), this asks for no acknowledgement: the clip was known to be
    // unfinished, so other content on the card is no sign of bad reads.
    raise(
        Severity::warning, "own-copy-replaced",
        text(
            "%1 war unfertig und hat jetzt auf der Karte einen anderen Inhalt, der kopiert wurde. Die frühere Fassung liegt noch auf „%2“, im Ordner der Karte unter %3.",
            "%1 was unfinished and now has other content on the card, which was copied. The earlier version is still on “%2”, in the card's folder at %3.",
            relativePath, LText{drives.join(u"“, „"_s), drives.join(u"”, “"_s)}, place),
        relativePath);
}

// --- the drives --------------------------------------------------------------------------------------------

void JobRecorder::registerDestError(qsizetype destination, const TMError& error,
                                    const std::optional<QString>& path) {
    DestinationState& state = job.destinations[destination];
    // A shared pointer of its own, which the lambda below copies, so that the drive's object stays
    // alive for as long as the presence check needs it.
    const CopyPlacePtr drive = context->drives[size_t(destination)];
    if (error.errorNumber() != 0) ++state.ioErrors;  // else the drive is not to blame (Obstacle)
    if (drive->isGone) return;  // one drop-out is one problem, however many files it touches
    // A drive that timed out is not asked whether it is present, since that question could hang as
    // well. For other errors, no answer within the context's patience counts as gone.
    const bool isHung = error.errorNumber() == ETIMEDOUT;
    // A drive that was pulled out still looks mounted and answers with all kinds of errors.
    drive->isGone =
        !isHung && !callWithin(context->patience, [drive] { return drive->isPresent(); }).value_or(false);
    // The order matters: a missing drive explains whatever error came with it, and a failed one is
    // unusable whatever the number says. Only then does the number decide, and if it gives no
    // reason, the drive stays in use.
    if (drive->isGone)
        markOffline(destination, disconnected);
    else if (drive->hasFailed())
        driveUnusable(destination, error);
    else if (const auto reason = offlineReason(error))
        markOffline(destination, *reason);
    // Without a path there is no file to name, so at most the drop-out is reported. A hung drive
    // would fail for file after file: the first timeout brings ioErrors from 0 to 1 and is
    // reported, the next brings it to 2 and is only counted.
    if (!path || (isHung && state.ioErrors > 1)) return;
    raise(Severity::error, "dest-write",
          text("Schreibfehler auf „%1“ bei %2: %3", "Write error on “%1” at %2: %3", state.volumeName, *path,
               error.text()),
          path);
}

void JobRecorder::folderBlocked(qsizetype destination, const QString& folder, const TMError& reason) {
    // Each file in the folder gets its failed state, but the user sees one issue for the folder.
    // The drive is neither counted as faulty nor taken offline, so files outside the folder can go
    // on. as_const keeps the loop from detaching the shared list.
    for (const ScannedFile& file : std::as_const(job.files))
        if (Paths::liesIn(file.relativePath, folder)) failed(file, destination, reason.description());
    raise(Severity::error, "dest-write",
          text("Schreibfehler auf „%1“ bei %2: %3", "Write error on “%1” at %2: %3",
               job.destinations[destination].volumeName, folder, reason.text()),
          folder);
}

void JobRecorder::copyDiffers(qsizetype destination, const QString& relativePath) {
    DestinationState& state = job.destinations[destination];
    // Only the status changes here. The hash and ownWrite stay, so the state still tells whose
    // copy it is.
    state.files[relativePath].status = DestFileStatus::verifyFailed;
    raise(Severity::error, "verify-failed",
          text("Prüfung fehlgeschlagen auf „%1“: %2 stimmt nicht mit der Karte überein.",
               "Verification failed on “%1”: %2 does not match the card.", state.volumeName, relativePath),
          relativePath);
}

void JobRecorder::copiesUnproved(const QString& relativePath) {
    for (DestinationState& destination : job.destinations) {
        const auto copy = destination.files.find(relativePath);
        // Only copies that this job wrote are concerned; a file that lay there before does not
        // become doubtful as our copy. The status test then leaves out those that already failed
        // or conflict.
        if (copy == destination.files.end() || !copy->ownWrite.value_or(false)) continue;
        if (copy->status != DestFileStatus::verified && copy->status != DestFileStatus::copied) continue;
        // copied() leaves verifiedHash empty, so the hash that the job holds for the source at
        // this moment stands in for it. A copy that was verified keeps its own.
        if (!copy->verifiedHash) copy->verifiedHash = job.sourceHash(relativePath);
        copy->status = DestFileStatus::verifyFailed;
        copy->message = u"second read differs"_s;
    }
}

void JobRecorder::driveUnusable(qsizetype destination, const TMError& error) {
    // registerDestError() leaves a drive in use when the number gives no reason and the drive has
    // not failed. Here the error's text fills that gap, and the drive goes offline in any case.
    markOffline(destination, offlineReason(error).value_or(error.text()));
}

void JobRecorder::driveGone(qsizetype destination) {
    const CopyPlacePtr& drive = context->drives[size_t(destination)];
    // Makes registerDestError() stop after counting, so that errors still arriving from files
    // under way raise no further issues.
    drive->isGone = true;
    markOffline(destination, drive->hasFailed() ? couldNotWrite : disconnected);
}

void JobRecorder::markOffline(qsizetype destination, const LText& reason) {
    DestinationState& state = job.destinations[destination];
    // The first reason stands, and the drop-out appears once in the issues however many errors
    // follow.
    if (state.offline) return;
    // A drive may seem full for what it has lost.
    const bool hasFailed = context->drives[size_t(destination)]->hasFailed();
    // For example, ENOSPC from a drive that hasFailed() is shown as couldNotWrite and not as full,
    // so that nobody starts deleting files to make room.
    const LText& cause = hasFailed && reason == DestinationState::full ? couldNotWrite : reason;
    state.offline = true;
    state.offlineReason = cause.current();
    job.issues << droppedOut(state.volumeName, cause);
}

// Needs no job and no recorder, hence static. The reason is passed as LText and not as one
// finished string, so that the German and the English message can each use their own wording of
// it.
Issue JobRecorder::droppedOut(const QString& drive, const LText& reason) {
    return Issue(
        Severity::error, "dest-offline",
        text(
            "„%1“ ist ausgefallen (%2). Die anderen Ziele laufen weiter, der Job setzt fort, sobald die Platte wieder da ist.",
            "“%1” failed (%2). Other destinations continue; the job resumes when the drive returns.", drive,
            reason));
}
