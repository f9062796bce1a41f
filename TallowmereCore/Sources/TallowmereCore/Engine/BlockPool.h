#pragma once

#include <condition_variable>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "Files/RawIO.h"

// A piece of a file in memory, shared by everybody who still has to write or hash it. It goes back to its
// pool with the last of them.
struct Block {
    RawIO::Buffer bytes;  // aligned for direct transfers
    size_t capacity = 0;
    size_t count = 0;  // valid bytes
};
using BlockPtr = std::shared_ptr<Block>;

// Limits the memory of everything that is read but not yet written or hashed.
class BlockPool : public std::enable_shared_from_this<BlockPool> {
public:
    // Room for `count` blocks of the full size, or for more smaller ones.
    BlockPool(size_t count, size_t blockSize);

    // Waits until there is room; throws TMError::cancelled when `stop` says so.
    BlockPtr take(size_t size, const std::function<bool()>& stop);

    // A hanging device has the block in its hands. Its room is given to others; its memory must stay.
    void writeOff(const BlockPtr& block);

    size_t blockSize() const { return fullSize; }

private:
    void giveBack(std::unique_ptr<Block> block);

    const size_t fullSize;
    const size_t room;
    std::mutex lock;  // guards what follows
    std::condition_variable freed;
    size_t used = 0;
    // Used again, because mapping fresh memory costs as much as reading a card.
    std::map<size_t, std::vector<RawIO::Buffer>> spare;  // by capacity
    size_t spareSize = 0;
};
