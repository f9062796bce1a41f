/*
 * Carries one file's blocks from the thread that reads the card to a destination, through a
 * bounded queue, or hashes what already lies there. On the writer's thread, run() lets
 * foundSomething() settle the task; write() then takes blocks with next(), and finish() flushes
 * and renames. Other threads use push(), end(), writes(), wait() and giveUp(); both sides meet in
 * the state under the lock and wake each other through `changed`. While the writer writes, it
 * leaves its loop in good order only after end() or giveUp().
 */
#include "Engine/Writer.h"

#include <errno.h>
#include <unistd.h>

#include "Engine/Obstacle.h"
#include "Engine/ReadBlocks.h"
#include "Files/PartialFiles.h"
#include "Files/WholeFile.h"
#include "Platform/FileIO.h"
#include "Support/Paths.h"

namespace {

// So much may wait in the drive's own cache, or in the system's for file systems that run as a program. The
// last flush is then short, and each one is a sign of life.
constexpr quint64 flushInterval = 256 * 1024 * 1024;
constexpr quint64 flushIntervalOfPrograms = 64 * 1024 * 1024;

constexpr quint64 leastMeteredSize = 8 * 1024 * 1024;

}  // namespace

// The parameters are moved from, so later members are set from the stored ones through `this`. The
// capacity is at least 1, since with 0 push() would find the queue full even when it is empty.
Writer::Writer(CopyContextPtr context, CopyPlacePtr drive, ScannedFile file, Order order)
    : context(std::move(context)),
      drive(std::move(drive)),
      file(std::move(file)),
      order(std::move(order)),
      capacity(size_t(std::max<qint64>(1, this->context->options.buffersPerDestination))),
      task(this->order.replace ? Task::write : Task::look),
      givenUp(this->drive->device->isGivenUp()) {
    if (givenUp) result.error = this->context->silenceError();
}

void Writer::run() {
    std::optional<TMError> error;
    try {
        if (order.replace || !foundSomething()) write();
    } catch (const TMError& caught) {
        const Device::Use use(*drive->device);
        error = Obstacle::explained(caught, *drive->folder, file.relativePath);
    } catch (const std::exception& caught) {
        error = TMError::message(errorText(caught));
    }
    const std::lock_guard guard(lock);
    // The first error stands: giveUp() may have set one while this thread hung, and wait() may
    // have returned it already.
    if (!result.error) result.error = error;
    queue.clear();
    inHand.reset();
    finished = true;
    changed.notify_all();
}

bool Writer::accepts() const {
    return !givenUp && !finished && !result.error && task != Task::compare;
}

void Writer::push(const BlockPtr& block) {
    std::unique_lock guard(lock);
    // Blocks are also queued while the look is still undecided. A writer that fails, finishes or
    // turns to comparing stops accepting, and the block is then dropped quietly, so that it does
    // not hold up the other destinations.
    while (accepts() && queue.size() >= capacity) {
        if (context->isCancelled() || context->card->device->isGivenUp()) throw TMError::cancelled();
        // Cancelling the run or giving up the card does not signal `changed` here, so the wait
        // ends every 100 ms to check for both.
        changed.wait_for(guard, std::chrono::milliseconds(100));
    }
    if (!accepts()) return;
    queue.push_back(block);
    changed.notify_all();
}

void Writer::end(bool commitIt) {
    const std::lock_guard guard(lock);
    // The first call decides: a later end(true) cannot revive a file that was ended without
    // commit.
    if (ended) return;
    ended = true;
    commit = commitIt;
    if (!commit) queue.clear();
    changed.notify_all();
}

bool Writer::writes() {
    std::unique_lock guard(lock);
    // If the look fails or the drive is given up first, the task is still `look` and the answer is
    // true; push() then drops the blocks.
    changed.wait(guard, [&] { return task != Task::look || finished || givenUp; });
    return task != Task::compare;
}

bool Writer::isOpen() {
    const std::lock_guard guard(lock);
    return task != Task::compare && !ended;
}

Writer::Result Writer::wait() {
    std::unique_lock guard(lock);
    changed.wait(guard, [&] { return finished || givenUp; });
    return result;
}

void Writer::giveUp() {
    const std::lock_guard guard(lock);
    if (finished || givenUp) return;
    givenUp = true;
    if (!result.error) result.error = context->silenceError();
    queue.clear();
    // The block in hand is not released here, because the hanging thread may still be reading from
    // its memory.
    if (inHand) context->pool->writeOff(inHand);
    changed.notify_all();
}

// --- on the writer's thread --------------------------------------------------------------------------------

bool Writer::foundSomething() {
    std::optional<struct stat> status;
    {
        const Device::Use use(*drive->device);
        status = drive->folder->stat(file.relativePath);
    }
    {
        const std::lock_guard guard(lock);
        // The task changes and the queue empties under one lock, so that no block can slip in
        // after the writer has turned to comparing.
        task = status ? Task::compare : Task::write;
        if (status) queue.clear();
        changed.notify_all();
    }
    if (!status) return false;

    Existing existing{S_ISREG(status->st_mode), quint64(status->st_size), double(status->st_mtim.tv_sec), {}};
    if (existing.isPlainFile) {
        const auto stop = [this] { return context->isCancelled() || drive->device->isGivenUp(); };
        const auto read =
            readAndHash(*drive, file.relativePath, existing.size, order.algorithms, *context->pool, stop);
        // What was really read counts, not the size that the status gave before.
        existing.size = read.size;
        existing.hashes = read.hashes;
    }
    const std::lock_guard guard(lock);
    result.existing = existing;
    return true;
}

// Every write and flush: a sign of life, and what the drive's speed is judged by.
template <class Work>
void Writer::timed(quint64 bytes, Work work) {
    const bool isMetered = file.size >= leastMeteredSize;
    const Device::Use use(*drive->device);
    drive->writing.begin();
    if (isMetered) drive->meter.begin();
    // Runs after success and failure alike, so that each begin() gets its end().
    const auto account = [&] {
        if (isMetered) drive->meter.end(bytes);
        drive->writing.end();
    };
    try {
        work();
    } catch (...) {
        account();
        throw;
    }
    account();
}

void Writer::write() {
    PartialFiles::File temporary;
    RawIO::File& output = temporary.file;
    {
        const Device::Use use(*drive->device);
        drive->folder->makeFolder(Paths::parent(file.relativePath));
        temporary = PartialFiles::create(*drive->folder, file.relativePath);
        FileIO::preallocate(output.fd(), file.size);
    }
    try {
        // File systems without a block device of their own, such as FUSE, have the major number 0
        // on Linux. An unknown mount is treated the same and gets the shorter interval.
        const bool isProgram = !drive->mount || drive->mount->major == 0;
        const quint64 interval = isProgram ? flushIntervalOfPrograms : flushInterval;
        quint64 unflushed = 0;
        while (const BlockPtr block = next()) {
            timed(block->count,
                  [&] { RawIO::writeFully(output.fd(), block->bytes.get(), paddedSize(*block)); });
            unflushed += block->count;
            // With blocks of 1 MiB and the interval of 64 MiB, a file of 200 MiB is flushed after
            // 64, 128 and 192 MiB; finish() flushes the last 8.
            if (unflushed >= interval) {
                timed(0, [&] { RawIO::fullSync(output.fd()); });
                unflushed = 0;
            }
            const std::lock_guard guard(lock);
            result.bytes += block->count;
        }
        finish(output, temporary.path);
    } catch (...) {
        const Device::Use use(*drive->device);
        drive->folder->removeFile(temporary.path);
        output.close();
        throw;
    }
    const Device::Use use(*drive->device);
    output.close();
}

// The next block to write; none at the end of the file.
BlockPtr Writer::next() {
    std::unique_lock guard(lock);
    // The previous block has been written by now. It is let go before the wait, not after it.
    inHand.reset();
    changed.wait(guard, [&] { return !queue.empty() || ended || givenUp; });
    // Blocks still queued are handed out even after end(true). An empty queue can also mean giving
    // up or an end without commit; finish() tells these apart and throws, which makes write()
    // remove the temporary file.
    if (queue.empty()) return nullptr;
    inHand = std::move(queue.front());
    queue.pop_front();
    changed.notify_all();
    return inHand;
}

void Writer::finish(const RawIO::File& output, const QString& temporary) {
    const auto agreeToCommit = [this] {
        const std::lock_guard guard(lock);
        if (givenUp || !commit) throw TMError::cancelled();
    };
    agreeToCommit();
    {
        const Device::Use use(*drive->device);
        // Blocks are written in their padded size, so the file may be too long until it is cut to
        // the scanned size.
        if (ftruncate(output.fd(), off_t(file.size)) != 0) throw TMError::io(u"truncate"_s, errno);
        RawIO::setDates(output.fd(), file.modificationDate, file.creationDate);
    }
    timed(0, [&] { RawIO::fullSync(output.fd()); });
    // The flush may have taken long enough for everybody to have gone on without this drive.
    agreeToCommit();
    {
        const Device::Use use(*drive->device);
        if (!order.keepAs.isEmpty()) keepReplaced();
        // Keeping the replaced file can take long as well, so agreement is asked for once more
        // right before the rename.
        agreeToCommit();
        drive->folder->putInPlace(temporary, file.relativePath, order.replace);
    }
    const std::lock_guard guard(lock);
    result.isInPlace = true;
}

// A copy, so that there is always one of the two in the file's place, whatever happens.
void Writer::keepReplaced() const {
    const HeldFolder& folder = *drive->folder;
    if (folder.stat(order.keepAs)) return;  // from a run that ended right here
    folder.makeFolder(Paths::parent(order.keepAs));
    WholeFile::copy(folder.heldPath() + u'/' + file.relativePath, folder, order.keepAs, false,
                    [this] { drive->device->signOfLife(); });
}
