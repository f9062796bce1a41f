#include "Platform/Disks.h"

#include <mutex>

#include "Platform/LinuxDisks.h"

namespace {

std::mutex lock;
std::shared_ptr<Disks> inUse;  // guarded by the lock

}  // namespace

std::shared_ptr<Disks> Disks::current() {
    const std::lock_guard guard(lock);
    if (!inUse) inUse = std::make_shared<LinuxDisks>();
    return inUse;
}

void Disks::use(std::shared_ptr<Disks> disks) {
    const std::lock_guard guard(lock);
    inUse = std::move(disks);
}

QList<DiskInfo> Disks::on(const QString& disk) {
    QList<DiskInfo> found = all();
    found.removeIf(
        [&](const DiskInfo& info) { return info.name == disk || !info.physicalDisks.contains(disk); });
    return found;
}
