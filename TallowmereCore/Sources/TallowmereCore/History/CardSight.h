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
// card. A drive on which clips were found, as cameras record them to an SSD, has one too.
struct CardSight {
    QUuid id = QUuid::createUuid();
    std::optional<QString> volumeUUID;
    QString name;  // of the volume, else of the disk
    QString day;   // the shooting day on which it was seen, "yyyy-MM-dd"
    Date seenAt{};
    CardFate fate = CardFate::inserted;
    bool isRead = false;               // to its end: it held `files`, and nothing else
    QMap<QString, quint64> files;      // sizes by relative path; else what is known from an earlier sight
    std::optional<QString> fileDates;  // of `files`, as FileDates packs them
    std::optional<QString> fingerprint;
    std::optional<QUuid> projectID;  // as it was planned
    std::optional<QString> roll;
    std::optional<QString> cameraName;
    std::optional<quint64> usedBytes;  // of the volume: whether something came onto it since
    std::optional<bool> isPutAway;  // somebody has taken it off the list; the end of the day names it still

    std::optional<bool> isDrive;  // with a camera's clips: such a sight is never red

    JSON_FIELDS(CardSight, id, volumeUUID, name, day, seenAt, fate, isRead, files, fileDates, fingerprint,
                projectID, roll, cameraName, usedBytes, isPutAway, isDrive)
    bool operator==(const CardSight&) const = default;

    quint64 totalBytes() const { return std::accumulate(files.begin(), files.end(), quint64(0)); }
};
