/*
 * Feeds the blocks of one stream to several hash algorithms. In a long stream each algorithm has a
 * lane with a short queue and a thread that empties it; in a short one the caller's thread does
 * the hashing. All blocks must be pushed before finalize, which lets the lanes run dry and then
 * collects the digests.
 */
#include "Engine/BlockHasher.h"

namespace {

// So that a slow algorithm does not use up everybody's blocks.
constexpr size_t longestQueue = 3;

}  // namespace

BlockHasher::BlockHasher(const QList<HashAlgorithm>& algorithms, bool longStream) : longStream(longStream) {
    for (const HashAlgorithm algorithm : algorithms) {
        auto lane = std::make_unique<Lane>();
        lane->hasher = makeHasher(algorithm);
        lanes.push_back(std::move(lane));
    }
    if (!longStream) return;
    // The thread keeps a reference to its lane, which stays valid because the vector holds
    // pointers.
    for (const auto& lane : lanes) lane->thread = std::thread([&lane = *lane] { lane.run(); });
}

void BlockHasher::push(const BlockPtr& block) {
    for (const auto& lane : lanes) {
        if (longStream)
            lane->push(block);
        else
            lane->hasher->update(block->bytes.get(), block->count);
    }
}

QMap<HashAlgorithm, QString> BlockHasher::finalize() {
    QMap<HashAlgorithm, QString> digests;
    for (const auto& lane : lanes) {
        // Waits until the queue is worked off; only then does the hasher belong to this thread.
        lane->end();
        digests[lane->hasher->algorithm()] = lane->hasher->finalize();
    }
    return digests;
}

BlockHasher::Lane::~Lane() {
    {
        const std::lock_guard guard(lock);
        // Nobody wants the digest any more, so the thread need not hash what is still waiting.
        queue.clear();
    }
    end();
}

void BlockHasher::Lane::push(const BlockPtr& block) {
    std::unique_lock guard(lock);
    changed.wait(guard, [&] { return queue.size() < longestQueue; });
    queue.push_back(block);
    changed.notify_all();
}

void BlockHasher::Lane::end() {
    {
        const std::lock_guard guard(lock);
        ended = true;
        changed.notify_all();
    }
    if (thread.joinable()) thread.join();
}

void BlockHasher::Lane::run() {
    for (;;) {
        BlockPtr block;
        {
            std::unique_lock guard(lock);
            changed.wait(guard, [&] { return ended || !queue.empty(); });
            // Blocks still queued at the end are hashed first.
            if (queue.empty()) return;
            block = std::move(queue.front());
            queue.pop_front();
            changed.notify_all();
        }
        // Outside the lock, so that the next blocks can be queued meanwhile.
        hasher->update(block->bytes.get(), block->count);
    }
}
