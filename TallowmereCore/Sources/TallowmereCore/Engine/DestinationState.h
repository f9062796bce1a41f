#pragma once

#include <QMap>

#include "Support/LText.h"
#include "Volumes/VolumeInfo.h"

enum class DestFileStatus {
    pending,           // not yet written on this destination
    copied,            // written, not yet read back
    skippedIdentical,  // an identical file was already there and was kept
    conflict,          // somebody else's different file is in the way and was left untouched
    failed,            // writing failed
    verified,          // read back and equal to the card
    verifyFailed,      // read back and found different, or the read-back itself failed
};
RAW_VALUES(DestFileStatus, pending, copied, skippedIdentical, conflict, failed, verified, verifyFailed)

// One file on one destination.
struct DestFileState {
    DestFileStatus status = DestFileStatus::pending;
    std::optional<QString> verifiedHash;  // the primary checksum, as read from the destination
    std::optional<QString> message;       // why the file failed or was left alone
    std::optional<bool> ownWrite;  // this system wrote it in this job; only such files are ever removed

    // The checksum of a copy that this system wrote and found faulty, and may replace.
    std::optional<QString> ownBadCopy() const {
        return status == DestFileStatus::verifyFailed && ownWrite.value_or(false) ? verifiedHash
                                                                                  : std::nullopt;
    }

    JSON_FIELDS(DestFileState, status, verifiedHash, message, ownWrite)
    bool operator==(const DestFileState&) const = default;
};

// One backup destination of a copy job, identified by its root path.
struct DestinationState {
    QString rootPath;  // the roll folder that receives the card's tree
    std::optional<QString> volumeUUID;
    QString volumeName;
    QString physicalIdentity;
    QMap<QString, DestFileState> files;    // by relative path; a file without an entry is pending
    bool offline = false;                  // dropped out of this run
    std::optional<QString> offlineReason;  // in the interface language of that moment
    qint64 ioErrors = 0;
    quint64 bytesWritten = 0;
    double writeSeconds = 0;
    std::optional<QString> volumeMountPath;  // when the job was made; finds the folder again after a remount

    // `physicalKey` tells the drive that counts (Preflight::physicalKey): a disk image is no drive of its
    // own.
    static DestinationState on(const VolumeInfo& volume, const QString& rollFolder,
                               const QString& physicalKey);

    DestFileStatus status(const QString& relativePath) const;
    bool allVerified() const;
    double averageSpeed() const;  // bytes per second
    static const LText full;      // the offlineReason of a drive without space
    bool ranFull() const;
    // The roll folder's path below the mount path that the job recorded; none when it lies elsewhere.
    std::optional<QString> pathInVolume() const;

    JSON_FIELDS(DestinationState, rootPath, volumeUUID, volumeName, physicalIdentity, files, offline,
                offlineReason, ioErrors, bytesWritten, writeSeconds, volumeMountPath)
    bool operator==(const DestinationState&) const = default;
};
