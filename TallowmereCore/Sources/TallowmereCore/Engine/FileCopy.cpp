/*
 * Copies one file from the card to its destinations and settles what happens to files that lie
 * there already. run() starts a Writer for each target and feeds the writers with the blocks it
 * reads; what came of it is collected as closures in `entries`, because the job belongs to the
 * run's thread, which replays them in record(). `lock` guards what both threads touch. Once
 * `finished` is set, by run() or by loseCard(), no further writer is started and note() drops what
 * it is given. Writers are told to put their copies in place only after the read has proved sound.
 */
#include "Engine/FileCopy.h"

#include <cmath>

#include "Engine/BlockHasher.h"
#include "Engine/ReadBlocks.h"
#include "Files/SetAside.h"

namespace {

// Between what was scanned, and went through a file in between, and what the card says now.
constexpr double dateTolerance = 0.001;

// Exact to the nanosecond, which a comparison through seconds() could not be.
bool isSame(const timespec& a, const timespec& b) {
    return a.tv_sec == b.tv_sec && a.tv_nsec == b.tv_nsec;
}

// A double near 1.7e9 seconds moves in steps of about 2.4e-7, so the last digits of the
// nanoseconds are lost. That is enough for a comparison within dateTolerance, but not for
// isSame().
double seconds(const timespec& time) {
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

}  // namespace

// Members are initialised in the order of their declaration, so `ticket` comes last and has to use
// this->context: the parameter of that name has been moved from by then. Drawing the ticket here
// and not in run() ties the order of the first reads to the order in which the objects are built,
// whichever thread starts first.
FileCopy::FileCopy(CopyContextPtr context, ScannedFile file, std::vector<Target> targets,
                   QList<Hashes> olderVersions, CopyMode mode)
    : file(std::move(file)),
      context(std::move(context)),
      targets(std::move(targets)),
      olderVersions(std::move(olderVersions)),
      mode(mode),
      ticket(std::make_unique<Device::Ticket>(this->context->card->device)) {}

// An exception that left the thread would end the program. A cancellation is dropped here, and
// anything else is kept for record() to rethrow on the run's thread.
void FileCopy::run() {
    std::exception_ptr thrown;
    try {
        copy();
    } catch (const TMError& error) {
        if (!error.isCancelled()) thrown = std::current_exception();
    } catch (...) {
        thrown = std::current_exception();
    }
    ticket.reset();  // it may have come to nothing before it was its turn
    {
        const std::lock_guard guard(lock);
        for (const Part& part : started) part.writer->end(false);  // changes nothing where all went well
        // Where loseCard() has finished the file already, its outcome stands, and an error that
        // follows from it is not reported on top.
        if (!finished) failure = thrown;
        finished = true;
    }
    // After the lock is released, so that whoever wakes up can call isFinished() without waiting
    // for it.
    context->mailbox.notify();
}

// Each writer turns out either to write a copy or to compare one that exists. Sequential mode has
// to know which before the first read, because each writing part may need a read of its own. The
// other modes feed all parts from one read and sort them afterwards.
void FileCopy::copy() {
    std::vector<Part> parts;
    for (const Target& target : targets) parts.push_back(start(target, {algorithmsToLook()}));
    std::vector<Part> writing;
    std::vector<Part> comparing;
    const auto sortOut = [&] {
        for (const Part& part : parts) (part.writer->writes() ? writing : comparing).push_back(part);
    };

    std::optional<Hashes> hashes;
    if (mode == CopyMode::sequential) sortOut();
    // With three parts to write, the card is read three times, and once a read has given hashes,
    // the later ones are checked against them. With one part or none, a single read serves all,
    // the comparing parts included.
    if (writing.size() > 1) {
        for (const Part& part : writing) {
            const SourceRead read = readCard({part}, writing.size(), hashes);
            noteCopies({part}, read);
            if (!hashes) hashes = read.hashes;
        }
    } else {
        const SourceRead read = readCard(parts, 1);
        if (mode != CopyMode::sequential) sortOut();
        noteCopies(writing, read);
        hashes = read.hashes;
    }
    // A failed or changed read leaves no hashes. If there is nothing to compare, the outcome has
    // been noted already; otherwise the card is read once more, because the existing files cannot
    // be judged without them.
    if (comparing.empty() && !hashes) return;
    if (!hashes) hashes = readCardAgain();
    if (!hashes) return;
    note([file = file, hashes = *hashes](JobRecorder& job) { job.sourceHashes(file, hashes); });
    for (const Part& part : comparing) noteExisting(part, *hashes);
}

// The settings may have changed since the card was last copied.
QList<HashAlgorithm> FileCopy::algorithmsToLook() const {
    // One algorithm that a version has is enough to recognise it. If a version has only A and B,
    // and the primary is neither, A is added; a later version that has A adds nothing. Empty
    // versions are left out, since firstKey() needs a key.
    QList<HashAlgorithm> algorithms{context->primary()};
    for (const Hashes& version : olderVersions)
        if (std::ranges::none_of(algorithms, [&](HashAlgorithm known) { return version.contains(known); }) &&
            !version.isEmpty())
            algorithms << version.firstKey();
    return algorithms;
}

// Compares by the algorithms that both sides have. One mismatch rules a version out, and at least
// one match is required, so a version with no algorithm in common is not taken for a known one.
bool FileCopy::isOlderVersion(const Hashes& existing) const {
    return std::ranges::any_of(olderVersions, [&](const Hashes& version) {
        bool isKnown = false;
        for (auto hash = existing.begin(); hash != existing.end(); ++hash) {
            const auto known = version.constFind(hash.key());
            if (known == version.constEnd()) continue;
            if (*known != *hash) return false;
            isKnown = true;
        }
        return isKnown;
    });
}

// The card still has the file that was copied to this drive and proved there.
bool FileCopy::wasProved(qsizetype destination, const Hashes& hashes) const {
    const QMap<QString, QString> proved = context->provedBefore[destination].value(file.relativePath);
    return std::ranges::any_of(hashes.keys(), [&](HashAlgorithm algorithm) {
        return proved.value(rawValue(algorithm)) == hashes[algorithm];
    });
}

// Testing `finished` and adding to `started` under one lock lets run() and loseCard() reach every
// writer that was started. The crew's task holds the writer, not this object. New parts go to the
// end, which loseCard() relies on.
FileCopy::Part FileCopy::start(const Target& target, Writer::Order order) {
    const std::lock_guard guard(lock);
    if (finished) throw TMError::cancelled();
    const CopyPlacePtr& drive = context->drives[size_t(target.destination)];
    const Part part{target, std::make_shared<Writer>(context, drive, file, std::move(order))};
    started.push_back(part);
    context->crew.start(drive->device, [writer = part.writer] { writer->run(); });
    return part;
}

// Brackets everything that the card is needed for, so that the file can be finished without it.
void FileCopy::expectCard(bool expected) {
    const std::lock_guard guard(lock);
    // loseCard() has already recorded the file in this case. The cancellation unwinds to run(),
    // which drops it.
    if (finished) throw TMError::cancelled();
    needsCard = expected;
}

// Reads the file once, for every given part. The parts put their copies in place only when the read was
// sound.
SourceRead FileCopy::readCard(const std::vector<Part>& parts, quint64 reads,
                              const std::optional<Hashes>& expected) {
    SourceRead read;
    expectCard(true);
    try {
        if (context->card->device->isGivenUp()) throw context->silenceError();
        feed(parts, reads, read);
        // Needs both sides: a read without hashes is reported as failed or changed, not as
        // unstable.
        read.unstable = expected && read.hashes && *read.hashes != *expected;
    } catch (const TMError& error) {
        if (context->isCancelled()) throw TMError::cancelled();
        // The stop function in feed() also fires when the card is given up, which can arrive here
        // as a cancellation. As the run itself goes on, it becomes an error of the card.
        read.error = error.isCancelled() ? context->silenceError() : error;
    }
    expectCard(false);
    if (context->isCancelled()) throw TMError::cancelled();
    for (const Part& part : parts) part.writer->end(read.hashes && !read.unstable);
    return read;
}

void FileCopy::feed(const std::vector<Part>& parts, quint64 reads, SourceRead& read) {
    const CopyPlace& card = *context->card;
    const auto stop = [this] { return context->isCancelled() || context->card->device->isGivenUp(); };
    const bool isLarge = file.size >= largeFile;
    BlockHasher hasher(context->algorithms, isLarge);
    {
        // The constructor's ticket serves the first read only. Later reads, in sequential mode or
        // for a replacement, draw a new one.
        if (!ticket) ticket = std::make_unique<Device::Ticket>(card.device);
        const Device::Turn turn(std::move(ticket), isLarge, stop);
        RawIO::File source;
        struct stat before;
        {
            const Device::Use use(*card.device);
            source = RawIO::File(card.folder->openRead(file.relativePath));
            if (fstat(source.fd(), &before) != 0) throw TMError::io(u"read"_s, errno);
        }
        quint64 done = 0;
        const quint64 total = readBlocks(
            source.fd(), file.size, *card.device, *context->pool, stop, [&](const BlockPtr& block) {
                hasher.push(block);
                for (const Part& part : parts) part.writer->push(block);
                done += block->count;
                // Reads that belong together share the file's progress: with two of them, a block
                // of 1000 bytes adds 500 each time. `done` counts the current read in full.
                bytesRead += block->count / reads;
                if (context->afterBlockRead)
                    context->mailbox.call([this, done] { context->afterBlockRead(file.relativePath, done); });
            });
        const Device::Use use(*card.device);
        struct stat after;
        // The fstat() comes first because it fills `after` for the tests behind it. The path is
        // looked up as well, since an open descriptor keeps working when its file is deleted.
        // Before against after finds a change during the read, and the scan's values find an
        // earlier one: 1000 bytes scanned but 1200 at both ends still counts as changed.
        read.changed =
            fstat(source.fd(), &after) != 0 || !card.folder->stat(file.relativePath) ||
            before.st_size != after.st_size || !isSame(before.st_mtim, after.st_mtim) ||
            quint64(after.st_size) != file.size || total != file.size ||
            std::abs(seconds(after.st_mtim) - secondsSince1970(file.modificationDate)) > dateTolerance;
        source.close();
    }
    // Outside the card's turn, so that the card is not held while the hashes are completed.
    // Without hashes, readCard() ends the writers with false.
    if (!read.changed) read.hashes = hasher.finalize();
}

// For the copies that lie on the drives already: what they are compared with.
std::optional<FileCopy::Hashes> FileCopy::readCardAgain() {
    std::optional<Hashes> hashes;
    if (context->card->device->isGivenUp()) return hashes;
    const auto stop = [this] { return context->isCancelled() || context->card->device->isGivenUp(); };
    expectCard(true);
    try {
        hashes = readAndHash(*context->card, file.relativePath, file.size, context->algorithms,
                             *context->pool, stop)
                     .hashes;
    } catch (const TMError& error) {
        // Any other error leaves the existing files unjudged, because copy() stops when it gets no
        // hashes.
        if (error.isCancelled()) throw;
        note([file = file, error](JobRecorder& job) { job.sourceUnreadable(file, error); });
    }
    expectCard(false);
    return hashes;
}

// Waits for the writers. True when every one put its copy in place.
bool FileCopy::noteCopies(const std::vector<Part>& parts, const SourceRead& read) {
    bool complete = true;
    QList<qsizetype> destinations;
    for (const Part& part : parts) {
        const qsizetype destination = part.target.destination;
        destinations << destination;
        const Writer::Result result = part.writer->wait();
        complete = complete && result.isInPlace;
        // A bad read is noted once for all destinations below, and a copy cut short by a
        // cancellation is no failure of its drive.
        if (!read.hashes || read.unstable || (!result.isInPlace && context->isCancelled())) continue;
        if (result.isInPlace)
            note([file = file, destination, bytes = result.bytes](JobRecorder& job) {
                job.copied(file, destination, bytes);
            });
        else
            note([file = file, destination, error = result.error.value_or(context->silenceError())](
                     JobRecorder& job) { job.writeFailed(file, destination, error); });
    }
    if (!read.hashes || read.unstable)
        note(
            [file = file, read, destinations](JobRecorder& job) { job.notCopied(file, read, destinations); });
    return complete;
}

void FileCopy::noteExisting(const Part& part, const Hashes& hashes) {
    const qsizetype destination = part.target.destination;
    const Writer::Result result = part.writer->wait();
    if (!result.existing) {
        if (context->isCancelled()) throw TMError::cancelled();
        note([file = file, destination, error = result.error.value_or(context->silenceError())](
                 JobRecorder& job) { job.registerDestError(destination, error, file.relativePath); });
        return;
    }
    const Writer::Existing& existing = *result.existing;
    const QString hash = existing.hashes.value(context->primary());
    // isOurs says that the card's present data was once proved at this destination. If the file
    // there differs now but kept its date, it counts as decayed: at 500 bytes on both sides it is
    // replaced outright, at 480 against 500 it is set aside first. With another date it counts as
    // edited and ends as a conflict.
    const bool isOurs = existing.isPlainFile && wasProved(destination, hashes);
    const bool keptDate =
        std::abs(existing.changedAt - secondsSince1970(file.modificationDate)) <= copyDateTolerance;
    // Starts another writer for the destination and reads the card again. Unless the card returns
    // the same data as in `hashes`, the new copy is not put in place and the result is false.
    const auto replace = [&](const QString& keepAs) {
        const Part replacing = start(part.target, {.replace = true, .keepAs = keepAs});
        return noteCopies({replacing}, readCard({replacing}, 1, hashes));
    };
    // The first case that fits decides, so their order matters. Whatever none of them explains is
    // a conflict, and no replacement is started for it.
    if (existing.isPlainFile && existing.size == file.size && hash == hashes.value(context->primary())) {
        note([file = file, destination, hash](JobRecorder& job) { job.identical(file, destination, hash); });
    } else if (existing.isPlainFile && part.target.badCopy == hash) {
        if (part.target.isDoubtful)
            replace(SetAside::placeOf(file.relativePath, hash));  // the final check says where it lies
        else if (replace({}))
            note([file = file, destination](JobRecorder& job) { job.ownCopyReplaced(file, destination); });
    } else if (existing.isPlainFile && existing.size == 0) {
        replace({});  // a clip that was empty on the card, too, until its camera restored it
    } else if (existing.isPlainFile && isOlderVersion(existing.hashes)) {
        replace(SetAside::placeOf(file.relativePath, hash));
    } else if (isOurs && keptDate) {
        // Some programs write into clips and keep their dates. Such a file has another size, and stays.
        if (replace(existing.size == file.size ? QString() : SetAside::placeOf(file.relativePath, hash)))
            note(
                [file = file, destination](JobRecorder& job) { job.decayedCopyReplaced(file, destination); });
    } else {
        note([file = file, destination, hash, isOurs](JobRecorder& job) {
            job.conflict(file, destination, hash, isOurs);
        });
    }
}

void FileCopy::note(Entry entry) {
    const std::lock_guard guard(lock);
    if (!finished) entries.push_back(std::move(entry));
}

// --- on the run's thread -----------------------------------------------------------------------------------

bool FileCopy::isFinished() const {
    const std::lock_guard guard(lock);
    return finished;
}

void FileCopy::loseCard(const TMError& error) {
    const std::lock_guard guard(lock);
    // Once the card is no longer needed, the writers can finish with the blocks they have.
    if (finished || !needsCard) return;
    SourceRead read;
    read.error = error;
    QList<qsizetype> destinations;
    for (const Target& target : targets) {
        // Searched from the back, because a replacement adds a second part for its destination and
        // the newest one counts. A destination that has no part yet is listed as not copied, too.
        const auto part = std::find_if(started.rbegin(), started.rend(), [&](const Part& candidate) {
            return candidate.target.destination == target.destination;
        });
        if (part == started.rend() || part->writer->isOpen()) destinations << target.destination;
    }
    for (const Part& part : started) part.writer->end(false);
    // Added directly and not through note(), which would lock the same std::mutex a second time.
    if (!context->isCancelled())
        entries.push_back(
            [file = file, read, destinations](JobRecorder& job) { job.notCopied(file, read, destinations); });
    finished = true;
}

void FileCopy::loseDrive(const CopyPlacePtr& drive) {
    const std::lock_guard guard(lock);
    for (const Part& part : started)
        if (part.writer->place() == drive) part.writer->giveUp();
}

// The entries run without the lock, since registerDestError() may wait for a drive and the file's
// thread should not be held up by that. What was noted before a failure is recorded first, and
// then the failure is rethrown.
void FileCopy::record(JobRecorder& recorder) {
    std::vector<Entry> outcome;
    {
        const std::lock_guard guard(lock);
        outcome = std::move(entries);
    }
    for (const Entry& entry : outcome) entry(recorder);
    if (failure) std::rethrow_exception(failure);
}
