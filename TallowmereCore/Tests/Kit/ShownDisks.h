#pragma once

#include <QFile>

#include "Platform/DiskWatch.h"
#include "Platform/LinuxDisks.h"

// The system's disks, some of which are shown as other ones, or not at all. What is done to them is real.
class ShownDisks : public LinuxDisks, public std::enable_shared_from_this<ShownDisks> {
public:
    QList<DiskInfo> all() override {
        QList<DiskInfo> shown;
        for (const DiskInfo& disk : LinuxDisks::all())
            if (const auto seen = show(disk)) shown << *seen;
        return shown;
    }
    std::optional<DiskInfo> describe(const QString& name) override {
        const auto disk = LinuxDisks::describe(name);
        return disk ? show(*disk) : std::nullopt;
    }
    std::shared_ptr<void> watch(DiskEvents events) override {
        return std::make_shared<DiskWatch>(shared_from_this(), std::move(events));
    }

protected:
    // See TestDrive::putInto.
    static std::optional<QString> serialOf(const QString& image) {
        QFile file(image + u".serial"_s);
        return file.open(QIODevice::ReadOnly) ? std::optional(QString::fromUtf8(file.readAll()))
                                              : std::nullopt;
    }
    virtual std::optional<DiskInfo> show(DiskInfo disk) = 0;

    // An image as a device on USB, with the serial number that its TestDrive has.
    static DiskInfo asDevice(DiskInfo disk, const QString& name, bool isRemovable) {
        if (disk.imagePath) disk.serial = serialOf(*disk.imagePath);
        disk.imagePath.reset();
        disk.busProtocol = u"USB"_s;
        disk.mediaName = name;
        disk.isRemovable = isRemovable;
        disk.isInternal = false;
        return disk;
    }
};
