#pragma once

#include <functional>

#include "MHL/MHLGeneration.h"

// Reads the hash lists of a folder: our own, and those of other tools and of cameras. Only the root element
// of a list is insisted on; everything else is taken as far as it can be read.
namespace MHLReader {

// The folder's lists, oldest first. Lists that cannot be read are left out. Throws when there is a chain file
// that cannot be read.
QList<MHLGeneration> history(const QString& root);

struct History {
    QList<MHLGeneration> generations;
    QList<QString> unreadable;  // the names of lists that are there and were left out
};
// `onList` is called at every list: a sign of life.
History fullHistory(const QString& root, const std::function<void()>& onList = nullptr);

MHLGeneration read(const QString& file, qint64 sequence);

// Entries by key(path): spellings of one name in different Unicode forms are one path.
using Entries = QMap<QString, MHLFileEntry>;
QString key(const QString& path);

// The newest value of every algorithm for every file that was ever listed, whatever its action.
Entries latestHashes(const QList<MHLGeneration>& generations);

// What a file on the drive has to be, for checks and repairs. A failed check records the checksum of the
// damaged file: that never replaces a good one. A transfer records what was copied, so it replaces everything
// older.
Entries expectedHashes(const QList<MHLGeneration>& generations);

}  // namespace MHLReader
