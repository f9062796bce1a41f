#pragma once

#include "Engine/CopyMode.h"
#include "Engine/DestinationState.h"
#include "Hashing/HashAlgorithm.h"
#include "Scan/ScanResult.h"
#include "Support/Issue.h"

enum class JobPhase {
    waiting,
    preflight,
    countdown,
    copying,
    verifying,
    secondRead,
    finalCheck,
    mhl,
    report,
    locking,
    done,
    failed,
    cancelled,
    paused,
};
RAW_VALUES(JobPhase, waiting, preflight, countdown, copying, verifying, secondRead, finalCheck, mhl, report,
           locking, done, failed, cancelled, paused)

// The whole state of copying one card to its destinations, saved as the copy goes on, so that an interrupted
// copy resumes where it stopped.
struct JobState {
    qint64 version = 1;
    QUuid id = QUuid::createUuid();
    Date createdAt = currentDate();
    QString sourceRoot;
    std::optional<QString> sourceVolumeUUID;
    QString sourceFingerprint;
    QList<ScannedFile> files;  // in scan order; the job copies exactly these
    QList<QString> skippedOnSource;
    QList<QString> directories;
    QList<HashAlgorithm> algorithms;  // the first is the primary
    CopyMode mode = CopyMode::simultaneous;
    QList<DestinationState> destinations;
    QMap<QString, QMap<QString, QString>> sourceHashes;  // relative path, algorithm's raw name, checksum
    // Destination root, relative path, primary checksum of a faulty copy that an interrupted attempt left
    // there.
    std::optional<QMap<QString, QMap<QString, QString>>> ownBadCopies;
    // Relative path, checksums as in sourceHashes: what the card had there when it was copied before. Where a
    // destination still has one of these, it is replaced and kept (SetAside).
    std::optional<QMap<QString, QList<QMap<QString, QString>>>> olderVersions;
    // Relative path, primary checksums: what the card gave for a file before it gave other data. Nobody knows
    // which of them were right, so such a copy of our own is replaced and kept, too.
    std::optional<QMap<QString, QList<QString>>> doubtful;
    QMap<QString, QString> secondReadHashes;
    QList<Issue> issues;
    QList<Issue> resolvedIssues;  // of earlier attempts, set aside by a resume
    qint64 resumeCount = 0;
    JobPhase phase = JobPhase::waiting;
    std::optional<Date> copyStarted;
    std::optional<Date> copyEnded;
    std::optional<Date> verifyStarted;
    std::optional<Date> verifyEnded;
    bool secondReadDone = false;
    bool finalCheckPassed = false;
    bool sourceChanged = false;  // such a job is never resumed

    JobState() = default;
    JobState(const QString& sourceRoot, const std::optional<QString>& sourceVolumeUUID,
             const ScanResult& scan, const QList<HashAlgorithm>& algorithms, CopyMode mode,
             const QList<DestinationState>& destinations);

    HashAlgorithm primary() const;
    // The checksum read from the card, in the given or else the primary algorithm.
    std::optional<QString> sourceHash(const QString& relativePath,
                                      std::optional<HashAlgorithm> algorithm = std::nullopt) const;
    // The card gave other data when it was read again.
    bool isDoubtful(const QString& relativePath) const;
    // With all that was known before.
    QMap<QString, QList<QString>> allDoubtful() const;
    quint64 totalBytes() const;
    // Every file is verified on every destination, the final check passed, and nothing went wrong.
    bool isCompleteSuccess() const;
    // Whether every file of the job is verified there, and there is one. Only then does a verified copy
    // exist.
    bool isVerifiedOn(const DestinationState& destination) const;
    qint64 verifiedDestinationCount() const;
    bool isResumable() const;
    // The files that still have to be written on a destination.
    QList<ScannedFile> remaining(const DestinationState& destination) const;
    // Finds the roll folders again after drives were mounted under other paths. False when one is missing.
    bool remap(const QList<VolumeInfo>& volumes);

    JSON_FIELDS(JobState, version, id, createdAt, sourceRoot, sourceVolumeUUID, sourceFingerprint, files,
                skippedOnSource, directories, algorithms, mode, destinations, sourceHashes, ownBadCopies,
                olderVersions, doubtful, secondReadHashes, issues, resolvedIssues, resumeCount, phase,
                copyStarted, copyEnded, verifyStarted, verifyEnded, secondReadDone, finalCheckPassed,
                sourceChanged)
    bool operator==(const JobState&) const = default;
};
