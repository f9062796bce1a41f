#include "Volumes/DiskUtil.h"

#include "Platform/DeviceTree.h"
#include "Platform/Disks.h"
#include "Support/TimedCall.h"

std::optional<DiskInfo> DiskCache::info(const QString& device) {
    const auto disks = Disks::current();
    const quint64 medium = disks->medium(device);
    {
        const std::lock_guard guard(lock);
        if (const auto entry = entries.constFind(device); entry != entries.constEnd()) {
            const auto age = std::chrono::steady_clock::now() - entry->moment;
            if (entry->medium == medium && age < (entry->info ? times.fresh : times.stuck))
                return entry->info;
        }
    }
    const auto answer = callWithin(times.answer, [disks, device] { return disks->describe(device); });
    const bool isKnown = answer && *answer;
    const std::lock_guard guard(lock);
    if (isKnown || !answer) {
        entries[device] = {std::chrono::steady_clock::now(), medium, answer.value_or(std::nullopt)};
    } else {
        entries.remove(device);
    }
    return answer.value_or(std::nullopt);
}

void DiskCache::forget(const QString& device) {
    const std::lock_guard guard(lock);
    entries.remove(device);
}

namespace {

DiskCache& cache() {
    static DiskCache cache;
    return cache;
}

}  // namespace

std::optional<DiskInfo> DiskUtil::info(const QString& device) {
    return cache().info(device);
}

void DiskUtil::forget(const QString& device) {
    cache().forget(device);
}

QString DiskUtil::wholeDisk(const QString& device) {
    return DeviceTree::diskOf(device);
}
