#pragma once

#include <QDBusMessage>

#include "Platform/Disks.h"

// What UDisks2 does with one device at a time. All calls of one object share its time limit.
class UDisks {
public:
    using Failure = Disks::Failure;

    explicit UDisks(Disks::Limit limit);

    Failure mount(const QString& device, bool readOnly);
    Failure unmount(const QString& device);

    // A new partition table with one exFAT volume, mounted.
    Failure formatExFAT(const QString& disk, const QString& volumeName);

    // Closes an encrypted volume, and parks and switches off a drive, or detaches a disk image: each where it
    // can be.
    void lock(const QString& device);
    void switchOff(const QString& disk);

    SMARTStatus health(const QString& disk);

    // A descriptor of the device itself, or -1. Asks for an administrator's consent.
    int open(const QString& disk, bool write);

private:
    QDBusMessage call(const QString& object, const char* interface, const char* method,
                      const QVariantList& arguments);
    // UDisks2 learns of a new volume a little later than we may do.
    QDBusMessage callOnceKnown(const QString& object, const char* interface, const char* method,
                               const QVariantList& arguments);
    QVariantMap properties(const QString& object, const char* interface);
    std::optional<QString> drive(const QString& disk);  // its object, if it has one

    const std::chrono::steady_clock::time_point deadline;
};
