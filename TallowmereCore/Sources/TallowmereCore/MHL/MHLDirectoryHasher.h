#pragma once

#include <functional>

#include "Hashing/HashAlgorithm.h"
#include "MHL/MHLTree.h"

// The checksums of whole folders in hash lists.
namespace MHLDirectoryHasher {

struct Hashes {
    QString content;    // of the files below, whatever they are called
    QString structure;  // of the files and all names

    bool operator==(const Hashes&) const = default;
};

// For every folder that can be reached from the root, which is the empty path. `files` are checksums by
// relative path, `directories` the folders that belong to the tree even if they hold no file.
QMap<QString, Hashes> compute(const QMap<QString, QString>& files, const QStringList& directories,
                              HashAlgorithm algorithm);

// The same for a tree that is there already; `hash` gives the checksum of a file by its place in the list.
QMap<QString, Hashes> compute(const std::vector<MHLTreeEntry>& tree,
                              const std::function<QString(qsizetype)>& hash, HashAlgorithm algorithm);

}  // namespace MHLDirectoryHasher
