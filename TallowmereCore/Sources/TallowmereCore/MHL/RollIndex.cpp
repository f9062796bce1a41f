/*
 * Packs the latest checksums of a roll into one block of paths and a sorted table, and keeps such
 * indexes in memory for later calls. RollIndex::of compares the present state of the list files
 * with the one that was kept, and reads the lists only when they differ. The kept indexes are
 * shared by all threads under one lock; when they hold too many files together, the least recently
 * used go first.
 */
#include "MHL/RollIndex.h"

#include <mutex>

#include "Files/RawIO.h"
#include "MHL/MHLChain.h"
#include "MHL/MHLLocation.h"

namespace {

// All kept indexes together take about 100 bytes a file.
constexpr size_t mostFiles = 2'000'000;

struct Kept {
    QByteArray state;  // of the lists when they were read
    std::shared_ptr<const RollIndex> index;
    quint64 lastUse = 0;
};

std::mutex keepLock;       // guards what follows
QMap<QString, Kept> kept;  // by the folder of the lists
size_t keptFiles = 0;
quint64 uses = 0;

// Changes whenever a list is added, replaced or removed.
QByteArray stateOf(const QString& folder) {
    // Puts together name, device, inode, size and modification time of the chain file and each
    // list. A file that is not there adds nothing.
    QByteArray state;
    for (const QString& name : QStringList(MHLChain::fileName) + MHLChain::looseLists(folder)) {
        const auto status = RawIO::stat(folder + u'/' + name);
        if (!status) continue;
        state += name.toUtf8() + '\0';
        for (const auto number : {qint64(status->st_dev), qint64(status->st_ino), qint64(status->st_size),
                                  qint64(status->st_mtim.tv_sec), qint64(status->st_mtim.tv_nsec)})
            state += QByteArray::number(number) + ' ';
    }
    return state;
}

void forget(QMap<QString, Kept>::iterator entry) {
    // Has to come before the erase, which destroys the entry whose size is needed.
    keptFiles -= entry->index->size();
    kept.erase(entry);
}

std::optional<quint64> parseDigest(const QString& hash) {
    bool isNumber = false;
    const quint64 digest = hash.toULongLong(&isNumber, 16);
    // All 16 digits must be there: "abc" is a number too, but no complete checksum.
    return isNumber && hash.size() == 16 ? std::optional(digest) : std::nullopt;
}

// The newest checksums come last. A copy that failed a check is none, whatever kind of checksum showed it,
// until a newer list says that it is good.
std::optional<quint64> digestOf(const MHLFileEntry& entry) {
    std::optional<quint64> digest;
    // A good xxh64 followed by a failed check in another algorithm gives none; a good xxh64 after
    // that counts again.
    for (const MHLHashValue& hash : entry.hashes) {
        if (hash.action == MHLAction::failed)
            digest.reset();
        else if (hash.algorithm == HashAlgorithm::xxh64)
            digest = parseDigest(hash.value);
    }
    return digest;
}

}  // namespace

RollIndex::RollIndex(const MHLReader::Entries& entries) {
    files.reserve(size_t(entries.size()));
    for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
        const QByteArray path = entry.key().toUtf8();
        // The start is the length of the block before this path is added to it.
        files.push_back({quint64(paths.size()), quint32(path.size()), {entry->size, digestOf(*entry)}});
        paths += path;
    }
    // find searches by UTF-8 bytes, and UTF-16 can order differently: it puts surrogate pairs
    // before U+FF01, UTF-8 puts them after.
    std::sort(files.begin(), files.end(),
              [this](const Place& a, const Place& b) { return pathOf(a) < pathOf(b); });
    paths.squeeze();
}

QByteArrayView RollIndex::pathOf(const Place& place) const {
    return QByteArrayView(paths).sliced(place.start, place.length);
}

std::optional<RollIndex::File> RollIndex::find(const QByteArray& path) const {
    // Gives the first path that is not smaller, which may be a different one, so it is compared
    // once more below.
    const auto found = std::lower_bound(files.begin(), files.end(), QByteArrayView(path),
                                        [this](const Place& a, QByteArrayView b) { return pathOf(a) < b; });
    return found != files.end() && pathOf(*found) == path ? std::optional(found->file) : std::nullopt;
}

std::shared_ptr<const RollIndex> RollIndex::of(const QString& root) {
    const QString folder = MHLLocation::folder(root);
    // Taken before the lists are read. If one changes meanwhile, the kept state is already out of
    // date, and the next call reads again.
    const QByteArray state = stateOf(folder);
    {
        const std::lock_guard guard(keepLock);
        const auto known = kept.find(folder);
        if (known != kept.end() && known->state == state) {
            known->lastUse = ++uses;
            return known->index;
        }
    }
    // Read without the lock, so that a slow drive does not hold up others. Two threads may then
    // read the same lists, and the later one replaces the entry of the first.
    const auto generations = MHLReader::history(root);
    if (generations.isEmpty()) return nullptr;
    const auto index = std::make_shared<const RollIndex>(MHLReader::latestHashes(generations));

    const std::lock_guard guard(keepLock);
    const auto old = kept.find(folder);
    // Without this, the files of the replaced index would stay in the count.
    if (old != kept.end()) forget(old);
    kept.insert(folder, {state, index, ++uses});
    keptFiles += index->size();
    // The new entry has the highest use number, so it is not the one to go. A single index above
    // the limit is kept, and whoever still holds a forgotten one can go on using it.
    while (keptFiles > mostFiles && kept.size() > 1)
        forget(std::min_element(kept.begin(), kept.end(),
                                [](const Kept& a, const Kept& b) { return a.lastUse < b.lastUse; }));
    return index;
}
