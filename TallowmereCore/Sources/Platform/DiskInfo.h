#pragma once

#include <QStringList>
#include <optional>

// A disk, a partition or what is built on them, as the system describes it.
struct DiskInfo {
    QString name;               // of the device, without "/dev/": "sdb1"
    QString wholeDisk;          // "sdb"; the name itself unless this is a partition
    QStringList physicalDisks;  // the whole disks that carry it, sorted; several for a RAID or a volume group
    quint64 medium = 0;         // another number for every medium that comes under the same name
    quint64 size = 0;           // in bytes
    bool isRemovable = false;   // the medium can be taken out of its drive
    bool isEjectable = false;
    bool isInternal = false;
    std::optional<QString> busProtocol;  // "USB", "SATA", "PCI-Express", "Secure Digital", "Disk Image" …
    std::optional<QString> mediaName;    // the drive's model
    std::optional<QString> imagePath;    // the file behind a disk image

    // By what lies on it, this whole disk is known wherever it is plugged in: the id of its partition table,
    // else the UUID of its first volume. Disks::all() leaves it out, since it may take time to read.
    std::optional<QString> diskID;
    // Stays when the disk is erased. But in a dock, it is often the dock's, and cheap ones share one. Left
    // out like the diskID, since a device may keep us waiting for it.
    std::optional<QString> serial;

    std::optional<QString> fileSystem;  // "exfat", "msdos", "ext4" …
    std::optional<QString> volumeName;
    std::optional<QString> volumeUUID;  // stable, in upper case
    std::optional<QString> mountPath;
    bool isMountedReadOnly = false;
    // What a partition is said to be for: "c12a7328-f81f-11d2-ba4b-00a0c93ec93b", or "0x7" in an old table.
    std::optional<QString> partitionType;
    bool leftToUs = false;  // the desktop does not mount it while we run: see Disks::holdCards

    bool operator==(const DiskInfo&) const = default;
};
