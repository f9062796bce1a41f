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

    // Read from the device where that is allowed, and given up when it does not answer; else, for most users,
    // what udev read when the medium came. Both read it with the same library.
    static DeviceContent of(const QString& device, const QString& number, const QString& root = {});

    static DeviceContent fromUdev(const QByteArray& data);
};

// One vocabulary for file systems, whatever the kernel, libblkid and FUSE call them.
QString ourFileSystemName(const QString& name);
