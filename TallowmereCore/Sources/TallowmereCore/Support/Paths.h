#pragma once

#include <QString>

namespace Paths {

// Whether a path is a folder or lies anywhere below it. Both are clean and absolute; nothing is looked up.
inline bool liesIn(const QString& path, const QString& folder) {
    return path == folder || path.startsWith(folder.endsWith(u'/') ? folder : folder + u'/');
}

}  // namespace Paths
