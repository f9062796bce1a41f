#pragma once

#include <QVariantMap>
#include <memory>

#include "Platform/DiskInfo.h"

// Everything about disks that needs the system. Any thread may call; one instance serves the whole process.
// Devices are named as in DiskInfo::name. Looking at disks never waits for a device or a service.
class Disks {
public:
    virtual ~Disks() = default;

    static std::shared_ptr<Disks> current();
    static void use(std::shared_ptr<Disks> disks);  // for tests; null brings the system's back

    // Everything that holds a medium: whole disks, partitions and what is built on them.
    virtual QList<DiskInfo> all() = 0;
    virtual std::optional<DiskInfo> describe(const QString& name) = 0;
    virtual quint64 medium(const QString& name) = 0;  // DiskInfo::medium alone, to see whether it changed

    // See DeviceTree::properties.
    virtual QList<QVariantMap> properties(const QString& name) = 0;

    // Everything that lies on a whole disk: its partitions, and what is built on them.
    QList<DiskInfo> on(const QString& disk);
};
