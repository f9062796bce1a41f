#pragma once

#include <deque>

#include "Engine/CopyContext.h"
#include "Scan/ScannedFile.h"

// Brings one file to one destination, on a thread of its own. It first looks what is there. Nothing: it
// writes the blocks that it is given into a hidden temporary file, and gives that its final name once the
// whole file has arrived and everybody agrees. Something: it reads and hashes that, and leaves it alone.
class Writer {
public:
    struct Existing {
        bool isPlainFile = false;
        quint64 size = 0;
        double changedAt = 0;                 // seconds since 1970
        QMap<HashAlgorithm, QString> hashes;  // none for anything but a plain file
    };

    // What to do with something that lies there.
    struct Order {
        QList<HashAlgorithm> algorithms;  // to look at it
        bool replace = false;             // it writes whatever is there
        QString keepAs = {};              // where the replaced one is kept; below the drive's folder
    };

    // How it went, once finished.
    struct Result {
        std::optional<TMError> error;
        std::optional<Existing> existing;
        quint64 bytes = 0;  // written
        bool isInPlace = false;
    };

    Writer(CopyContextPtr context, CopyPlacePtr drive, ScannedFile file, Order order);

    void run();  // the thread

    // For the thread that reads the card. Waits while the drive is too far behind.
    void push(const BlockPtr& block);
    // No more blocks come. Without `commit` the temporary file goes.
    void end(bool commit);
    // Whether it writes; waits for the look that decides it.
    bool writes();
    // Whether it would still take blocks.
    bool isOpen();
    Result wait();

    // For the run's thread: the drive stopped answering. Lets go of all blocks. From now on nothing of it
    // becomes final, whenever the thread returns.
    void giveUp();

    const CopyPlacePtr& place() const { return drive; }

private:
    enum class Task { look, write, compare };

    bool accepts() const;  // under the lock
    bool foundSomething();
    void write();
    BlockPtr next();
    void finish(const RawIO::File& output, const QString& temporary);
    void keepReplaced() const;
    template <class Work>
    void timed(quint64 bytes, Work work);

    const CopyContextPtr context;
    const CopyPlacePtr drive;
    const ScannedFile file;
    const Order order;
    const size_t capacity;  // blocks in the queue

    std::mutex lock;  // guards what follows
    std::condition_variable changed;
    Task task;
    std::deque<BlockPtr> queue;
    BlockPtr inHand;
    bool ended = false;
    bool commit = false;
    bool finished = false;
    bool givenUp = false;
    Result result;
};
using WriterPtr = std::shared_ptr<Writer>;
