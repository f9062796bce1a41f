#pragma once

#include "Platform/DeviceTree.h"
#include "Platform/Disks.h"

// Looks at disks through the files of the kernel and of udev.
class LinuxDisks : public Disks {
public:
    QList<DiskInfo> all() override;
    std::optional<DiskInfo> describe(const QString& name) override;
    quint64 medium(const QString& name) override;
    QList<QVariantMap> properties(const QString& name) override;

private:
    const DeviceTree tree;
};
