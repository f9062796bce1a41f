#pragma once

#include "History/CardRecord.h"

// The table of contents of one backup drive, as a plain text: which cards lie on it, and where else.
namespace ContentList {

inline const QString fileName = u"Vasterline-Inhalt.txt"_s;
inline const QString legacyFileName = u"Tallowmere-Inhalt.txt"_s;  // rewritten where it lies already

// `projects` names the projects by their ids.
QString text(const QString& driveName, const std::optional<QString>& volumeUUID,
             const QList<CardRecord>& records, const QMap<QUuid, QString>& projects, Date now);

// Into a folder that exists. False when that fails.
bool write(const QString& folder, const QString& driveName, const std::optional<QString>& volumeUUID,
           const QList<CardRecord>& records, const QMap<QUuid, QString>& projects);

}  // namespace ContentList
