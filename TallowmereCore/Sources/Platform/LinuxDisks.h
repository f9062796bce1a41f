/*
 * Declares the disk access for Linux behind the Disks interface. The public operations work under
 * a Limit, while the private overloads of mount and unmount take a UDisks object instead, so that
 * several steps can share one. Of the members declared here, only the card descriptor can change
 * after construction, which is why the lock guards nothing else.
 */
#pragma once

#include <mutex>

#include "Platform/DeviceTree.h"
#include "Platform/Disks.h"
#include "Platform/UDisks.h"

// Looks at disks through the files of the kernel and of udev, and acts on them through UDisks2.
class LinuxDisks : public Disks {
public:
    LinuxDisks() = default;
    ~LinuxDisks() override;

    QList<DiskInfo> all() override;
    std::optional<DiskInfo> describe(const QString& name) override;
    quint64 medium(const QString& name) override;
    QList<QVariantMap> properties(const QString& name) override;

    std::shared_ptr<void> watch(DiskEvents events) override;
    void holdCards(bool on) override;

    Failure mount(const QString& name, bool readOnly, Limit limit) override;
    Failure unmount(const QString& name, Limit limit) override;
    Failure mountAnew(const QString& name, Limit limit) override;
    // A default argument goes by the static type of the caller's object: a call through Disks
    // takes what Disks declares, not this one, so the two must agree.
    Failure eject(const QString& mountPath, Limit limit, bool switchOff = false) override;
    Failure format(const QString& disk, quint64 medium, DriveFormat::FileSystem fileSystem,
                   const QString& volumeName, Limit limit) override;
    SMARTStatus health(const QString& disk, Limit limit) override;
    int open(const QString& disk, bool write) override;

private:
    QList<DiskInfo> volumes(const QString& name);
    std::optional<QString> systemPath(const QStringList& disks);
    QStringList usersOf(const QString& mountPoint);
    Failure mount(const DiskInfo& volume, bool readOnly, UDisks& udisks);
    Failure unmount(const QString& name, UDisks& udisks);
    Failure unmountAndLock(const QString& disk, UDisks& udisks);
    Failure waitForPrograms(const QString& disk);

    const DeviceTree tree;
    const DeviceTree overview{DeviceTree::Contents::overview};
    std::mutex lock;
    // No open descriptor is ever -1, so it can stand for "none held".
    int cardSign = -1;  // guarded by the lock; open while cards are held
};
