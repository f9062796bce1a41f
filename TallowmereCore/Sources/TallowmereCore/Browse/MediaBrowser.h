#pragma once

#include <functional>

#include "Browse/BrowseEntry.h"

// What a listing found, and what it could not see: an empty one alone says nothing about a card.
struct BrowseListing {
    QList<BrowseEntry> entries;
    QStringList unreadable;  // paths of folders that could not be listed to their end, and of what may be one
    quint64 passedOver = 0;  // bytes of the files that are not among the entries
    bool hasOthers = false;  // one of those files is none in which cameras keep their books

    bool operator==(const BrowseListing&) const = default;
};

// What the media browser shows of cards and drives. Only reads.
namespace MediaBrowser {

// By the file name's extension.
BrowseEntry::Kind kind(const QString& path, bool isDirectory);

// Called at everything that a listing comes by: a sign of life from the drive. What it throws ends the
// listing.
using OnEntry = std::function<void()>;

// The entries of one folder.
BrowseListing list(const QString& folder, const OnEntry& onEntry = nullptr);

// The clips and pictures anywhere below a folder: the first `limit` that are found, at least one. When there
// are none, `passedOver` has also counted what is hidden.
BrowseListing media(const QString& root, qsizetype limit, const OnEntry& onEntry = nullptr);

// Whether a folder looks like the root of a camera card.
bool looksLikeCard(const QString& folder);

// By group, then folders, clips, sound, pictures and the rest, each by name.
QList<BrowseEntry> sorted(QList<BrowseEntry> entries);

}  // namespace MediaBrowser
