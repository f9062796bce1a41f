#pragma once

#include <QMap>
#include <QSet>
#include <thread>

#include "Platform/Disks.h"

// Compares the system's disks with what it saw before, whenever the kernel or udev says that something
// happened. So nothing is missed, whichever events come late, twice or not at all.
class DiskWatch {
public:
    DiskWatch(std::shared_ptr<Disks> disks, DiskEvents events);
    ~DiskWatch();
    DiskWatch(const DiskWatch&) = delete;
    DiskWatch& operator=(const DiskWatch&) = delete;

private:
    void run();
    void look(bool first);
    void offer(const DiskInfo& disk, bool first);

    const std::shared_ptr<Disks> disks;
    const DiskEvents events;
    QMap<QString, DiskInfo> known;
    QSet<QString> offered;  // volumes for which mayMount is settled
    int stop[2];            // a pipe: closing its second end ends the watch
    std::thread thread;
};
