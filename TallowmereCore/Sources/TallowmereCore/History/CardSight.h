#pragma once

#include <QMap>
#include <QUuid>
#include <numeric>
#include <optional>

#include "Support/Date.h"
#include "Support/Record.h"

// What became of a card after it was seen.
enum class CardFate {
    inserted,  // it is in its reader, or was when the process ended
    leftOut,   // somebody did not want it copied
    removed,   // it went before its copy began
};
RAW_VALUES(CardFate, inserted, leftOut, removed)

// The last sight of a card of which no copy has begun since: what it held then is not known to be backed up.
// A card that may hold more than its backup has one, and so has a disk that nobody could read: it may be a
// card. A drive on which a camera's clips were found, as cameras record them to an SSD, has one too. Only
// SeenCards changes it.
struct CardSight {
    QUuid id = QUuid::createUuid();
    std::optional<QString> volumeUUID;
    QString name;  // of the volume, else of the disk
    QString day;   // the shooting day on which it was seen, or taken off the list: "yyyy-MM-dd"
    Date seenAt{};
    CardFate fate = CardFate::inserted;
    bool isRead = false;               // to its end: it held `files`, and nothing else
    QMap<QString, quint64> files;      // sizes by relative path
    std::optional<QString> fileDates;  // of `files`, as FileDates packs them
    std::optional<QString> fingerprint;
    std::optional<QUuid> projectID;  // as it was planned
    std::optional<QString> roll;
    std::optional<QString> cameraName;
    std::optional<quint64> usedBytes;  // of the volume: whether something came onto it since
    std::optional<bool> isPutAway;     // somebody has taken it off the list
    std::optional<QString> namedOn;    // the day at whose end it was named nevertheless
    std::optional<bool> isDrive;       // such a sight is never red
    std::optional<qint64> seenAs;      // its place in the order of events: History::nextEvent

    // Nobody has seen anything on it: it has only come.
    bool isUnknown() const { return !isRead && files.isEmpty(); }
    // Of a disk with this id; without one, its name tells.
    bool isOf(const std::optional<QString>& uuid, const QString& diskName) const {
        return volumeUUID == uuid && (uuid || name == diskName);
    }
    bool isInserted() const { return fate == CardFate::inserted; }
    bool wasLeftOut() const { return fate == CardFate::leftOut; }
    bool wasPulled() const { return fate == CardFate::removed; }
    // Until then, it is open.
    bool isTakenOff() const { return isPutAway.value_or(false); }
    // The end of the day on which it was taken off names it still, once.
    bool isNamedAtEndOf(const QString& closed) const {
        return isTakenOff() && day >= closed && namedOn.value_or(closed) == closed;
    }

    JSON_FIELDS(CardSight, id, volumeUUID, name, day, seenAt, fate, isRead, files, fileDates, fingerprint,
                projectID, roll, cameraName, usedBytes, isPutAway, namedOn, isDrive, seenAs)
    bool operator==(const CardSight&) const = default;

    quint64 totalBytes() const { return std::accumulate(files.begin(), files.end(), quint64(0)); }
};
