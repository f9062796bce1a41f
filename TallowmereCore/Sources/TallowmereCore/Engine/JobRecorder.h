#pragma once

#include "Engine/CopyContext.h"
#include "Engine/JobState.h"

// How reading a file from the card went.
struct SourceRead {
    std::optional<QMap<HashAlgorithm, QString>> hashes;  // none when the read failed or the file changed
    std::optional<TMError> error;
    bool changed = false;   // while it was read
    bool unstable = false;  // the card returned other data than before
};

// Writes what happened into the job: the states of its files and destinations, and the issues. Only the run's
// own thread uses it.
class JobRecorder {
public:
    JobRecorder(JobState& job, CopyContextPtr context) : job(job), context(std::move(context)) {}

    // What is said of a drive that drops out.
    static Issue droppedOut(const QString& drive, const LText& reason);
    static const LText couldNotWrite;  // the reason for one of the FailedMounts

    void sourceUnreadable(const ScannedFile& file, const TMError& error);
    // A file could not be read well enough to be copied.
    void notCopied(const ScannedFile& file, const SourceRead& read, const QList<qsizetype>& destinations);
    // What the card returned this time is what counts from now on.
    void sourceHashes(const ScannedFile& file, const QMap<HashAlgorithm, QString>& hashes);

    void copied(const ScannedFile& file, qsizetype destination, quint64 bytes);
    void writeFailed(const ScannedFile& file, qsizetype destination, const TMError& error);
    void identical(const ScannedFile& file, qsizetype destination, const QString& hash);
    // `isEdited`: it is our copy, and somebody has changed it.
    void conflict(const ScannedFile& file, qsizetype destination, const QString& hash, bool isEdited);
    void ownCopyReplaced(const ScannedFile& file, qsizetype destination);
    void decayedCopyReplaced(const ScannedFile& file, qsizetype destination);
    // The card gave other data than before. `place` is that of the earlier copy in the roll folders.
    void doubtfulCopyKept(const QString& relativePath, const QString& place, const QStringList& drives);
    void unfinishedClipKept(const QString& relativePath, const QString& place, const QStringList& drives);

    // Counts, classifies and reports a failure of a drive, which may concern no file.
    void registerDestError(qsizetype destination, const TMError& error,
                           const std::optional<QString>& relativePath);
    void markOffline(qsizetype destination, const LText& reason);
    // Whatever the error was: nothing more is written there.
    void driveUnusable(qsizetype destination, const TMError& error);
    // A folder that the drive cannot take, with all files that belong into it.
    void folderBlocked(qsizetype destination, const QString& folder, const TMError& reason);
    void copyDiffers(qsizetype destination, const QString& relativePath);
    // Nobody knows which of the card's two reads was right. The copies that this job made of the first one
    // count as faulty, so that the next run compares them again, and replaces them if need be.
    void copiesUnproved(const QString& relativePath);
    void driveGone(qsizetype destination);  // or it could not write something, maybe for somebody else

    void raise(Severity severity, IssueCode code, const LText& message,
               const std::optional<QString>& path = std::nullopt, bool requiresAck = false);

private:
    void record(const ScannedFile& file, qsizetype destination, const DestFileState& state);
    void failed(const ScannedFile& file, qsizetype destination, const QString& message);

    JobState& job;
    const CopyContextPtr context;
};
