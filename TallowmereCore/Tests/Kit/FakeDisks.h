#pragma once

#include "Platform/Disks.h"

// Disks that a test makes up. They stand in for the system's while the object lives:
//
//     FakeDisks disks;
//     disks.add({.name = "sdb1", .wholeDisk = "sdb", .physicalDisks = {"sdb"}, .volumeName = "A001"});
//     Disks::current()->mount("sdb1", true, 10s);  // now at "/media/A001"
//
// Whoever watches is told of every change, on the thread that makes it.
class FakeDisks {
public:
    FakeDisks();
    ~FakeDisks();

    void add(const DiskInfo& info);  // replaces an earlier one of that name
    void remove(const QString& name);
    void setProperties(const QString& name, const QList<QVariantMap>& properties);
    void setHealth(const QString& disk, SMARTStatus status);

    // A volume comes that the desktop leaves to us. It is mounted when the watcher has nothing against it.
    void offer(DiskInfo info);

    // Actions on a disk fail with this reason; none lets them succeed again.
    void setFailure(const QString& name, const Disks::Failure& failure);

    // Questions about this disk, and actions on it, get no answer while the object lives or until answer() is
    // called.
    void hang(const QString& name);
    void answer();

    int questions() const;        // how often a disk was described
    QStringList actions() const;  // such as "mount sdb1", "mount read-only sdb1", "unmount sdb", "hold cards"

private:
    class Layer;
    const std::shared_ptr<Layer> layer;
};
