/*
 * Reads a file in pooled blocks and hashes it in the same pass. The loop hands on each block,
 * padded with zeros, until the file ends, proves longer than expected or is stopped. Around it,
 * readAndHash takes a turn on the device and feeds the blocks to a hasher. A Device::Use is held
 * just for opening, reading and closing, not while waiting for a free block or handing one on.
 */
#include "Engine/ReadBlocks.h"

#include <cstring>

#include "Engine/BlockHasher.h"

namespace {

constexpr size_t transferUnit = 4096;

}  // namespace

size_t paddedSize(const Block& block) {
    // Rounds up: 5000 bytes give 8192, 4096 stay 4096, and 0 stays 0.
    return (block.count + transferUnit - 1) / transferUnit * transferUnit;
}

quint64 readBlocks(int fd, quint64 size, Device& device, BlockPool& pool, const std::function<bool()>& stop,
                   const std::function<void(const BlockPtr&)>& take) {
    quint64 total = 0;
    for (;;) {
        if (stop()) throw TMError::cancelled();
        // Room for a byte more than should be left, so that the last read also finds the end of the file.
        const quint64 left = size > total ? size - total : 0;
        // With 100 bytes expected it asks for 101, so a read that gives 100 falls short and ends
        // the loop without another read.
        const BlockPtr block = pool.take(size_t(std::min<quint64>(left + 1, pool.blockSize())), stop);
        {
            const Device::Use use(device);
            block->count = RawIO::readFully(fd, block->bytes.get(), block->capacity);
        }
        // An empty file ends here with 0, and take is not called.
        if (block->count == 0) return total;
        // The block must have room for its padded size, not just for the bytes read.
        std::memset(block->bytes.get() + block->count, 0, paddedSize(*block) - block->count);
        total += block->count;
        // What has grown is not what was asked for, and may grow for ever.
        const bool isLast = block->count < block->capacity || total > size;
        take(block);
        if (isLast) return total;
    }
}

ReadFileResult readAndHash(const CopyPlace& place, const QString& relativePath, quint64 size,
                           const QList<HashAlgorithm>& algorithms, BlockPool& pool,
                           const std::function<bool()>& stop, const std::function<void(quint64)>& progress) {
    // A place without a folder must carry the failure that explains it.
    if (!place.folder) throw TMError(*place.failure);
    const bool isLarge = size >= largeFile;
    BlockHasher hasher(algorithms, isLarge);
    ReadFileResult result;
    {
        // The turn ends with this scope, before the hasher is finalized, so the device is not held
        // for the rest of the hashing.
        const Device::Turn turn(std::make_unique<Device::Ticket>(place.device), isLarge, stop);
        RawIO::File file;
        {
            const Device::Use use(*place.device);
            file = RawIO::File(place.folder->openRead(relativePath));
        }
        result.size = readBlocks(file.fd(), size, *place.device, pool, stop, [&](const BlockPtr& block) {
            hasher.push(block);
            if (progress) progress(block->count);
        });
        const Device::Use use(*place.device);
        file.close();
    }
    result.hashes = hasher.finalize();
    return result;
}
