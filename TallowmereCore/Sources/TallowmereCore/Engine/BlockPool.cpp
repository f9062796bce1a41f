/*
 * Hands out memory blocks within a fixed limit and takes them back by itself when the last user
 * lets go. The count of used bytes makes take wait, and each return wakes the waiting. Returned
 * memory is kept by capacity for the next request.
 */
#include "Engine/BlockPool.h"

#include <bit>

#include "Support/TMError.h"

namespace {

size_t roundedUp(size_t size) {
    return (size + RawIO::alignment - 1) / RawIO::alignment * RawIO::alignment;
}

}  // namespace

BlockPool::BlockPool(size_t count, size_t blockSize)
    : fullSize(roundedUp(std::max<size_t>(blockSize, 1))), room(std::max<size_t>(count, 2) * fullSize) {}

BlockPtr BlockPool::take(size_t size, const std::function<bool()>& stop) {
    // Few different sizes, so that the memory can be used again.
    const size_t capacity = std::clamp(std::bit_ceil(size), RawIO::alignment, fullSize);
    RawIO::Buffer memory;
    {
        std::unique_lock guard(lock);
        // The wait is cut into pieces of 100 ms so that stop is asked even when no block comes
        // back.
        while (used + capacity > room) {
            if (stop()) throw TMError::cancelled();
            freed.wait_for(guard, std::chrono::milliseconds(100));
        }
        used += capacity;
        if (auto& fitting = spare[capacity]; !fitting.empty()) {
            memory = std::move(fitting.back());
            fitting.pop_back();
            spareSize -= capacity;
        }
        if (used + spareSize > room) {
            // Drops only idle memory, to make room for a new size.
            spare.clear();
            spareSize = 0;
        }
    }
    if (!memory) memory = RawIO::alignedBuffer(capacity);
    auto block = std::make_unique<Block>(Block{std::move(memory), capacity, 0});
    // The block keeps its pool alive, so the pool must itself be held by a shared pointer.
    return {block.release(),
            [pool = shared_from_this()](Block* done) { pool->giveBack(std::unique_ptr<Block>(done)); }};
}

void BlockPool::writeOff(const BlockPtr& block) {
    const std::lock_guard guard(lock);
    // With the capacity at zero, giveBack later subtracts nothing and does not keep the memory for
    // others.
    used -= std::exchange(block->capacity, 0);
    freed.notify_all();
}

void BlockPool::giveBack(std::unique_ptr<Block> block) {
    const std::lock_guard guard(lock);
    used -= block->capacity;
    if (block->capacity > 0 && used + spareSize + block->capacity <= room) {
        spareSize += block->capacity;
        spare[block->capacity].push_back(std::move(block->bytes));
    }
    freed.notify_all();
}
