#pragma once

#include <QString>
#include <functional>
#include <optional>

#include "Support/Date.h"

// Something that a walk over a folder came by.
struct FolderEntry {
    enum class Kind {
        file,
        folder,
        link,   // never followed
        other,  // a pipe, a socket or a device
        unreadable,
    };

    Kind kind = Kind::unreadable;
    QString path;  // relative to the folder of the walk, joined by "/"
    QString name;
    quint64 size = 0;
    Date modified;
    std::optional<Date> created;  // not every file system knows it
    quint64 inode = 0;
};

// Visits everything below a folder, depth first, each folder's entries in the byte order of their names. It
// follows no links, opens nothing but folders and never leaves the folder, whatever is changed meanwhile.
// `visit` says of every folder whether to enter it.
//
// Nothing is left out silently. `unreadable` are entries without a status, names that are not text, names
// that a damaged folder holds twice, and whatever lies too deep to be opened by its path. A folder that
// cannot be listed to its end comes a second time as `unreadable`; the folder of the walk itself has an empty
// path.
void walkFolder(const QString& folder, const std::function<bool(const FolderEntry&)>& visit);

// Whether a folder lists an entry by this very name. Most cards and drives also open it by other spellings,
// such as ".TRASHES" or "TRASHE~1" for ".Trashes".
bool listsName(const QString& folder, const QString& name);
