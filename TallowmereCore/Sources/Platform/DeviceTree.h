#pragma once

#include <QVariantMap>

#include "Platform/DeviceContent.h"
#include "Platform/DiskInfo.h"

// Disks as the kernel's and udev's own files describe them.
class DeviceTree {
public:
    // What lies on a device comes from udev's notes, or from the device itself for those who may read it.
    // That is always true, but takes longer, and up to 3 s when the device does not answer. An overview takes
    // udev's notes and leaves out DiskInfo::diskID, for which a device may keep us waiting.
    enum class Contents { fromDevices, fromUdev, overview };

    explicit DeviceTree(Contents contents = Contents::fromDevices) : contents(contents) {}
    // Tests bring a tree of their own, with "sys" and "run" below its root.
    explicit DeviceTree(QString root) : root(std::move(root)) {}

    // Everything that holds a medium: whole disks, partitions, volume groups, disk images.
    QStringList names() const;
    // The last one first: logical partitions are numbered anew when one before them goes.
    QStringList partitions(const QString& disk) const;

    // Everything but where it is mounted. None also when the disk does not tell who it is: it would be taken
    // for another one.
    std::optional<DiskInfo> describe(const QString& name) const;

    quint64 medium(const QString& name) const;  // see DiskInfo
    bool isWriteProtected(const QString& disk) const;

    // The properties of a disk and of the devices that it is attached to, nearest first. Those of a USB
    // device are "USB Vendor Name", "USB Product Name", "USB Serial Number", "bcdUSB" and "UsbLinkSpeed" in
    // bits per second. A device that does not answer tells none of its texts.
    QList<QVariantMap> properties(const QString& name) const;

    // The kernel's name for a device number such as "8:17"; empty without such a device.
    QString nameOf(const QString& number) const;

    // By the name alone: "sdb1" is on "sdb", "nvme0n1p2" on "nvme0n1", "disk4s1" on "disk4".
    static QString diskOf(const QString& device);

private:
    QString folder(const QString& name) const;
    DeviceContent content(const QString& name) const;
    QStringList physicalDisks(const QString& name) const;
    std::optional<QString> diskID(const QString& disk, const DeviceContent& written) const;
    std::optional<QString> volumeUUID(const QString& name, const DeviceContent& written) const;

    const Contents contents = Contents::fromUdev;
    const QString root;
};
