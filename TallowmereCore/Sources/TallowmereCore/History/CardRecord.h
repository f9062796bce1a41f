#pragma once

#include <QSet>

#include "Cards/CardFamily.h"
#include "Cards/ClipTestResult.h"
#include "Cards/StillComparison.h"
#include "History/ClipNote.h"
#include "History/FolderCheck.h"
#include "Support/Issue.h"

enum class CardStatus {
    copying,   // running, or stopped without being closed
    verified,  // every planned copy was made and verified
    partial,   // only some of the work was done
    failed,
};
RAW_VALUES(CardStatus, copying, verified, partial, failed)

// What a copy is worth now. Only the first kind counts, also while its drive is away.
enum class CopyState {
    proved,
    damaged,  // a later check found files of the card different or missing
    gone,     // its files are no longer on their drive, or that was erased
};

// One verified copy of a card on one backup drive.
struct VerifiedCopy {
    std::optional<QString> volumeUUID;
    QString volumeName;
    QString physicalIdentity;  // of the drive that counts: Preflight::physicalKey
    QString rollPath;          // the roll folder when the copy was made
    std::optional<QString> pathInVolume;
    Date verifiedAt;
    std::optional<QString> mhlFile;
    // A later check found files of the card different or missing. Such a copy is still checked and repaired,
    // but does not count.
    std::optional<Date> damagedAt;
    // Its files were no longer on the drive, or the drive was erased. It counts again when they are seen
    // there.
    std::optional<Date> lostAt;
    // Its place in the order of events (History::nextEvent), which a corrected clock does not change.
    std::optional<qint64> provedAs;

    FolderPlace place() const { return {volumeUUID, pathInVolume, rollPath}; }
    CopyState state() const {
        return lostAt ? CopyState::gone : damagedAt ? CopyState::damaged : CopyState::proved;
    }
    std::optional<QString> mountPath() const;  // of its drive when the copy was made, if that is known

    JSON_FIELDS(VerifiedCopy, volumeUUID, volumeName, physicalIdentity, rollPath, pathInVolume, verifiedAt,
                mhlFile, damagedAt, lostAt, provedAs)
    bool operator==(const VerifiedCopy&) const = default;
};

// A copy that no longer counts: it lacks what the card has now, or was found damaged, or another drive has
// taken its place. It is found by searches and protects its drive from being formatted.
struct EarlierCopy {
    VerifiedCopy copy;
    QMap<QString, quint64> files;  // what it held when it was verified

    JSON_FIELDS(EarlierCopy, copy, files)
    bool operator==(const EarlierCopy&) const = default;
};

// Somebody knows that a card is not backed up, and does not want to be told any more. That holds until a copy
// of it begins or is added, or fewer drives have it.
struct Hidden {
    qint64 event = 0;   // History::nextEvent at that moment
    qint64 drives = 0;  // on which it lay then

    JSON_FIELDS(Hidden, event, drives)
    bool operator==(const Hidden&) const = default;
};

// One offload of a card.
struct CardRecord {
    QUuid id = QUuid::createUuid();
    QUuid projectID;
    QList<QUuid> jobIDs;
    std::optional<QString> cardVolumeUUID;
    QString cardName;
    QString fingerprint;
    CardKind kind = CardKind::unknown;
    CardFamily family = CardFamily::unknown;
    std::optional<QString> model;
    std::optional<QString> serial;
    QString letter;
    QString cameraName;
    QString roll;
    QString day;  // the shooting day, "yyyy-MM-dd"
    qint64 dayNumber = 0;
    Date createdAt = currentDate();
    CardStatus status = CardStatus::copying;
    QList<VerifiedCopy> copies;    // those that hold every current file of the card
    QMap<QString, quint64> files;  // sizes by relative path; empty until a copy finished
    QMap<QString, QString> fileHashes;
    quint64 totalBytes = 0;
    qint64 clipCount = 0;
    QString notes;
    std::optional<Date> lockedAt;
    std::optional<Date> unlockedAt;
    std::optional<QString> lockBackupPath;
    QMap<QString, QString> reportSHA256;  // by the report's full path
    QList<Issue> issues;
    std::optional<QString> suspectReader;
    bool secondReadDone = false;
    std::optional<Date> lastMHLCheck;
    QList<ClipTestResult> clipTests;
    std::optional<QMap<QString, ClipNote>> clipNotes;  // by the clip's relative path
    std::optional<QList<StillComparison>> stillComparisons;
    QList<QString> reportFiles;
    std::optional<QMap<QString, quint64>> startedFiles;  // the card's listing while a copy runs
    std::optional<QList<QString>> rollFolder;            // below a drive's root, one component each
    std::optional<QList<EarlierCopy>> earlierCopies;
    // Tells which of two copies began later, whatever the clock said: History::nextEvent when it began.
    std::optional<qint64> begunAs;
    std::optional<QList<QString>> furtherDays;  // the shooting days after its first on which it was copied
    std::optional<QString> fileDates, startedDates;  // of `files` and `startedFiles`, as FileDates packs them
    std::optional<Hidden> hidden;
    // Clips that were first backed up on a later shooting day than the card, with that day, by path. Records
    // of earlier releases do not tell.
    std::optional<QMap<QString, QString>> laterClips;
    std::optional<bool> wasStopped;  // somebody ended its last copy
    // Since this event (History::nextEvent), the card's report does not say what is known of the card.
    std::optional<qint64> reportDue;
    // The checksums of all pages that were ever made for drives: whatever has one there is this card's
    // report.
    std::optional<QList<QString>> reportPages;

    // The one rule that frees a card: every copy that was planned is verified, on at least two different
    // physical drives, the card was read twice, nothing blocks, and whatever needs it was acknowledged.
    bool safeToFormat() const;
    // On how many different drives it lies undamaged.
    qsizetype driveCount() const;
    // Why two copies count as one that may lie on two drives, and which of them to connect to prove it.
    std::optional<LText> doubtfulDrives() const;
    // The part of it that is about the copies: they lie undamaged on two different drives, hold everything
    // that is known to be on the card, and nothing speaks against what they hold.
    bool isBackedUp() const;
    // It would be, had none of its copies been lost since.
    bool wasSafeToFormat() const;
    // It is known to hold clips that don't lie whole on two drives. That ends with a copy, or when another
    // record turns out to hold all of it (History::open), and never by itself.
    bool isOpen() const;
    // Nothing but the card itself helps: a further copy from drive to drive would not mend it, and it was
    // never backed up.
    bool needsItsCard() const;
    // Those that the camera could not end. Once it has restored them, they have another size.
    QSet<QString> unfinishedClips() const;
    // All of it lies on two drives, but the camera has to restore a clip.
    bool awaitsRestoredClip() const;
    // Somebody knows that it is open. What the history says of it stays the same.
    bool isHidden() const;
    // More lay on the card when its last copy began than its copies hold.
    bool holdsMore() const;
    // Cameras write their index again. While a copy of the card is under way or was stopped, its new version
    // may lie in the copies already, and is no damage.
    bool mayBeNewer(const QString& path) const;
    // Why the card is not safe yet; absent exactly when it is.
    std::optional<LText> notSafeReason() const;
    // Why there is no report; absent when there is one.
    std::optional<LText> noReportReason() const;
    // The offload never got going.
    bool isUnfinishedCopy() const;
    // The checksums of everything that is known as the card's report, wherever it lies.
    QSet<QString> reportVersions() const;
    bool isLocked() const { return lockedAt && !unlockedAt; }
    QList<VerifiedCopy> allCopies() const;  // also those that no longer count
    // Issues that forbid formatting whatever their severity, acknowledged or not.
    static const QSet<QString>& blockingCodes();

    JSON_FIELDS(CardRecord, id, projectID, jobIDs, cardVolumeUUID, cardName, fingerprint, kind, family, model,
                serial, letter, cameraName, roll, day, dayNumber, createdAt, status, copies, files,
                fileHashes, totalBytes, clipCount, notes, lockedAt, unlockedAt, lockBackupPath, reportSHA256,
                issues, suspectReader, secondReadDone, lastMHLCheck, clipTests, clipNotes, stillComparisons,
                reportFiles, startedFiles, rollFolder, earlierCopies, begunAs, furtherDays, fileDates,
                startedDates, hidden, laterClips, wasStopped, reportDue, reportPages)
    bool operator==(const CardRecord&) const = default;

private:
    // The same if its copies lay undamaged on so many drives.
    bool isBackedUpOn(qsizetype drives) const;
    bool isSafeOn(qsizetype drives) const;
    bool isOpenOn(qsizetype drives) const;
};
