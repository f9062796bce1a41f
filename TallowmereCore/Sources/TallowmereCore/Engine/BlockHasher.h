#pragma once

#include <QMap>
#include <deque>
#include <thread>

#include "Engine/BlockPool.h"
#include "Hashing/StreamingHasher.h"

// The checksums of one stream of blocks. The algorithms of a long stream run on threads of their own, so that
// they work side by side and while the next block is being read.
class BlockHasher {
public:
    BlockHasher(const QList<HashAlgorithm>& algorithms, bool longStream);

    void push(const BlockPtr& block);
    QMap<HashAlgorithm, QString> finalize();

private:
    struct Lane {
        std::unique_ptr<StreamingHasher> hasher;
        std::mutex lock;  // guards all but the thread
        std::condition_variable changed;
        std::deque<BlockPtr> queue;
        bool ended = false;
        std::thread thread;

        ~Lane();  // also when the stream broke off
        void push(const BlockPtr& block);
        void end();
        void run();
    };

    const bool longStream;
    std::vector<std::unique_ptr<Lane>> lanes;
};
