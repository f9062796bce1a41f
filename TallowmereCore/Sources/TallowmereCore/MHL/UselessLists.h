#pragma once

#include <QString>

// Hash lists of ours whose copy was taken back. With them, every later check of the drive would look for
// files that nobody misses.
namespace UselessLists {

// Moves the lists of a root to the drive's trash when all are ours and nothing that they name is there, and
// removes the folders that this leaves empty, up to the root itself. Earlier versions of files (SetAside)
// stay.
void remove(const QString& root);

}  // namespace UselessLists
