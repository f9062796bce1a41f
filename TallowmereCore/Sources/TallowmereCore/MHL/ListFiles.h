#pragma once

#include "Files/HeldFolder.h"

// How hash lists get onto a drive: whole or not at all, since one that was cut off would block all later
// ones.
namespace ListFiles {

// Opens a folder for lists and makes it when it is missing. The root or the report folder that it belongs to
// has to be there: otherwise the drive is not, and the folder would land on the system's disk.
HeldFolder open(const QString& folder);

// Flushed before it gets its name. An existing file is replaced or fails with EEXIST.
void write(const HeldFolder& folder, const QString& path, const QByteArray& content, bool replace);

// Copies what the other folder does not hold yet, except for the chain file, which has to come last.
void copyMissing(const QString& from, const HeldFolder& to);

}  // namespace ListFiles
