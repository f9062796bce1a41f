#include "Kit/FakeDisks.h"

#include <condition_variable>

class FakeDisks::Layer : public Disks {
public:
    QList<DiskInfo> all() override {
        const std::lock_guard guard(lock);
        return disks.values();
    }
    std::optional<DiskInfo> describe(const QString& name) override {
        std::unique_lock guard(lock);
        ++questions;
        answered.wait(guard, [&] { return !hanging.contains(name); });
        return disks.contains(name) ? std::optional(disks[name]) : std::nullopt;
    }
    quint64 medium(const QString& name) override {
        const std::lock_guard guard(lock);
        return disks.value(name).medium;
    }
    QList<QVariantMap> properties(const QString& name) override {
        const std::lock_guard guard(lock);
        return devices.value(name);
    }

    std::mutex lock;
    std::condition_variable answered;
    QMap<QString, DiskInfo> disks;
    QMap<QString, QList<QVariantMap>> devices;
    QSet<QString> hanging;
    int questions = 0;
};

FakeDisks::FakeDisks() : layer(std::make_shared<Layer>()) {
    Disks::use(layer);
}

FakeDisks::~FakeDisks() {
    answer();
    Disks::use(nullptr);
}

void FakeDisks::add(const DiskInfo& info) {
    const std::lock_guard guard(layer->lock);
    layer->disks[info.name] = info;
}

void FakeDisks::remove(const QString& name) {
    const std::lock_guard guard(layer->lock);
    layer->disks.remove(name);
}

void FakeDisks::setProperties(const QString& name, const QList<QVariantMap>& properties) {
    const std::lock_guard guard(layer->lock);
    layer->devices[name] = properties;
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
