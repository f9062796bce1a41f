/*
 * Finds roll folders on the given drives that already hold files of a scanned card, and counts how
 * many of those files still match. check() searches all drives in parallel and compares the card
 * with each roll's index by path and size. Then it reads from the card only what some candidate
 * lists, and compares those checksums with the ones in the roll's lists. The copies themselves are
 * not read again: on the drive only presence and size are looked at. A file's number, its place in
 * the scan, ties keys, candidates and hashes together.
 */
#include "MHL/ExistingCopies.h"

#include <QDir>
#include <future>
#include <set>

#include "Cards/MediaTypes.h"
#include "Files/RawIO.h"
#include "MHL/FolderRead.h"
#include "MHL/ListedFiles.h"
#include "MHL/MHLRoots.h"
#include "MHL/RollIndex.h"
#include "Platform/Subfolders.h"
#include "Support/TimedCall.h"
#include "Volumes/PhysicalIdentity.h"

namespace {

using ExistingCopies::Drive;
using Token = std::shared_ptr<CancelToken>;

// The drive's root is the first level, so a roll seven folders below it is still found and one
// eight below is not.
constexpr int depthOfSearch = 8;
// Counted over the whole drive, not per folder. Past it, the search ends with the rolls found so
// far.
constexpr qint64 entriesPerDrive = 300'000;

bool isCancelled(const Token& cancel) {
    return cancel && cancel->isCancelled();
}

// A roll folder that holds at least half of the card's files, as far as sizes tell.
struct Candidate {
    Drive drive;
    QString rollFolder;
    // A file whose list has no xxh64 stays here with an empty checksum. It counts towards the
    // half, but countMatches() never accepts it.
    std::vector<std::pair<qsizetype, std::optional<quint64>>>
        files;  // number on the card, checksum on the drive
};

struct Card {
    QList<ScannedFile> files;
    // Runs parallel to the files: keys[i] belongs to files[i], and candidate() relies on that.
    std::vector<QByteArray> keys;  // their paths as the indexes know them
    std::set<qsizetype> telling;   // those that are no other card's; see tellingFiles()
};
using CardPtr = std::shared_ptr<const Card>;

// Cameras write the same small files on every card, and what is empty is alike on all of them. Only where
// there is nothing else do they tell anything.
std::set<qsizetype> tellingFiles(const QList<ScannedFile>& files) {
    std::set<qsizetype> footage, all;
    for (qsizetype i = 0; i < files.size(); ++i) {
        all.insert(i);
        if (files[i].size > 0 && MediaTypes::isFootage(files[i].relativePath)) footage.insert(i);
    }
    // With two clips and ten files that are not footage, only the numbers of the two clips come
    // back. Without the clips, all ten do.
    return footage.empty() ? all : footage;
}

bool liesThere(ListedFiles& places, const ScannedFile& file) {
    const auto place = places.find(file.relativePath);
    return place && place->size == file.size;
}

std::optional<Candidate> candidate(const Card& card, const Drive& drive, const QString& roll) {
    // Doubling the count avoids rounding: of 5 files, 2 are too few (4 < 5) and 3 are enough (6 >=
    // 5).
    const auto isHalf = [&](size_t count) { return 2 * count >= size_t(card.files.size()); };
    const auto index = RollIndex::of(roll);
    // An index with fewer entries than half the card cannot reach the half below, so the lookups
    // are spared.
    if (!index || !isHalf(index->size())) return std::nullopt;
    Candidate result{drive, roll, {}};
    for (qsizetype i = 0; i < card.files.size(); ++i) {
        const auto listed = index->find(card.keys[size_t(i)]);
        // A file listed with another size is left out here, which also keeps it from being read
        // from the card on this roll's account.
        if (listed && listed->size == card.files[i].size) result.files.emplace_back(i, listed->xxh64);
    }
    const bool isAnyTelling = std::ranges::any_of(
        result.files, [&](const auto& file) { return card.telling.contains(file.first); });
    // Both are needed: enough files by number, and one among them that could not come from just
    // any card.
    if (!isHalf(result.files.size()) || !isAnyTelling) return std::nullopt;
    // Lists outlive the footage. Where nothing is left, the card need not be read.
    ListedFiles places(roll);
    // One file still in place is enough to keep the roll. How many are left is counted later, in
    // countMatches().
    const bool isThere = std::any_of(result.files.begin(), result.files.end(), [&](const auto& file) {
        return liesThere(places, card.files[file.first]);
    });
    return isThere ? std::optional(result) : std::nullopt;
}

std::vector<Candidate> candidates(const Card& card, const Drive& drive, const Token& cancel,
                                  Heartbeat& heart) {
    std::vector<Candidate> found;
    const auto beat = [&heart] { heart.beat(); };
    for (const QString& roll :
         ExistingCopies::rollFolders(drive.root, depthOfSearch, entriesPerDrive, cancel, beat)) {
        // Cancelling keeps the rolls matched so far and skips the rest.
        if (isCancelled(cancel)) break;
        heart.beat();
        // The try lies inside the loop, so that lists that cannot be read cost one roll and not
        // the whole drive.
        try {
            if (auto match = candidate(card, drive, roll)) found.push_back(std::move(*match));
        } catch (const TMError&) {
            // Its lists cannot be read.
        }
    }
    return found;
}

// All drives are looked through at the same time.
std::vector<Candidate> candidates(const CardPtr& card, const QList<Drive>& drives, const Token& cancel) {
    std::vector<std::future<std::vector<Candidate>>> searches;
    for (const Drive& drive : drives) {
        // Card, drive and token are captured by value here and in the search below, so that a
        // search that outlives the wait for it still owns what it uses.
        searches.push_back(std::async(std::launch::async, [card, drive, cancel]() -> std::vector<Candidate> {
            try {
                const auto search = [card, drive, cancel](Heartbeat& heart) {
                    return candidates(*card, drive, cancel, heart);
                };
                // A drive that stops answering gives no value and simply adds no candidates. The
                // other drives are not affected.
                return callWhileAlive(devicePatience, search, cancel.get())
                    .value_or(std::vector<Candidate>());
            } catch (const TMError&) {
                return {};  // cancelled
            }
        }));
    }
    std::vector<Candidate> all;
    // The results are collected in the order of the drives, whichever finishes first. That order
    // decides ties in best().
    for (auto& search : searches)
        for (Candidate& found : search.get()) all.push_back(std::move(found));
    return all;
}

using CardHashes = QHash<qsizetype, quint64>;  // by the files' numbers

// Reads those files of the card that any candidate may hold.
CardHashes hashCard(const Card& card, const QString& root, const std::vector<Candidate>& candidates,
                    const Token& cancel, const std::function<void(qint64, qint64)>& progress) {
    // A set, so that a file listed by several rolls is read from the card once.
    std::set<qsizetype> wanted;
    for (const Candidate& candidate : candidates)
        for (const auto& file : candidate.files) wanted.insert(file.first);
    std::vector<FolderRead::File> files;
    for (const qsizetype number : wanted)
        files.push_back({card.files[number].relativePath, card.files[number].size, HashAlgorithm::xxh64});

    qint64 done = 0;
    FolderRead read{cancel};
    read.onFile = [&] {
        ++done;
        if (progress) progress(done, qint64(files.size()));
    };
    CardHashes hashes;
    try {
        // The outcomes follow the order of the set. With wanted files 2, 5 and 9, the second
        // outcome belongs to file 5, so the iterator has to advance even when an outcome has no
        // hash.
        auto number = wanted.begin();
        for (const FolderRead::Outcome& outcome : read.run(root, files)) {
            // The reader gives hexadecimal text, while the indexes hold xxh64 as a number.
            if (outcome.hash) hashes[*number] = outcome.hash->toULongLong(nullptr, 16);
            ++number;
        }
    } catch (const TMError&) {
        // Without the card there is nothing to compare.
    }
    return hashes;
}

qint64 countMatches(const Card& card, const Candidate& candidate, const CardHashes& hashes,
                    Heartbeat& heart) {
    // The drive is looked at again with a fresh cache, since reading the card in between can take
    // long and files may have gone meanwhile.
    ListedFiles places(candidate.rollFolder);
    qint64 count = 0;
    bool isAnyTelling = false;
    for (const auto& [number, checksum] : candidate.files) {
        heart.beat();
        const auto hash = hashes.constFind(number);
        // Three things rule a file out: the card gave no hash for it, the list has another
        // checksum or none, or it no longer lies there with that size.
        if (hash == hashes.constEnd() || checksum != *hash || !liesThere(places, card.files[number]))
            continue;
        ++count;
        isAnyTelling |= card.telling.contains(number);
    }
    // If only files that tell nothing were matched, the count drops to 0 and check() reports no
    // match for this roll.
    return isAnyTelling ? count : 0;
}

}  // namespace

std::optional<ExistingCopies::Match> ExistingCopies::Result::best() const {
    // Among equals the first wins: with 40, 52 and 52 matched files, the second match is returned.
    const auto most = std::max_element(matches.begin(), matches.end(),
                                       [](const Match& a, const Match& b) { return a.matched < b.matched; });
    return most == matches.end() ? std::nullopt : std::optional(*most);
}

QList<ExistingCopies::Match> ExistingCopies::Result::completeDrives() const {
    QList<Match> complete = matches;
    // Without the test for a total below 1, a match of 0 out of 0 files would pass as complete.
    complete.removeIf([](const Match& match) { return match.total < 1 || match.matched != match.total; });
    return complete;
}

bool ExistingCopies::Result::isBackedUp() const {
    // Only complete copies are handed on, so two rolls with half of the card each do not add up to
    // a backup.
    QStringList identities;
    for (const Match& match : completeDrives()) identities << match.physicalIdentity;
    return PhysicalIdentity::separateDrives(identities) >= 2;
}

ExistingCopies::Result ExistingCopies::check(const ScanResult& scan, const QString& cardRoot,
                                             const QList<Drive>& drives,
                                             const std::shared_ptr<CancelToken>& cancel,
                                             const std::function<void(qint64, qint64)>& progress) {
    Result result;
    // An empty card has no matches, so each match that is reported has a total of at least 1.
    if (scan.files.isEmpty()) return result;
    const auto card = std::make_shared<Card>(Card{scan.files, {}, tellingFiles(scan.files)});
    // The keys have to be filled in before candidates() shares the card with its threads, which
    // read it without a lock.
    for (const ScannedFile& file : scan.files)
        card->keys.push_back(MHLReader::key(file.relativePath).toUtf8());
    const std::vector<Candidate> found = candidates(card, drives, cancel);
    // Without a candidate, the card is not read at all.
    if (found.empty()) return result;
    const auto hashes = hashCard(*card, cardRoot, found, cancel, progress);
    for (const Candidate& candidate : found) {
        const auto count = [card, candidate, hashes](Heartbeat& heart) {
            return countMatches(*card, candidate, hashes, heart);
        };
        // A drive that falls silent during the count is treated as 0 matches and left out of the
        // result.
        const qint64 matched = callWhileAlive(devicePatience, count).value_or(0);
        if (matched > 0)
            result.matches << Match{candidate.drive.name, candidate.rollFolder, matched, scan.files.size(),
                                    candidate.drive.physicalIdentity};
    }
    return result;
}

QStringList ExistingCopies::rollFolders(const QString& drive, int maxDepth, qint64 limit,
                                        const std::shared_ptr<CancelToken>& cancel,
                                        const std::function<void()>& alive) {
    // Goes through the drive level by level, not branch by branch. Each level is visited twice:
    // first for its list folders, then for the folders below. Every early return hands over what
    // was found until then.
    MHLRoots roots;
    QStringList level{QDir::cleanPath(drive)};
    qint64 entries = 0;
    for (int depth = 0; depth < maxDepth && !level.isEmpty(); ++depth) {
        // The lists of a whole level come first, so that the files of a few large rolls do not use up the
        // limit before the others are found.
        for (const QString& folder : level) {
            if (isCancelled(cancel)) return roots.found();
            if (alive) alive();
            const QString lists = folder + u"/ascmhl"_s;
            const auto status = RawIO::stat(lists);
            // A plain file named ascmhl does not make a roll.
            if (!status || !S_ISDIR(status->st_mode)) continue;
            if (++entries > limit) return roots.found();
            roots.add(lists);
        }
        QStringList next;
        for (const QString& folder : level) {
            if (alive) alive();
            const Subfolders below(folder);
            entries += below.entries;
            // The entries of a folder are added before the limit is tested: at 299,990, a folder
            // with 20 more gives 300,010 and ends the search. The rolls of the current level are
            // already in by then.
            if (entries > limit || isCancelled(cancel)) return roots.found();
            for (const QString& name : below.names)
                if (name != QLatin1String("ascmhl")) next << folder + u'/' + name;
        }
        level = next;
    }
    return roots.found();
}
