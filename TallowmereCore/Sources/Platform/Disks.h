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
    std::function<void()> begun;  // all that was there has appeared; whatever appears from now on is new
    std::function<void(const DiskInfo&)> changed;  // anything of its description, such as where it is mounted
    std::function<void(const DiskInfo&)> gone;     // as it was last seen

    // A volume came that the desktop leaves to us (see holdCards). True: it is mounted as the desktop would
    // have mounted it. False: it stays unmounted, and the callee mounts it its own way. Also asked once the
    // watch has begun, for what nobody has mounted yet.
    std::function<bool(const DiskInfo&)> mayMount;
    // That mount failed, for this reason. It is tried again while the volume is there and unmounted.
    std::function<void(const DiskInfo&, const QString&)> notMounted;
};

// Everything about disks that needs the system. Any thread may call; one instance serves the whole process.
//
// Devices are named as in DiskInfo::name. Looking at disks waits for no service. Acting on them does, at most
// for the time limit, and gives nothing on success or else the reason for people, in the words of the system.
// What was begun may still succeed after the limit. The main thread does neither.
//
// Before anything is unmounted, everybody who only reads there is asked to let go: see DriveReader.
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

    // Whether this very volume is mounted there, and its drive is still connected: one that was pulled out
    // leaves its folder, and maybe its mount. One that could not write something has to be mounted anew first
    // (FailedMounts). Without a UUID, whatever is mounted there counts.
    bool isMounted(const QString& mountPath, const std::optional<QString>& volumeUUID);

    // Watches until the result is let go, which no event may do.
    virtual std::shared_ptr<void> watch(DiskEvents events) = 0;

    // While on, the desktop mounts no camera cards by itself. Ends with the process.
    virtual void holdCards(bool on) = 0;

    // A whole disk stands for all its volumes. A volume that is mounted already is not mounted again.
    // Mounting read-only writes nothing at all.
    virtual Failure mount(const QString& name, bool readOnly, Limit limit) = 0;
    virtual Failure unmount(const QString& name, Limit limit) = 0;

    // Unmounts a volume and mounts it so that it can be written to. Nobody is asked for a password: this is
    // tried again and again.
    virtual Failure mountAnew(const QString& name, Limit limit);

    // Unmounts every volume of the drive that is mounted here, so that it may be unplugged. A drive can be
    // switched off as well, which parks its heads; a card's reader shall stay on for the next card. The
    // reason for a refusal names who uses the drive.
    virtual Failure eject(const QString& mountPath, Limit limit, bool switchOff = false) = 0;

    static bool canMake(DriveFormat::FileSystem fileSystem);

    // Erases a whole disk and puts one volume on it, which is mounted. Only the medium that the caller has
    // checked is erased, and never a disk that the system itself uses. The volume gets a plainer name where
    // the system does not take this one.
    virtual Failure format(const QString& disk, quint64 medium, DriveFormat::FileSystem fileSystem,
                           const QString& volumeName, Limit limit) = 0;

    virtual SMARTStatus health(const QString& disk, Limit limit) = 0;

    // An open descriptor of the device itself, after asking the user for an administrator's consent where
    // that is needed. For writing, nobody else may use the device. Throws TMError::io, with EACCES when the
    // user does not consent, or else the reason in the words of the system.
    virtual int open(const QString& disk, bool write) = 0;
};
