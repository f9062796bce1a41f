#pragma once

#include <QVariantMap>
#include <chrono>
#include <functional>
#include <memory>

#include "Platform/DiskInfo.h"
#include "Support/DriveFormat.h"

// What a drive says about its own health.
enum class SMARTStatus { verified, failing, notSupported, unknown };
RAW_VALUES(SMARTStatus, verified, failing, notSupported, unknown)

// Told on a thread of the watch, which may be kept waiting, but not for a device.
struct DiskEvents {
    std::function<void(const DiskInfo&)> appeared;  // also for every disk that is there when the watch begins
    std::function<void(const DiskInfo&)> changed;  // anything of its description, such as where it is mounted
    std::function<void(const DiskInfo&)> gone;     // as it was last seen

    // A volume came that the desktop leaves to us (see holdCards). True: it is mounted as the desktop would
    // have mounted it. False: it stays unmounted, and the callee mounts it its own way.
    std::function<bool(const DiskInfo&)> mayMount;
};

// Everything about disks that needs the system. Any thread may call; one instance serves the whole process.
//
// Devices are named as in DiskInfo::name. Looking at disks waits for no service. Acting on them does, at most
// for the time limit, and gives nothing on success or else the reason for people, in the words of the system.
// What was begun may still succeed after the limit. The main thread does neither.
class Disks {
public:
    using Failure = std::optional<QString>;
    using Limit = std::chrono::duration<double>;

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

    // Watches until the result is let go, which no event may do.
    virtual std::shared_ptr<void> watch(DiskEvents events) = 0;

    // While on, the desktop mounts no camera cards by itself. Ends with the process.
    virtual void holdCards(bool on) = 0;

    // A whole disk stands for all its volumes. A volume that is mounted already is not mounted again.
    virtual Failure mount(const QString& name, bool readOnly, Limit limit) = 0;
    virtual Failure unmount(const QString& name, Limit limit) = 0;

    // Unmounts every volume of the drive that is mounted here, so that it may be unplugged, and switches it
    // off where it can be. The reason for a refusal names the programs that use the drive.
    virtual Failure eject(const QString& mountPath, Limit limit) = 0;

    // Erases a whole disk and puts one volume on it, which is mounted.
    virtual Failure format(const QString& disk, DriveFormat::FileSystem fileSystem, const QString& volumeName,
                           Limit limit) = 0;

    virtual SMARTStatus health(const QString& disk, Limit limit) = 0;

    // An open descriptor of the device itself, after asking the user for an administrator's consent where
    // that is needed. For writing, nobody else may use the device. Throws TMError::io.
    virtual int open(const QString& disk, bool write) = 0;
};
