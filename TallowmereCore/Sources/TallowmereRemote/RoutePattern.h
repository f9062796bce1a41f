#pragma once

#include <QStringList>
#include <optional>

// The pieces of a path that stand at the "*" of a pattern such as "api/jobs/*/report", if it matches.
inline std::optional<QStringList> matchRoute(const QStringList& path, const QString& pattern) {
    const QStringList pieces = pattern.split(u'/');
    if (path.size() != pieces.size()) return std::nullopt;
    QStringList captured;
    for (qsizetype i = 0; i < path.size(); ++i) {
        if (pieces[i] == "*"_L1)
            captured << path[i];
        else if (pieces[i] != path[i])
            return std::nullopt;
    }
    return captured;
}
