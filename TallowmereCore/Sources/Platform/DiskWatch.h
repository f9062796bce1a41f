#pragma once

#include <QMap>
#include <QSet>
#include <future>
#include <thread>

#include "Platform/Disks.h"

// Compares the system's disks with what it saw before, whenever the kernel or udev says that something
// happened. So nothing is missed, whichever events come late, twice or not at all.
class DiskWatch {
public:
    DiskWatch(std::shared_ptr<Disks> disks, DiskEvents events,
              std::chrono::milliseconds retryAfter = std::chrono::seconds(10));
    ~DiskWatch();
    DiskWatch(const DiskWatch&) = delete;
    DiskWatch& operator=(const DiskWatch&) = delete;

private:
    void run();
    void look(bool first);
    void offer(const DiskInfo& disk);
    void mountOurs();

    const std::shared_ptr<Disks> disks;
    const DiskEvents events;
    const std::chrono::milliseconds retryAfter;
    QMap<QString, DiskInfo> known;
    QSet<QString> offered;  // volumes for which mayMount is settled

    // Volumes that we are to mount, until they are mounted or gone.
    struct Attempt {
        std::shared_future<Disks::Failure> result;  // of the one under way
        std::chrono::steady_clock::time_point next;
    };
    QMap<QString, Attempt> ours;
    int stop[2];  // a pipe: closing its second end ends the watch
    std::thread thread;
};
