#pragma once

#include <QString>
#include <atomic>
#include <thread>

// Loop devices only get the partitions that somebody adds. For real disks, the kernel reads the table itself:
// this does it for a disk that is being formatted, as long as the object lives.
class PartitionReader {
public:
    PartitionReader(const QString& disk, const QString& image);  // "/dev/loop3"
    ~PartitionReader();
    PartitionReader(const PartitionReader&) = delete;
    PartitionReader& operator=(const PartitionReader&) = delete;

private:
    std::atomic<bool> isOver = false;
    std::thread thread;
};
