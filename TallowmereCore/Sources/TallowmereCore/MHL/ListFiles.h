#pragma once

#include "Files/HeldFolder.h"

// Where hash lists lie on a drive. Each is written whole (WholeFile): one that was cut off would block all
// later ones.
namespace ListFiles {

// Opens a folder for lists and makes it when it is missing. The root or the report folder that it belongs to
// has to be there: otherwise the drive is not, and the folder would land on the system's disk.
HeldFolder open(const QString& folder);

// Copies what the other folder does not hold yet, except for the chain file, which has to come last. What has
// been set aside in either folder stays where it is. Gives the relative paths of what cannot be read, or is
// too large for a list.
QStringList copyMissing(const QString& from, const HeldFolder& to);

// Sets lists aside (SetAside) that no longer count.
void setAside(const HeldFolder& folder, const QStringList& lists);

}  // namespace ListFiles
