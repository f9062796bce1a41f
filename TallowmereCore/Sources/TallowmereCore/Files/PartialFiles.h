#pragma once

#include <functional>

#include "Files/HeldFolder.h"

// The hidden temporary files under which copies are written: a dot, the final name, a dot, the id of the
// writer and ".tmpart". Whoever writes one holds a lock on it, so that nobody takes it for a left-over.
namespace PartialFiles {

// A fresh name for a copy of `finalName`, which is shortened where the whole would become too long.
QString nameFor(const QString& finalName);

// Makes one for a copy of `path`, both below the folder. It counts as being written until it is closed or its
// program ends.
struct File {
    QString path;
    RawIO::File file;
};
File create(const HeldFolder& folder, const QString& path);

bool isName(const QString& name);

// Whether it is a plain file of such a name that nobody writes any more.
bool isLeftOver(const QString& path);

// Removes it if it is a left-over.
void removeLeftOver(const QString& path);
// What all left-overs below a folder take of the drive. `keepGoing` is asked at every entry, here and below.
quint64 bytesOfLeftOvers(const QString& folder, const std::function<bool()>& keepGoing);
// Removes every left-over below a folder.
void removeLeftOvers(
    const QString& folder, const std::function<bool()>& keepGoing = [] { return true; });

}  // namespace PartialFiles
