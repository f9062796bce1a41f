/*
 * Plays the system's disks from maps in memory that a test fills, and records what is asked of
 * them. While the object lives, its layer is the current Disks. put() and remove() alter the disks
 * under one lock and tell the watchers after letting go of it. Actions such as mount() share
 * act(), which records them, waits while the disk hangs, and then fails or changes a copy that
 * goes back through put().
 */
#include "Kit/FakeDisks.h"

#include <fcntl.h>

#include <cerrno>
#include <condition_variable>

#include "Platform/DriveReader.h"
#include "Support/TMError.h"

class FakeDisks::Layer : public Disks {
public:
    QList<DiskInfo> all() override {
        const std::lock_guard guard(lock);
        return disks.values();
    }
    std::optional<DiskInfo> describe(const QString& name) override {
        std::unique_lock guard(lock);
        // Counted before the wait, so a question that hangs is in the count as well. Actions do
        // not count.
        ++questions;
        return find(guard, name);
    }
    quint64 medium(const QString& name) override {
        const std::lock_guard guard(lock);
        return disks.value(name).medium;
    }
    QList<QVariantMap> properties(const QString& name) override {
        const std::lock_guard guard(lock);
        return devices.value(name);
    }

    // The caller owns the watch: the layer keeps only a weak pointer, so dropping the returned one
    // ends the messages.
    std::shared_ptr<void> watch(DiskEvents events) override {
        const auto watch = std::make_shared<DiskEvents>(std::move(events));
        {
            const std::lock_guard guard(lock);
            watches << watch;
        }
        // Registering comes before this replay, so a disk that another thread adds in between is
        // not missed, though it may be told twice. No lock is held here, as a handler may ask the
        // layer again.
        for (const DiskInfo& disk : all())
            if (watch->appeared) watch->appeared(disk);
        if (watch->begun) watch->begun();
        return watch;
    }
    void holdCards(bool on) override {
        const std::lock_guard guard(lock);
        actions << (on ? "hold cards" : "release cards");
    }

    // A volume without a name is mounted under its device name: "sdb1" goes to /media/sdb1.
    Failure mount(const QString& name, bool readOnly, Limit) override {
        return act((readOnly ? "mount read-only " : "mount ") + name, name, [readOnly](DiskInfo& volume) {
            volume.mountPath = "/media/" + volume.volumeName.value_or(volume.name);
            volume.isMountedReadOnly = readOnly;
        });
    }
    Failure unmount(const QString& name, Limit) override {
        // This runs before the action starts, so also when the action then hangs or fails.
        for (const DiskInfo& disk : all())
            if (disk.name == name && disk.mountPath) DriveReader::sendAway({*disk.mountPath});
        return act("unmount " + name, name, [](DiskInfo& volume) { volume.mountPath.reset(); });
    }
    Failure eject(const QString& mountPath, Limit, bool) override {
        DriveReader::sendAway({mountPath});
        // Stays empty if nothing is mounted there; act() then still records the action and gives
        // "no such disk".
        QString name;
        for (const DiskInfo& disk : all())
            if (disk.mountPath == mountPath) name = disk.name;
        return act("eject " + mountPath, name, [](DiskInfo& volume) { volume.mountPath.reset(); });
    }
    Failure format(const QString& disk, quint64, DriveFormat::FileSystem fileSystem,
                   const QString& volumeName, Limit) override {
        // Nothing changes in the disk itself, but put() still tells the watchers that it changed.
        return act("format " + disk + ' ' + rawValue(fileSystem) + ' ' + volumeName, disk, [](DiskInfo&) {});
    }
    SMARTStatus health(const QString& disk, Limit) override {
        const std::lock_guard guard(lock);
        return healths.value(disk, SMARTStatus::unknown);
    }
    int open(const QString& disk, bool) override { throw TMError::io("open /dev/" + disk, ENODEV); }

    std::optional<DiskInfo> find(std::unique_lock<std::mutex>& guard, const QString& name) {
        // The wait lets go of the lock, so answer() and other callers get through meanwhile.
        answered.wait(guard, [&] { return !hanging.contains(name); });
        return disks.contains(name) ? std::optional(disks[name]) : std::nullopt;
    }

    Failure act(const QString& action, const QString& name, const std::function<void(DiskInfo&)>& change) {
        std::unique_lock guard(lock);
        // Recorded before the wait and before any failure, so actions() also shows what hangs or
        // went wrong.
        actions << action;
        auto disk = find(guard, name);
        if (failures.contains(name)) return failures[name];
        if (!disk) return "no such disk";
        change(*disk);
        // put() takes the same lock, which is not recursive: holding it here would lock up the
        // thread.
        guard.unlock();
        put(*disk);
        return std::nullopt;
    }

    void put(const DiskInfo& disk) {
        std::unique_lock guard(lock);
        const bool isNew = !disks.contains(disk.name);
        disks[disk.name] = disk;
        guard.unlock();
        tell(isNew ? &DiskEvents::appeared : &DiskEvents::changed, disk);
    }

    void tell(std::function<void(const DiskInfo&)> DiskEvents::*event, const DiskInfo& disk) {
        for (const auto& watch : current())
            if ((*watch).*event) ((*watch).*event)(disk);
    }

    // Gives owning pointers, so a watch that is dropped while it is being told lives on until that
    // is over.
    QList<std::shared_ptr<DiskEvents>> current() {
        const std::lock_guard guard(lock);
        QList<std::shared_ptr<DiskEvents>> current;
        for (const auto& watch : watches)
            if (const auto alive = watch.lock()) current << alive;
        return current;
    }

    std::mutex lock;
    std::condition_variable answered;
    QMap<QString, DiskInfo> disks;
    QMap<QString, QList<QVariantMap>> devices;
    QMap<QString, SMARTStatus> healths;
    QMap<QString, QString> failures;
    QList<std::weak_ptr<DiskEvents>> watches;
    QSet<QString> hanging;
    QStringList actions;
    int questions = 0;
};

FakeDisks::FakeDisks() : layer(std::make_shared<Layer>()) {
    Disks::use(layer);
}

FakeDisks::~FakeDisks() {
    // Whoever still hangs in the layer is let go first; otherwise that thread would wait on.
    answer();
    Disks::use(nullptr);
}

void FakeDisks::add(const DiskInfo& info) {
    layer->put(info);
}

void FakeDisks::remove(const QString& name) {
    std::unique_lock guard(layer->lock);
    const DiskInfo disk = layer->disks.take(name);
    guard.unlock();
    layer->tell(&DiskEvents::gone, disk);
}

void FakeDisks::setProperties(const QString& name, const QList<QVariantMap>& properties) {
    const std::lock_guard guard(layer->lock);
    layer->devices[name] = properties;
}

void FakeDisks::setHealth(const QString& disk, SMARTStatus status) {
    const std::lock_guard guard(layer->lock);
    layer->healths[disk] = status;
}

void FakeDisks::offer(DiskInfo info) {
    info.leftToUs = true;
    layer->put(info);
    // Each watcher that agrees mounts it, and one without mayMount leaves it as it is.
    for (const auto& watch : layer->current())
        if (watch->mayMount && watch->mayMount(info)) layer->mount(info.name, false, {});
}

void FakeDisks::setFailure(const QString& name, const Disks::Failure& failure) {
    const std::lock_guard guard(layer->lock);
    if (failure)
        layer->failures[name] = *failure;
    else
        layer->failures.remove(name);
}

void FakeDisks::hang(const QString& name) {
    const std::lock_guard guard(layer->lock);
    layer->hanging << name;
}

void FakeDisks::answer() {
    const std::lock_guard guard(layer->lock);
    layer->hanging.clear();
    layer->answered.notify_all();
}

int FakeDisks::questions() const {
    const std::lock_guard guard(layer->lock);
    return layer->questions;
}

QStringList FakeDisks::actions() const {
    const std::lock_guard guard(layer->lock);
    return layer->actions;
}
