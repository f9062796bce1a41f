#pragma once

#include "Browse/BrowseEntry.h"

// What the media browser shows of cards and drives. Only reads, and never fails: what cannot be read is
// empty.
namespace MediaBrowser {

// By the file name's extension.
BrowseEntry::Kind kind(const QString& path, bool isDirectory);

// The entries of one folder.
QList<BrowseEntry> list(const QString& folder);

// The clips and pictures anywhere below a folder: the first `limit` that are found, at least one.
QList<BrowseEntry> media(const QString& root, qsizetype limit);

// Whether a folder looks like the root of a camera card.
bool looksLikeCard(const QString& folder);

// By group, then folders, clips, sound, pictures and the rest, each by name.
QList<BrowseEntry> sorted(QList<BrowseEntry> entries);

}  // namespace MediaBrowser
