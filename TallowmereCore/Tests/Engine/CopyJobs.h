#pragma once

#include <QDirIterator>

#include "Engine/JobState.h"

// The codes of a job's open issues, such as "dest-offline dest-write".
inline std::string codes(const JobState& job) {
    QStringList list;
    for (const Issue& issue : job.issues) list << issue.code;
    return list.join(u' ').toStdString();
}

// Whatever a copy leaves below a folder besides the copies.
inline std::string leftOvers(const QString& folder) {
    QStringList found;
    QDirIterator all(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (all.hasNext())
        if (const QString name = QFileInfo(all.next()).fileName();
            name.endsWith(QLatin1String(".tmpart")) || name == QLatin1String(".tallowmere-flush"))
            found << name;
    return found.join(u' ').toStdString();
}
