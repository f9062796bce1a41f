#include "Engine/BlockPool.h"

#include "Support/TMError.h"

namespace {

size_t roundedUp(size_t size) {
    return (size + RawIO::alignment - 1) / RawIO::alignment * RawIO::alignment;
}

}  // namespace

BlockPool::BlockPool(size_t count, size_t blockSize)
    : fullSize(roundedUp(std::max<size_t>(blockSize, 1))), room(std::max<size_t>(count, 2) * fullSize) {}

BlockPtr BlockPool::take(size_t size, const std::function<bool()>& stop) {
    const size_t capacity = std::clamp(roundedUp(size), RawIO::alignment, fullSize);
    RawIO::Buffer memory;
    {
        std::unique_lock guard(lock);
        while (used + capacity > room) {
            if (stop()) throw TMError::cancelled();
            freed.wait_for(guard, std::chrono::milliseconds(100));
        }
        used += capacity;
        if (capacity == fullSize && !spare.empty()) {
            memory = std::move(spare.back());
            spare.pop_back();
        }
        while (!spare.empty() && used + spare.size() * fullSize > room) spare.pop_back();
    }
    if (!memory) memory = RawIO::alignedBuffer(capacity);
    auto block = std::make_unique<Block>(Block{std::move(memory), capacity, 0});
    return {block.release(),
            [pool = shared_from_this()](Block* done) { pool->giveBack(std::unique_ptr<Block>(done)); }};
}

void BlockPool::writeOff(const BlockPtr& block) {
    const std::lock_guard guard(lock);
    used -= std::exchange(block->capacity, 0);
    freed.notify_all();
}

void BlockPool::giveBack(std::unique_ptr<Block> block) {
    const std::lock_guard guard(lock);
    used -= block->capacity;
    if (block->capacity == fullSize && used + (spare.size() + 1) * fullSize <= room)
        spare.push_back(std::move(block->bytes));
    freed.notify_all();
}
