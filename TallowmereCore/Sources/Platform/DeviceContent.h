#pragma once

#include <QString>
#include <optional>

// What is written on a disk or partition.
struct DeviceContent {
    std::optional<QString> tableID;     // the id of its partition table
    std::optional<QString> fileSystem;  // see ourFileSystemName; none for what cannot be mounted
    std::optional<QString> label;
    std::optional<QString> id;             // as the file system notes it: "1A2B-3C4D", "0c5f…-…"
    std::optional<QString> partitionType;  // see DiskInfo
    bool leftToUs = false;  // only udev knows: the desktop does not mount it by itself while we run

    // Reads the device, where that is allowed, and gives up when it does not answer.
    static std::optional<DeviceContent> fromDevice(const QString& device);

    // What udev read, with the same library, when the device came. Costs nothing, but may be a moment behind.
    static std::optional<DeviceContent> fromUdev(const QString& number, const QString& root = {});

    bool operator==(const DeviceContent&) const = default;
};

// One vocabulary for file systems, whatever the kernel, libblkid and FUSE call them.
QString ourFileSystemName(const QString& name);
