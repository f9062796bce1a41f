#pragma once

#include <QStringList>
#include <vector>

#include "Support/Paths.h"

// The files and folders of a hash list in the order in which lists hold them: depth first, the names of each
// folder in byte order, and every folder after its contents.
struct MHLTreeEntry {
    QString path;
    qsizetype file = -1;  // its place in the list of files; -1 for a folder
    qsizetype depth = 0;  // 0 directly below the root

    bool isFolder() const { return file < 0; }
    QString name() const { return Paths::name(path); }
};

// Folders above files need not be listed. A listed folder whose own parent is unknown is left out.
std::vector<MHLTreeEntry> mhlTree(const QStringList& files, const QStringList& folders);
