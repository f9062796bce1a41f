#pragma once

#include <QHash>
#include <chrono>
#include <mutex>

#include "Platform/DiskInfo.h"
#include "Support/TimedProbe.h"

// Descriptions of disks, remembered for a moment: a listing asks for the same disk again and again.
class DiskCache {
public:
    struct Times {
        std::chrono::duration<double> answer{8};   // how long a disk may take to answer
        std::chrono::duration<double> fresh{5};    // how long its description holds
        std::chrono::duration<double> stuck{300};  // how long it is not asked again when it did not answer
    };
    DiskCache() = default;
    explicit DiskCache(const Times& times) : times(times) {}

    // What was known of a disk stays while it does not answer.
    std::optional<DiskInfo> info(const QString& device);
    void forget(const QString& device);  // a whole disk with its partitions

private:
    struct Entry {
        std::chrono::steady_clock::time_point moment;
        quint64 medium;  // another card in the same reader is another disk
        DiskInfo info;
    };
    const Times times;
    TimedProbe<std::optional<DiskInfo>> disks{times.stuck};  // nothing in the answer: the disk is gone
    std::mutex lock;
    QHash<QString, Entry> entries;  // guarded by the lock, which is not held while a disk is asked
};

// What the system knows about a device, by its name without "/dev/".
namespace DiskUtil {

std::optional<DiskInfo> info(const QString& device);

// Call after changing a disk, so that the next question sees the change.
void forget(const QString& device);

// By the name alone: "sdb1" is on "sdb", "nvme0n1p2" on "nvme0n1", "disk4s1" on "disk4".
QString wholeDisk(const QString& device);

}  // namespace DiskUtil
