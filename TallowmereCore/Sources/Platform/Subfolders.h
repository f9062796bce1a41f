#pragma once

#include <QStringList>
#include <functional>

// What lies directly in a folder, without asking the file system about every single file: for searches
// through whole drives.
struct Subfolders {
    QStringList names;   // of folders, in byte order; no links and nothing hidden
    qint64 entries = 0;  // of any kind that are not hidden

    int error = 0;  // why it could not be listed, or not to its end

    // `onFile` is told the names of what is no folder, in any order.
    explicit Subfolders(const QString& folder, const std::function<void(const QString&)>& onFile = nullptr);

    // Whether a folder at the top of a volume belongs to a system, such as its recycle bin, and maybe can't
    // be read by others.
    static bool isSystems(const QString& folder, const QString& volume);
};
