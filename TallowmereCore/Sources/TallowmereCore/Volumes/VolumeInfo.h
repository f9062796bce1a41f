#pragma once

#include <algorithm>

#include "Support/Record.h"

// One mounted volume.
struct VolumeInfo {
    QString mountPath;
    QString name;
    std::optional<QString> uuid;        // by which it is known; none when another disk has the same
    std::optional<QString> sharedUUID;  // the one that it shares, then
    QString fileSystem;                 // "exfat", "msdos", "ext4" …
    std::optional<QString> bsdName;     // the device's name without "/dev/"
    QList<QString> physicalDisks;       // whole-disk names, sorted
    QString physicalIdentity;           // what "on the same drive" means; empty without a physical disk
    bool isDiskImage = false;
    std::optional<QString> diskImagePath;
    bool isInternal = false;
    bool isRemovable = false;
    bool isEjectable = false;
    bool isReadOnly = false;
    bool isTimeMachine = false;
    bool isRootFileSystem = false;
    std::optional<QString> busProtocol;
    std::optional<QString> mediaName;
    quint64 capacity = 0;
    quint64 available = 0;
    qint64 blockSize = 0;
    std::optional<QString> deviceVendor;
    std::optional<QString> deviceSerial;

    QString id() const { return uuid.value_or(mountPath); }
    // What DiskInfo::volumeUUID says, too.
    const std::optional<QString>& writtenUUID() const { return uuid ? uuid : sharedUUID; }
    quint64 used() const { return capacity - std::min(available, capacity); }
    bool isBuiltInCardSlot() const {
        return isInternal && (isRemovable || busProtocol == QLatin1String("Secure Digital"));
    }
    bool isFAT32() const {
        const QString type = fileSystem.toLower();
        return type == QLatin1String("msdos") || type.startsWith(QLatin1String("fat"));
    }
    bool isExFAT() const { return fileSystem.compare(QLatin1String("exfat"), Qt::CaseInsensitive) == 0; }

    JSON_FIELDS(VolumeInfo, mountPath, name, uuid, sharedUUID, fileSystem, bsdName, physicalDisks,
                physicalIdentity, isDiskImage, diskImagePath, isInternal, isRemovable, isEjectable,
                isReadOnly, isTimeMachine, isRootFileSystem, busProtocol, mediaName, capacity, available,
                blockSize, deviceVendor, deviceSerial)
    bool operator==(const VolumeInfo&) const = default;
};
