/*
 * Opens a whole disk for direct transfers, learns its sector size and count, and moves sectors
 * between it and aligned memory. read() and write() go through transfer(), which checks the range
 * and repeats until everything is moved. A write also marks the disk as changed, so that close()
 * has the partition table read again.
 */
#include "Platform/RawDisk.h"

#include <linux/fs.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <memory>

#include "Platform/Disks.h"
#include "Platform/FileIO.h"
#include "Support/TMError.h"

namespace {

constexpr size_t alignment = 4096;  // of memory for direct transfers

using Buffer = std::unique_ptr<char, decltype(&free)>;

Buffer buffer(qint64 size) {
    // aligned_alloc wants a multiple of the alignment: 512 becomes 4096, 4097 becomes 8192. A size
    // of 0 gets 4096 as well.
    const size_t whole = (size_t(size) + alignment - 1) / alignment * alignment;
    return {static_cast<char*>(aligned_alloc(alignment, std::max(whole, alignment))), &free};
}

}  // namespace

RawDisk::RawDisk(const QString& disk, bool write) : device(Disks::current()->open(disk, write)) {
    int size = 0;
    quint64 bytes = 0;
    if (ioctl(device, BLKSSZGET, &size) != 0 || ioctl(device, BLKGETSIZE64, &bytes) != 0 || size <= 0) {
        // No destructor runs when a constructor throws, so the device is closed here; errno is
        // taken first because close() may change it.
        const int reason = errno;
        ::close(device);
        throw TMError::io(u"size"_s, reason);
    }
    bytesPerSector = size;
    sectors = bytes / quint64(size);
    FileIO::setDirect(device, true);
}

RawDisk::~RawDisk() {
    try {
        close();
    } catch (const TMError&) {
        // Whoever needs to know closes it himself.
    }
}

void RawDisk::close() {
    if (device < 0) return;
    const int error = isChanged && ioctl(device, BLKRRPART) != 0 ? errno : 0;
    ::close(device);
    // Set before the throw, so that a second call, such as the destructor's, does nothing.
    device = -1;
    // For users who may not ask for this, udev does it now. Some disk images have no partitions (EINVAL).
    if (error != 0 && error != EACCES && error != EPERM && error != EINVAL)
        throw TMError::io(u"read the partition table"_s, error);
}

QByteArray RawDisk::read(quint64 sector, qint64 count) {
    const qint64 size = std::max<qint64>(count, 0) * bytesPerSector;
    const Buffer memory = buffer(size);
    transfer("read", pread, sector, memory.get(), size);
    return {memory.get(), size};
}

void RawDisk::write(quint64 sector, const QByteArray& data) {
    if (data.size() % bytesPerSector != 0) throw TMError::io(u"write"_s, EINVAL);
    const Buffer memory = buffer(data.size());
    memcpy(memory.get(), data.constData(), size_t(data.size()));
    // Set before the transfer, as even one that fails may have changed some sectors.
    isChanged = true;
    transfer("write", pwrite, sector, memory.get(), data.size());
    if (fsync(device) != 0) throw TMError::io(u"write"_s, errno);
}

template <class Call>
void RawDisk::transfer(const char* operation, Call call, quint64 sector, char* data, qint64 size) {
    const quint64 count = quint64(size / bytesPerSector);
    // Once sector <= sectors is known, the subtraction can't wrap, whereas sector + count could.
    // Of 1000 sectors, 20 from 990 on are refused: only 10 are left.
    if (sector > sectors || count > sectors - sector) throw TMError::io(QLatin1String(operation), ENXIO);
    for (qint64 done = 0; done < size;) {
        const auto moved =
            call(device, data + done, size_t(size - done), off_t(sector) * bytesPerSector + done);
        if (moved < 0 && errno == EINTR) continue;
        // Moving nothing is an error too, or the loop would never end.
        if (moved <= 0) throw TMError::io(QLatin1String(operation), moved < 0 ? errno : EIO);
        done += moved;
    }
}
