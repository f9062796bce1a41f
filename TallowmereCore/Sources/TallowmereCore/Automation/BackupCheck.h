#pragma once

#include "History/CardRecord.h"
#include "Volumes/VolumeInfo.h"

class History;

// Whether the copies that once made a card safe are still there. Looking takes time: never on the main
// thread.
struct BackupCheck {
    struct State {
        enum class Kind {
            missing,       // the drive is connected, but files are absent or have another size
            present,       // every file is there with its size
            damaged,       // a check found files different or missing, and none has passed since
            replaced,      // the drive was erased since
            notConnected,  // or it does not answer: it can't be checked now
        };
        Kind kind = Kind::notConnected;
        qint64 missing = 0, of = 0;  // files, for Kind::missing
        bool mayBeTwin = false;  // the drive has the identifier of the one that was meant, and another serial

        bool operator==(const State&) const = default;
    };
    struct Copy {
        std::optional<QString> volumeUUID;
        QString driveName;
        QString physicalIdentity;
        Date copiedAt;
        State state;

        bool operator==(const Copy&) const = default;
    };

    QList<Copy> copies;  // in the record's order
    bool recordSafe = false;
    bool isLocked = false;  // the card, against cameras

    static BackupCheck check(const CardRecord& record, const QList<VolumeInfo>& volumes);
    // The history keeps what was found on connected drives.
    static BackupCheck checkAndNote(const CardRecord& record, const QList<VolumeInfo>& volumes,
                                    History& history);
    static State state(const VerifiedCopy& copy, const CardRecord& record, const QList<VolumeInfo>& volumes);

    // The record was safe, and what is still there lies on two separate drives.
    bool safe() const;
    // Copies are gone or damaged, and the others are too few, also with those whose drives are away.
    bool dataMissing() const;
    QSet<QString> completeVolumes() const;  // the UUIDs of those that hold everything

    LText conclusion() const;
    static LText title(const QString& roll);
    static LText line(const Copy& copy, const QString& dateDE, const QString& dateEN);

    bool operator==(const BackupCheck&) const = default;
};
