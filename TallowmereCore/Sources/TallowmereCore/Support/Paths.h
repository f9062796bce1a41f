#pragma once

#include <QString>
#include <optional>

// Paths as texts: nothing is looked up.
namespace Paths {

// Whether a path is a folder or lies anywhere below it. Both are clean and absolute.
inline bool liesIn(const QString& path, const QString& folder) {
    return path == folder || path.startsWith(folder.endsWith(u'/') ? folder : folder + u'/');
}

// Where a path lies below a folder: "b/c" for "/a/b/c" in "/a", and nothing for the folder itself. None when
// it lies elsewhere.
std::optional<QString> below(const QString& path, const QString& folder);

// "a/b/c" lies in "a/b", "c" in "" and "/c" in "/".
inline QString parent(const QString& path) {
    const qsizetype slash = path.lastIndexOf(u'/');
    return path.left(slash == 0 ? 1 : std::max<qsizetype>(0, slash));
}

inline QString name(const QString& path) {
    return path.mid(path.lastIndexOf(u'/') + 1);
}

// Another name in the same folder.
inline QString sibling(const QString& path, const QString& name) {
    return path.left(path.lastIndexOf(u'/') + 1) + name;
}

// What lies at a relative path in a folder; the folder itself for an empty one.
inline QString child(const QString& folder, const QString& path) {
    return path.isEmpty() || folder.endsWith(u'/') ? folder + path : folder + u'/' + path;
}

// The beginning of a name that fits into so many bytes, as file systems count them. Never half a character.
QString shortened(QString name, qsizetype bytes);

}  // namespace Paths
