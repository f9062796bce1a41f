/*
 * Reads files of one folder through a ReadPass and gives a checksum or an error for each, in the
 * order asked. Reading threads only note their progress in Events, and the calling thread delivers
 * it while it waits. check() builds on run(): it reads failed files a second time, and uses a hash
 * list as a probe to tell a damaged file from a failing drive.
 */
#include "MHL/FolderRead.h"

#include <errno.h>

#include "Engine/Conductor.h"
#include "Engine/ReadPass.h"
#include "MHL/MHLChain.h"
#include "MHL/MHLLocation.h"

namespace {

constexpr size_t blockSize = 8 * 1024 * 1024;
// Together with the block size, this makes a pool of 48 MiB for each pass.
constexpr size_t blocks = 6;

// What the reading threads tell the calling one.
class Events {
public:
    void add(quint64 blockBytes, bool isFileDone) {
        const std::lock_guard guard(lock);
        // A finished file is reported with 0 bytes, which must not reach onBlock as a block.
        if (blockBytes > 0) blockSizes.push_back(blockBytes);
        if (isFileDone) ++files;
    }

    void deliver(const FolderRead& read) {
        std::vector<quint64> sizes;
        size_t doneFiles = 0;
        {
            const std::lock_guard guard(lock);
            // Swapping keeps the lock short. The callbacks run after it is released, so that a
            // slow one does not hold up the reading threads.
            sizes.swap(blockSizes);
            std::swap(doneFiles, files);
        }
        for (const quint64 size : sizes)
            if (read.onBlock) read.onBlock(size);
        for (; doneFiles > 0; --doneFiles)
            if (read.onFile) read.onFile();
    }

private:
    std::mutex lock;
    std::vector<quint64> blockSizes;
    size_t files = 0;
};

// What drives answer for a place that they cannot read, and file systems for one that makes no sense.
bool isMediumError(int number) {
    // An error outside this set, such as ENOENT, says nothing of damage to the file, and makes
    // check() throw.
    return number == EIO || number == ENODATA || number == EREMOTEIO || number == EILSEQ ||
           number == EUCLEAN || number == EBADMSG;
}

}  // namespace

FolderRead::Pass FolderRead::read(const QString& folder, const std::vector<File>& files) const {
    const auto context = std::make_shared<CopyContext>();
    // A token is made when the caller gave none, because the code below uses it without testing
    // for null.
    context->cancel = cancel ? cancel : std::make_shared<CancelToken>();
    context->patience = patience;
    context->pool = std::make_shared<BlockPool>(blocks, blockSize);
    const auto place = std::make_shared<CopyPlace>();
    context->drives = {place};
    Conductor conductor(context, nullptr);
    // The folder is opened through the conductor, so that a drive that hangs already here ends in
    // an error and not in an endless wait.
    auto opening = conductor.send(place, [place, folder] {
        const Device::Use use(*place->device);
        return std::make_shared<const HeldFolder>(folder);
    });
    if (!conductor.await(place, opening)) throw context->silenceError();
    place->folder = opening.get();

    std::vector<ReadPass::File> list;
    for (const File& file : files) list.push_back({file.path, file.size, {file.algorithm}});
    const auto pass = std::make_shared<ReadPass>(context, place, std::move(list));
    const auto events = std::make_shared<Events>();
    pass->onBlock = [context, events](quint64 bytes) {
        events->add(bytes, false);
        context->mailbox.notify();
    };
    pass->onFile = [events](const ReadPass::Outcome&) { events->add(0, true); };
    pass->start();
    conductor.await([&] {
        // Asked before the delivery on purpose. The other way round, events that arrive between
        // the two calls would be lost when the pass ends.
        const bool isFinished = pass->isFinished();
        events->deliver(*this);
        return isFinished;
    });
    conductor.awaitCrew();
    if (place->device->isGivenUp()) {
        // A cancelled read should be reported as cancelled, so this comes before the error for a
        // silent device.
        context->cancel->throwIfCancelled();
        throw context->silenceError();
    }

    Pass result{{}, pass->mayBeFromMemory()};
    size_t number = 0;
    for (ReadPass::Outcome& outcome : pass->outcomes()) {
        std::optional<QString> hash;
        // Outcomes and files share their order, so the number finds the algorithm that was asked
        // for.
        if (outcome.read) hash = outcome.read->hashes.value(files[number].algorithm);
        result.outcomes.push_back({hash, outcome.error});
        ++number;
    }
    return result;
}

std::vector<FolderRead::Outcome> FolderRead::run(const QString& folder,
                                                 const std::vector<File>& files) const {
    return read(folder, files).outcomes;
}

std::vector<FolderRead::Outcome> FolderRead::check(const QString& root,
                                                   const std::vector<File>& files) const {
    std::vector<Outcome> outcomes = run(root, files);
    std::vector<size_t> failed;
    std::vector<File> again;
    for (size_t i = 0; i < files.size(); ++i) {
        if (!outcomes[i].error) continue;
        failed.push_back(i);
        again.push_back(files[i]);
    }
    if (failed.empty()) return outcomes;

    // The second attempt has no callbacks, so that the caller's progress does not count these
    // files twice.
    const std::vector<Outcome> second = FolderRead{cancel, nullptr, nullptr, patience}.run(root, again);
    // After cancelling, files that were not reached have neither hash nor error, and would replace
    // the first errors below.
    if (cancel) cancel->throwIfCancelled();
    // Filled at the first file that fails again, so that the drive is probed at most once.
    std::optional<bool> isDriveFine;
    for (size_t i = 0; i < failed.size(); ++i) {
        // The second outcome replaces the first, so a file that can be read this time keeps no
        // error.
        outcomes[failed[i]] = second[i];
        if (!second[i].error) continue;
        const int number = second[i].error->errorNumber();
        if (!isDriveFine) isDriveFine = canReadLists(root);
        // EIO on a drive whose list can be read stays in the outcome as damage to that file. EIO
        // without a readable list throws, and so does ENOENT either way.
        if (!isMediumError(number) || !*isDriveFine)
            throw TMError::io(u"read "_s + root + u'/' + again[i].path, number);
    }
    return outcomes;
}

bool FolderRead::canReadLists(const QString& root) const {
    // Looking for a list touches the drive as well, and therefore has its own time limit.
    const auto list = callWithin(patience, [root] {
        const QString folder = MHLLocation::folder(root);
        return std::pair(folder, MHLChain::looseLists(folder).value(0));
    });
    if (!list || list->second.isEmpty()) return false;
    try {
        const Pass pass = FolderRead{cancel, nullptr, nullptr, patience}.read(
            list->first, {{list->second, 0, mainChecksum}});
        // A list that may have come from memory proves nothing about the drive, so it counts as a
        // failure.
        return pass.outcomes.front().hash && !pass.mayBeFromMemory;
    } catch (const TMError&) {
        return false;
    }
}
