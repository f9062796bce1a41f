/*
 * Presents the loop devices of this process as USB drives and card readers by taking the place of
 * the process-wide disk layer. The outer object installs its Layer when it is made and takes it
 * out when it is destroyed. In between, the Layer filters what is listed and either passes
 * mounting on to LinuxDisks or runs the mount tools itself. Three atomic flags, set through the
 * outer class, switch this behaviour even while other threads are at work.
 */
#include "Kit/UsbDisks.h"

#include <QFile>
#include <atomic>
#include <mutex>

#include "Kit/Command.h"
#include "Kit/LoopDevice.h"
#include "Kit/ShownDisks.h"
#include "Platform/DeviceTree.h"
#include "Platform/DriveReader.h"
#include "Platform/Mounts.h"

class UsbDisks::Layer : public ShownDisks {
public:
    QList<DiskInfo> all() override {
        QList<DiskInfo> ours;
        // For loop3 this asks about loop3 and loop3p1, its first partition. Further partitions are
        // not listed.
        for (const QString& disk : LoopDevice::attached())
            for (const QString& name : {disk, disk + u"p1"_s})
                if (const auto shown = describe(name)) ours << *shown;
        return ours;
    }
    std::optional<DiskInfo> describe(const QString& name) override {
        // Not the system's other disks: there can be many, and those of other tests may hang.
        const bool isOurs = LoopDevice::attached().contains(DeviceTree::diskOf(name));
        const auto shown = isOurs ? ShownDisks::describe(name) : std::nullopt;
        return shown && shown->size > 0 ? shown : std::nullopt;  // else its image has gone
    }
    Failure mount(const QString& name, bool readOnly, Limit limit) override {
        // Comes before the choice of path, so the refusal works with and without the service.
        if (readOnly && refusesReadOnly) return u"refused"_s;
        if (!leavesOutService) return LinuxDisks::mount(name, readOnly, limit);
        // The mount point is copied under the lock, and the slow mount runs after the lock is
        // released. The place is known only if unmount met this device earlier; otherwise the
        // mount fails as unknown.
        const QString place = [&] {
            const std::lock_guard guard(placesLock);
            return places.value(name);
        }();
        if (place.isEmpty()) return u"unknown"_s;
        return tried([&] {
            runTool(u"mount.exfat-fuse"_s, {u"-o"_s, readOnly ? u"ro"_s : u"rw"_s, u"/dev/"_s + name, place});
        });
    }
    Failure unmount(const QString& name, Limit limit) override {
        if (!leavesOutService) return LinuxDisks::unmount(name, limit);
        for (const Mount& mount : Mounts::all()) {
            if (!mount.source.startsWith(u"/dev/"_s + name)) continue;
            {
                const std::lock_guard guard(placesLock);
                // Noted before unmounting, since afterwards the list of mounts no longer tells the
                // place. The key is the last part of the source: /dev/loop3p1 is kept as loop3p1.
                places[mount.source.section(u'/', -1)] = mount.mountPoint;
            }
            if (const auto failure = unmountAt(mount.mountPoint)) return failure;
        }
        return std::nullopt;
    }
    Failure mountAnew(const QString& name, Limit limit) override {
        return leavesOutService ? Disks::mountAnew(name, limit) : LinuxDisks::mountAnew(name, limit);
    }
    Failure eject(const QString& mountPath, Limit limit, bool switchOff) override {
        // Without the service, limit and switchOff have no effect, and the place is not noted for
        // a later mount.
        return leavesOutService ? unmountAt(mountPath) : LinuxDisks::eject(mountPath, limit, switchOff);
    }

    std::atomic<bool> refusesReadOnly = false;
    std::atomic<bool> hidesCards = false;
    std::atomic<bool> leavesOutService = false;

private:
    // Turns an exception into the text of the failure; no value means success.
    static Failure tried(const std::function<void()>& action) {
        try {
            action();
            return std::nullopt;
        } catch (const std::exception& error) {
            return QString::fromUtf8(error.what());
        }
    }
    static Failure unmountAt(const QString& path) {
        DriveReader::sendAway({path});
        return tried([&] { runTool(u"umount"_s, {path}); });
    }

    std::optional<DiskInfo> show(DiskInfo disk) override {
        // The kernel gives the path of the image with a newline behind it, hence the trimming. The
        // serial number is decided on first, so drives stay visible while cards are hidden.
        QFile image(u"/sys/block/%1/loop/backing_file"_s.arg(disk.wholeDisk));
        if (image.open(QIODevice::ReadOnly) && serialOf(QFile::decodeName(image.readAll().trimmed())))
            return asDevice(disk, u"Portable SSD"_s, false);
        const auto volume = DeviceTree().describe(disk.wholeDisk + u"p1"_s);
        if (!volume || volume->fileSystem != u"exfat"_s) return disk;
        if (hidesCards) return std::nullopt;
        return asDevice(disk, u"Card Reader"_s, true);
    }

    std::mutex placesLock;
    QMap<QString, QString> places;  // guarded by the lock: where the disks were mounted, by device
};

UsbDisks::UsbDisks() : layer(std::make_shared<Layer>()) {
    Disks::use(layer);
}

UsbDisks::~UsbDisks() {
    // Does not bring back an earlier layer, so the lifetimes of two such objects must not overlap.
    Disks::use(nullptr);
}

void UsbDisks::refuseReadOnly(bool refuse) {
    layer->refusesReadOnly = refuse;
}

void UsbDisks::leaveOutService() {
    layer->leavesOutService = true;
}

void UsbDisks::hideCards(bool hide) {
    layer->hidesCards = hide;
}
