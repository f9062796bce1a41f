#pragma once

#include <QString>
#include <optional>

// What is written on a disk or partition.
struct DeviceContent {
    std::optional<QString> tableID;     // the id of its partition table
    std::optional<QString> fileSystem;  // in our own names, see ourFileSystemName
    std::optional<QString> label;
    std::optional<QString> id;  // as the file system notes it: "1A2B-3C4D", "0c5f…-…"
    bool leftToUs = false;      // the desktop does not mount it by itself while we run

    // Taken from what udev found out when the device appeared. Without udev the device itself is read, where
    // that is allowed, and given up when it does not answer.
    static DeviceContent of(const QString& device, const QString& number, const QString& root = {});

    static DeviceContent fromUdev(const QByteArray& data);
};

// One vocabulary for file systems, whatever the kernel, libblkid and FUSE call them.
QString ourFileSystemName(const QString& name);
