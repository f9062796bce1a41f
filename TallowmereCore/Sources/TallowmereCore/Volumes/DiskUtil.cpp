/*
 * Answers questions about a device from one cache for the whole process, and asks the system when
 * the entry is too old or belongs to another medium. DiskCache::info takes the lock once to look
 * up and once to store, and asks in between without it.
 */
#include "Volumes/DiskUtil.h"

#include "Platform/DeviceTree.h"
#include "Platform/Disks.h"

std::optional<DiskInfo> DiskCache::info(const QString& device) {
    const auto system = Disks::current();
    const quint64 medium = system->medium(device);
    // Reads the entries, so the caller must hold the lock.
    const auto known = [&](std::chrono::duration<double> age) -> std::optional<DiskInfo> {
        const auto entry = entries.constFind(device);
        if (entry == entries.constEnd() || entry->medium != medium) return std::nullopt;
        return std::chrono::steady_clock::now() - entry->moment < age ? std::optional(entry->info)
                                                                      : std::nullopt;
    };
    {
        const std::lock_guard guard(lock);
        if (const auto info = known(times.fresh)) return info;
    }
    // The key carries the medium, so another card in the same reader is asked about under a key of
    // its own.
    const auto answer = disks.ask(u"%1#%2"_s.arg(device).arg(medium), times.answer,
                                  [system, device] { return std::make_optional(system->describe(device)); });
    const std::lock_guard guard(lock);
    // Without an answer, an older description still serves: one of 10 seconds is past the default
    // 5 for fresh ones but is returned here.
    if (!answer) return known(std::chrono::hours(24));
    if (*answer)
        entries[device] = {std::chrono::steady_clock::now(), medium, **answer};
    else
        entries.remove(device);
    return *answer;
}

void DiskCache::forget(const QString& device) {
    const std::lock_guard guard(lock);
    entries.removeIf([&](const auto& entry) {
        return entry.key() == device || DeviceTree::diskOf(entry.key()) == device;
    });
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
