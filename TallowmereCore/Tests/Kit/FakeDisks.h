#pragma once

#include "Platform/Disks.h"

// Disks that a test makes up. They stand in for the system's while the object lives:
//
//     FakeDisks disks;
//     disks.add({.name = "sdb1", .wholeDisk = "sdb", .physicalDisks = {"sdb"}});
class FakeDisks {
public:
    FakeDisks();
    ~FakeDisks();

    void add(const DiskInfo& info);  // replaces an earlier one of that name
    void remove(const QString& name);
    void setProperties(const QString& name, const QList<QVariantMap>& properties);

    // Questions about this disk get no answer while the object lives, or until answer() is called.
    void hang(const QString& name);
    void answer();

    int questions() const;  // how often a disk was described

private:
    class Layer;
    const std::shared_ptr<Layer> layer;
};
