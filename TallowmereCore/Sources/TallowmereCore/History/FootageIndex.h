#pragma once

#include <functional>

#include "History/CardRecord.h"
#include "Volumes/VolumeInfo.h"

// Finds recorded clips by words and tells where their copies lie. Keeps no state: every search walks the
// records that it is given.
namespace FootageIndex {

// A copy that holds the clip.
struct Place {
    QString volumeName;
    std::optional<QString> volumeUUID;
    QString path;  // where the file is expected on that drive
    Date verifiedAt;
    bool connected = false;
    std::optional<bool> present;          // known only when files were looked at and the drive has answered
    CopyState state = CopyState::proved;  // of this copy of the card

    bool operator==(const Place&) const = default;
};

struct Hit {
    QUuid recordID;
    QUuid projectID;
    QString path;  // relative to the card's root
    QString name;
    quint64 size = 0;
    QString roll;
    QString camera;
    std::optional<QString> model;
    QString day;
    qint64 dayNumber = 0;
    std::optional<ClipNote> note;
    QList<Place> places;

    QString id() const;
    bool operator==(const Hit&) const = default;
};

// Every word must occur somewhere in what is known of a clip. The latest day comes first. `isCancelled` is
// called on the caller's thread only; a cancelled search gives what it found so far.
QList<Hit> search(const QString& query, const QList<CardRecord>& cards,
                  const QMap<QUuid, QString>& projectNames, const QList<VolumeInfo>& mounted, bool onlyClips,
                  qsizetype limit, bool looksAtFiles, const std::function<bool()>& isCancelled);

// The hits as tab-separated text.
QString tsv(const QList<Hit>& hits, const QMap<QUuid, QString>& projectNames);

}  // namespace FootageIndex
