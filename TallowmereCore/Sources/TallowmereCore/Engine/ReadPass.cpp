/*
 * Reads a list of files from one device again on several threads and keeps their checksums. The
 * threads share one cursor under the lock: each claims the next index, hashes that file without
 * holding the lock, and stores the outcome in the slot of the same index, so results stay in list
 * order. The first thread empties the device's cache before a file is claimed, then starts its
 * helpers and reads along with them. When the count of threads falls to zero, the pass is
 * finished.
 */
#include "Engine/ReadPass.h"

#include <system_error>

#include "Files/AppLog.h"
#include "Platform/FileIO.h"

ReadPass::ReadPass(CopyContextPtr context, CopyPlacePtr place, std::vector<File> list)
    : context(std::move(context)), place_(std::move(place)), files(std::move(list)), results(files.size()) {
    for (const File& file : files) total += file.size;
}

void ReadPass::start() {
    if (files.empty()) return;
    // Counted before the thread exists, so that isFinished() cannot report the end between start()
    // and the first file. An empty list leaves the count at 0 and is finished at once.
    workers = 1;
    context->crew.start(place_->device, [self = shared_from_this()] {
        self->emptyCaches();
        // Starts at 1 because this thread reads too: for two files, at most one helper is started.
        for (size_t i = 1; i < std::min<size_t>(Device::mostReaders, self->files.size()); ++i) {
            {
                const std::lock_guard guard(self->lock);
                ++self->workers;
            }
            try {
                self->context->crew.start(self->place_->device, [self] { self->work(); });
            } catch (const std::system_error&) {  // no more threads: those that run do it all
                const std::lock_guard guard(self->lock);
                --self->workers;
                break;
            }
        }
        self->work();
    });
}

// What a file system that runs as a program has in its device's cache would be read instead of the medium.
void ReadPass::emptyCaches() {
    const Device::Use use(*place_->device);
    if (!place_->folder) return;
    const QString path = place_->folder->path();
    fromMemory = !FileIO::dropDeviceCache(path, place_ != context->card);
    if (fromMemory)
        AppLog::write(u"the device cache of "_s + path +
                      u" could not be emptied: what is read from it may come from memory"_s);
}

void ReadPass::work() {
    const auto stop = [this] { return context->isCancelled() || place_->device->isGivenUp(); };
    while (const auto number = next()) {
        const File& file = files[*number];
        Outcome outcome;
        try {
            outcome.read = readAndHash(*place_, file.relativePath, file.size, file.algorithms, *context->pool,
                                       stop, [this](quint64 count) {
                                           bytes += count;
                                           if (onBlock) onBlock(count);
                                       });
        } catch (const TMError& error) {
            // The slot stays empty, which marks the file as not reached.
            if (error.isCancelled()) break;
            outcome.error = error;
        } catch (const std::exception& error) {
            outcome.error = TMError::message(errorText(error));
        }
        // Called before the outcome is moved away, and outside the lock, so that the callback may
        // ask for filesDone() without a deadlock.
        if (onFile) onFile(outcome);
        {
            const std::lock_guard guard(lock);
            results[*number] = std::move(outcome);
            ++done;
        }
        context->mailbox.notify();
    }
    {
        const std::lock_guard guard(lock);
        --workers;
    }
    context->mailbox.notify();
}

std::optional<size_t> ReadPass::next() {
    const std::lock_guard guard(lock);
    if (taken == files.size() || context->isCancelled() || place_->device->isGivenUp()) return std::nullopt;
    return taken++;
}

bool ReadPass::isFinished() const {
    const std::lock_guard guard(lock);
    // A thread may hang in a read on a device that was given up, so its return is not awaited.
    return workers == 0 || place_->device->isGivenUp();
}

qint64 ReadPass::filesDone() const {
    const std::lock_guard guard(lock);
    return done;
}

std::optional<QString> ReadPass::currentFile() const {
    const std::lock_guard guard(lock);
    return taken > 0 && taken <= files.size() ? std::optional(files[taken - 1].relativePath) : std::nullopt;
}

std::vector<ReadPass::Outcome> ReadPass::outcomes() const {
    const std::lock_guard guard(lock);
    return results;
}
