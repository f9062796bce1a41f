#include "MHL/MHLVerifier.h"

#include <errno.h>

#include <QDir>
#include <QHash>
#include <map>

#include "Files/RawIO.h"
#include "MHL/FolderRead.h"
#include "MHL/MHLChain.h"
#include "MHL/MHLIgnore.h"
#include "MHL/MHLLocation.h"
#include "MHL/MHLReader.h"
#include "MHL/MHLRoots.h"
#include "MHL/MHLWriter.h"
#include "Platform/Subfolders.h"
#include "Scan/FileScanner.h"
#include "Support/Paths.h"
#include "Support/TimedCall.h"

namespace {

// The quickest first: one checksum is enough.
constexpr HashAlgorithm ranking[] = {HashAlgorithm::xxh64, HashAlgorithm::xxh3, HashAlgorithm::xxh128,
                                     HashAlgorithm::md5,   HashAlgorithm::sha1, HashAlgorithm::c4};

HashAlgorithm algorithmFor(const MHLFileEntry& entry) {
    for (const HashAlgorithm algorithm : ranking)
        if (entry.hash(algorithm)) return algorithm;
    return mainChecksum;
}

// Which paths the lists leave out. A pattern hides no file that a later list names: it may come from another
// tool or from the card. Tools also read patterns differently, so a file that is there counts even if the
// very list that names it has a pattern for it.
class IgnoreRules {
public:
    explicit IgnoreRules(const QList<MHLGeneration>& generations) {
        for (qsizetype i = 0; i < generations.size(); ++i)
            for (const MHLFileEntry& file : generations[i].files) newest[MHLReader::key(file.path)] = i;
        patterns.resize(generations.size() + 1);
        QStringList later;
        for (qsizetype i = generations.size() - 1; i >= 0; --i) {
            later << generations[i].ignorePatterns;
            later.removeDuplicates();
            patterns[i] = later;
        }
    }

    bool hides(const QString& path, bool isThere) const {
        const auto list = newest.constFind(MHLReader::key(path));
        const qsizetype first = list == newest.constEnd() ? 0 : *list + (isThere ? 1 : 0);
        return MHLIgnore::matchesAny(patterns[first], path);
    }

private:
    QHash<QString, qsizetype> newest;  // the number of the last list that names a file
    QList<QStringList> patterns;       // of each list and all later ones; the last is empty
};

// Everything there is to know before the first file is read.
struct Preparation {
    MHLReader::Entries expected;
    QList<QString> chainProblems;
    QList<ScannedFile> files;  // to check
    QStringList directories;
    QList<QString> missing;
    bool isSearched = false;  // no folder was left out because it could not be read
};

Preparation prepare(const QString& root, Heartbeat& heart) {
    const auto beat = [&heart] { heart.beat(); };
    const MHLReader::History history = MHLReader::fullHistory(root, beat);
    if (history.generations.isEmpty()) {
        throw TMError::message(text("Keine MHL in %1", "No MHL in %1", root));
    }
    Preparation result;
    const QString folder = MHLLocation::folder(root);
    beat();
    result.chainProblems = MHLChain::load(folder).verify(folder);
    for (const QString& name : history.unreadable) result.chainProblems << u"unreadable "_s + name;

    const ScanResult scan = FileScanner().scan(root, beat);
    if (scan.unreadable.contains(u"."_s)) throw TMError::io(u"open "_s + root, EIO);
    result.isSearched = scan.unreadable.isEmpty();
    result.directories = scan.directories;

    const IgnoreRules ignore(history.generations);
    result.expected = MHLReader::expectedHashes(history.generations);
    QSet<QString> found;
    for (const ScannedFile& file : scan.files) {
        if (ignore.hides(file.relativePath, true)) continue;
        result.files << file;
        found << MHLReader::key(file.relativePath);
    }
    for (auto entry = result.expected.begin(); entry != result.expected.end(); ++entry)
        if (!found.contains(entry.key()) && !ignore.hides(entry->path, false)) result.missing << entry->path;
    result.missing.sort();
    return result;
}

// What the lists of a root name, and would check.
class NamedFiles {
public:
    NamedFiles(const QString& root, const std::function<void()>& onList) : root(root) {
        try {
            const MHLReader::History history = MHLReader::fullHistory(root, onList);
            isWhole = !history.generations.isEmpty() && history.unreadable.isEmpty();
            files = MHLReader::expectedHashes(history.generations);
            const IgnoreRules ignore(history.generations);
            for (auto file = files.begin(); file != files.end();)
                file = ignore.hides(file->path, true) ? files.erase(file) : std::next(file);
        } catch (const TMError& error) {
            if (error.isCancelled()) throw;
            // The check of this root will say what is wrong.
        }
    }

    bool includes(const NamedFiles& inner) const {
        const QString prefix = Paths::below(inner.root, root).value_or(QString()) + u'/';
        return inner.isWhole && std::all_of(inner.files.begin(), inner.files.end(), [&](const auto& file) {
                   return files.contains(MHLReader::key(prefix + file.path));
               });
    }

    const QString root;

private:
    MHLReader::Entries files;
    bool isWhole = false;
};

// Other tools seal whole days and drives with the rolls that lie in them. Such a roll is checked by itself
// unless the outer lists name all its files: clips may have come later.
QStringList withoutCovered(QStringList roots, const std::function<void()>& onList) {
    roots.sort();  // outer ones first
    QStringList counted;
    std::map<QString, NamedFiles> outer;  // few folders lie in each other, and lists can be large
    for (const QString& root : std::as_const(roots)) {
        std::optional<NamedFiles> own;
        const bool isCovered = std::any_of(counted.cbegin(), counted.cend(), [&](const QString& other) {
            if (!Paths::liesIn(root, other)) return false;
            if (!own) own.emplace(root, onList);
            return outer.try_emplace(other, other, onList).first->second.includes(*own);
        });
        if (!isCovered) counted << root;
    }
    return counted;
}

// Of the lists without a root: those that did not move elsewhere together with it.
QStringList lostRoots(const QStringList& orphans, const QStringList& roots,
                      const std::function<void()>& onFolder) {
    QSet<QString> present;
    for (const QString& root : orphans.isEmpty() ? QStringList() : roots) {
        if (onFolder) onFolder();
        for (const QString& list : MHLChain::looseLists(MHLLocation::folder(root))) present << list;
    }
    QStringList lost;
    for (const QString& folder : orphans) {
        const QStringList lists = MHLChain::looseLists(folder);
        if (std::ranges::none_of(lists, [&](const QString& list) { return present.contains(list); }))
            lost << MHLLocation::dataRoot(folder);
    }
    lost.sort();
    return lost;
}

}  // namespace

MHLVerifyResult MHLVerifier::verify(const QString& root, bool writeGeneration,
                                    const MHLCreator& creator) const {
    MHLVerifyResult result;
    result.root = root;
    result.date = currentDate();
    const SystemClock clock;

    const auto prepared = callWhileAlive(
        patience, [root](Heartbeat& heart) { return prepare(root, heart); }, cancel.get());
    if (!prepared) throw TMError::io(u"read "_s + root, ETIMEDOUT);
    // Otherwise every file of a drive that has just gone would count as missing.
    if (!prepared->isSearched && !FolderRead{cancel, nullptr, nullptr, patience}.canReadLists(root))
        throw TMError::io(u"read "_s + root, EIO);
    result.chainProblems = prepared->chainProblems;
    result.missing = prepared->missing;

    QList<ScannedFile> files;  // that are listed
    std::vector<FolderRead::File> toRead;
    quint64 planned = 0;
    for (const ScannedFile& file : prepared->files) {
        planned += file.size;
        const auto entry = prepared->expected.constFind(MHLReader::key(file.relativePath));
        if (entry == prepared->expected.constEnd()) {
            result.notInMHL << file.relativePath;
        } else {
            files << file;
            toRead.push_back({file.relativePath, file.size, algorithmFor(*entry)});
        }
    }

    quint64 done = 0;
    const auto onBlock = [&](quint64 bytes) {
        done += bytes;
        if (onProgress) onProgress(done, planned);
    };
    const auto outcomes = FolderRead{cancel, onBlock, nullptr, patience}.check(root, toRead);
    if (cancel) cancel->throwIfCancelled();

    QList<MHLWriter::FileInput> checked;
    for (qsizetype i = 0; i < files.size(); ++i) {
        const ScannedFile& file = files[i];
        const HashAlgorithm algorithm = toRead[size_t(i)].algorithm;
        const auto& hash = outcomes[size_t(i)].hash;  // none when the file cannot be read
        const MHLFileEntry& entry = *prepared->expected.constFind(MHLReader::key(file.relativePath));
        ++result.checkedFiles;
        result.checkedBytes += file.size;
        if (entry.size != 0 && entry.size != file.size) result.sizeMismatch << file.relativePath;
        const bool isEqual = hash && entry.hash(algorithm) == hash;
        (isEqual ? result.ok : result.mismatched) << file.relativePath;
        if (!hash) continue;
        checked << MHLWriter::FileInput{file.relativePath,
                                        file.size,
                                        file.modificationDate,
                                        {{algorithm, *hash}},
                                        isEqual ? MHLAction::verified : MHLAction::failed,
                                        clock.now()};
    }
    if (writeGeneration && !checked.isEmpty()) {
        MHLWriter{creator, clock, QTimeZone::systemTimeZone()}.writeGeneration(
            root, checked, prepared->directories, u"in-place"_s);
    }
    return result;
}

MHLVerifier::Roots MHLVerifier::mhlRoots(const QString& below, int maxDepth,
                                         const std::function<void()>& onFolder) {
    const QString top = QDir::cleanPath(below);
    MHLRoots roots;
    Roots result;
    QStringList orphans;
    const std::function<void(const QString&, int)> search = [&](const QString& folder, int depth) {
        if (onFolder) onFolder();
        const QString lists = folder + u"/ascmhl"_s;
        if (MHLLocation::hasMHL(lists)) {
            roots.add(lists);
            if (!RawIO::stat(MHLLocation::dataRoot(lists))) orphans << lists;
        }
        if (depth == maxDepth) return;
        const Subfolders inside(folder);
        if (inside.error != 0 && !Subfolders::isSystems(folder, top)) result.unlisted << folder;
        for (const QString& name : inside.names) search(folder + u'/' + name, depth + 1);
    };
    search(top, 0);
    result.folders = withoutCovered(roots.found(), onFolder);
    result.lost = lostRoots(orphans, roots.found(), onFolder);
    return result;
}
