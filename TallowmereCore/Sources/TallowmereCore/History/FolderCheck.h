#pragma once

#include "Support/Date.h"
#include "Volumes/VolumeInfo.h"

// A folder on a drive, known by the drive and its place there, wherever the drive is mounted. The full path
// counts only where one of the two is missing.
struct FolderPlace {
    std::optional<QString> volumeUUID;
    std::optional<QString> pathInVolume;  // empty for the drive's root
    QString path;

    static FolderPlace on(const VolumeInfo& volume, const QString& folder);

    bool isSameAs(const FolderPlace& other) const;
    // Where this folder lies in the other one: empty when it is the same, none when it lies elsewhere.
    std::optional<QString> pathBelow(const FolderPlace& other) const;
};

// What a check of a folder found, for History::noteCheck.
struct FolderCheck {
    FolderPlace folder;
    Date startedAt;
    QList<QString> damaged;  // the relative paths of files that are different or missing
    // Every file that the folder's hash lists name was read, and nothing was wrong.
    bool passed = false;
};
