/*
 * Compares files by content, either with the hashes in a card's record or with each other. Both
 * ways stop at the first difference and beat the heart as they read, so that a slow device can be
 * told from a silent one. The check against the record also has a token of its own, which stops
 * the reading on a deadline or once the caller has its answer.
 */
#include "Planning/SameContent.h"

#include <cstring>

#include "Files/AppLog.h"
#include "Files/RawIO.h"
#include "Platform/DriveReader.h"

namespace {

using Now = std::chrono::steady_clock;

constexpr size_t blockSize = 4 * 1024 * 1024;
constexpr int blocksOfBeginning = 4;

}  // namespace

bool SameContent::isRecorded(const QString& cardRoot, const CardRecord& record,
                             const QList<ScannedFile>& files, std::chrono::duration<double> patience,
                             const std::shared_ptr<const CancelToken>& cancel) {
    // Separate from the caller's token, so ending this check does not cancel the caller's other
    // work. It is shared because the work may still be reading after this function has returned.
    const auto ending = std::make_shared<CancelToken>(cancel);
    // Beats alone could keep a slow card going without end, so there is a fixed limit as well:
    // with a patience of 3 s, reading stops after about 6 s in all.
    const auto work = [=, hashes = record.fileHashes,
                       end = Now::now() +
                             std::chrono::duration_cast<Now::duration>(2 * patience)](Heartbeat& heart) {
        for (const ScannedFile& file : files) {
            const QString recorded = hashes.value(file.relativePath);
            // A file that the record has no hash for settles the matter before it is read.
            if (recorded.isEmpty()) return false;
            const auto read = RawIO::hashFile(cardRoot + u'/' + file.relativePath, {mainChecksum}, blockSize,
                                              ending.get(), [&](quint64) {
                                                  heart.beat();
                                                  if (Now::now() > end) ending->cancel();
                                              });
            if (read.value(mainChecksum) != recorded) return false;
        }
        // Without files nothing was compared, which must not pass for a match.
        return !files.isEmpty();
    };
    try {
        const DriveReader reader(cardRoot, [ending] { ending->cancel(); });
        const auto isSame = callWhileAlive(patience, work, cancel.get());
        ending->cancel();  // whoever is left behind in a slow reader
        return isSame.value_or(false);
    } catch (const TMError& error) {
        ending->cancel();
        // A cancel by the user has to reach the caller as such, not as "different content". Other
        // errors count as no match.
        if (cancel) cancel->throwIfCancelled();
        AppLog::write(u"card %1 not compared: %2"_s.arg(record.roll, error.description()));
        return false;
    }
}

bool SameContent::beginAlike(const QString& a, const QString& b, Heartbeat& heart) {
    const RawIO::File one(RawIO::openRead(a)), other(RawIO::openRead(b));
    const auto left = RawIO::alignedBuffer(blockSize), right = RawIO::alignedBuffer(blockSize);
    for (int block = 0; block < blocksOfBeginning; ++block) {
        const size_t count = RawIO::readFully(one.fd(), left.get(), blockSize);
        heart.beat();
        // The counts come first, so a file that is merely the start of the other differs. Files of
        // 5 MiB are compared in full, in blocks of 4 and 1 MiB; of longer ones, only the first 16
        // MiB count.
        if (RawIO::readFully(other.fd(), right.get(), blockSize) != count ||
            std::memcmp(left.get(), right.get(), count) != 0)
            return false;
        heart.beat();
        if (count < blockSize) break;
    }
    return true;
}
