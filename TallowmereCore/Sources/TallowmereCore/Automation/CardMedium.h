#pragma once

#include "Platform/DiskInfo.h"
#include "Volumes/VolumeInfo.h"

// A volume at its place. The next card of the same name is mounted at the same path: only both together tell
// which card it is.
struct CardMedium {
    QString mountPath;
    std::optional<QString> volumeUUID;
    QString device;
    quint64 medium = 0;  // DiskInfo::medium; tells volumes apart that have no UUID

    static CardMedium of(const DiskInfo& disk);
    static CardMedium of(const VolumeInfo& volume);  // asks the disk, see below

    bool isSameAs(const CardMedium& other) const;

    // Whether this very volume is mounted there and its device connected. May wait for the disk for some
    // seconds, so never on the main thread.
    bool isMounted() const;
};
