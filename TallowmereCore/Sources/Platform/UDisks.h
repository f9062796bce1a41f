#pragma once

#include <QDBusMessage>

#include "Platform/Disks.h"
#include "Support/LText.h"

// What UDisks2 does with one device at a time. All calls of one object share its time limit.
class UDisks {
public:
    using Failure = Disks::Failure;

    // What works on a disk that was checked gives the reason why it is not there any longer. It is asked
    // before every step: the kernel gives the name of a disk that was pulled out to the next one.
    using Check = std::function<Failure()>;

    explicit UDisks(Disks::Limit limit, Check whatChanged = {});

    bool mayAskUser = true;  // for a password, to mount and unmount

    static LText stillInUse();

    Failure mount(const QString& device, const QString& options);  // "ro", separated by commas
    Failure unmount(const QString& device);

    // Leaves nothing that could be mounted, where that can be done. Fails only when it may not.
    Failure wipe(const QString& volume);
    Failure erase(const QString& disk);  // leaves an empty partition table
    // One volume on all of an erased disk, mounted. It gets the first of these names that is accepted.
    Failure makeExFAT(const QString& disk, const QStringList& names);

    // Closes an encrypted volume. Gives a card out of its reader, detaches a disk image, and switches a drive
    // off if it is told to. Each where it can be.
    void lock(const QString& device);
    void release(const QString& disk, bool switchOff);

    SMARTStatus health(const QString& disk);

    // A descriptor of the device itself. Asks for an administrator's consent. Throws as Disks::open does.
    int open(const QString& disk, bool write);

private:
    Failure changed() const;
    QVariantMap options() const;
    QDBusMessage call(const QString& object, const char* interface, const char* method,
                      const QVariantList& arguments);
    // UDisks2 learns of a new volume a little later than we may do.
    QDBusMessage callOnceKnown(const QString& object, const char* interface, const char* method,
                               const QVariantList& arguments);
    QVariantMap properties(const QString& object, const char* interface);
    Failure removePartitions(const QString& disk);
    std::optional<QString> drive(const QString& disk);  // its object, if it has one

    const std::chrono::steady_clock::time_point deadline;
    const Check whatChanged;
};
