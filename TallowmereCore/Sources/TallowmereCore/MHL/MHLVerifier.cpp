#include "MHL/MHLVerifier.h"

#include <errno.h>

#include <QDir>
#include <QHash>

#include "MHL/FolderRead.h"
#include "MHL/MHLChain.h"
#include "MHL/MHLIgnore.h"
#include "MHL/MHLLocation.h"
#include "MHL/MHLReader.h"
#include "MHL/MHLRoots.h"
#include "MHL/MHLWriter.h"
#include "Platform/Subfolders.h"
#include "Scan/FileScanner.h"
#include "Support/TimedCall.h"

namespace {

// The quickest first: one checksum is enough.
constexpr HashAlgorithm ranking[] = {HashAlgorithm::xxh64, HashAlgorithm::xxh3, HashAlgorithm::xxh128,
                                     HashAlgorithm::md5,   HashAlgorithm::sha1, HashAlgorithm::c4};

HashAlgorithm algorithmFor(const MHLFileEntry& entry) {
    for (const HashAlgorithm algorithm : ranking)
        if (entry.hash(algorithm)) return algorithm;
    return HashAlgorithm::xxh64;
}

// Which paths the lists leave out. A pattern hides no file that a later list names: it may come from another
// tool or from the card.
class IgnoreRules {
public:
    explicit IgnoreRules(const QList<MHLGeneration>& generations) {
        for (qsizetype i = 0; i < generations.size(); ++i)
            for (const MHLFileEntry& file : generations[i].files) newest[MHLReader::key(file.path)] = i;
        patterns.resize(generations.size());
        QStringList later;
        for (qsizetype i = generations.size() - 1; i >= 0; --i) {
            later << generations[i].ignorePatterns;
            later.removeDuplicates();
            patterns[i] = later;
        }
    }

    bool hides(const QString& path) const {
        return MHLIgnore::matchesAny(patterns[newest.value(MHLReader::key(path), 0)], path);
    }

private:
    QHash<QString, qsizetype> newest;  // the number of the last list that names a file
    QList<QStringList> patterns;       // of each list and all later ones
};

// Everything there is to know before the first file is read.
struct Preparation {
    MHLReader::Entries expected;
    QList<QString> chainProblems;
    QList<ScannedFile> files;  // to check
    QStringList directories;
    QList<QString> missing;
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
    // Otherwise every file of a drive that just failed would count as missing.
    if (scan.unreadable.contains(u"."_s)) throw TMError::io(u"open "_s + root, EIO);
    result.directories = scan.directories;

    const IgnoreRules ignore(history.generations);
    result.expected = MHLReader::expectedHashes(history.generations);
    QSet<QString> found;
    for (const ScannedFile& file : scan.files) {
        if (ignore.hides(file.relativePath)) continue;
        result.files << file;
        found << MHLReader::key(file.relativePath);
    }
    for (auto entry = result.expected.begin(); entry != result.expected.end(); ++entry)
        if (!found.contains(entry.key()) && !ignore.hides(entry->path)) result.missing << entry->path;
    result.missing.sort();
    return result;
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
    const auto outcomes = FolderRead{cancel, onBlock, nullptr, true, patience}.run(root, toRead);
    for (const FolderRead::Outcome& outcome : outcomes)
        if (outcome.error) throw *outcome.error;
    if (cancel) cancel->throwIfCancelled();

    QList<MHLWriter::FileInput> checked;
    for (qsizetype i = 0; i < files.size(); ++i) {
        const ScannedFile& file = files[i];
        const HashAlgorithm algorithm = toRead[size_t(i)].algorithm;
        const QString hash = outcomes[size_t(i)].hash.value();
        const MHLFileEntry& entry = *prepared->expected.constFind(MHLReader::key(file.relativePath));
        ++result.checkedFiles;
        result.checkedBytes += file.size;
        if (entry.size != 0 && entry.size != file.size) result.sizeMismatch << file.relativePath;
        const bool isEqual = entry.hash(algorithm) == hash;
        (isEqual ? result.ok : result.mismatched) << file.relativePath;
        checked << MHLWriter::FileInput{file.relativePath,
                                        file.size,
                                        file.modificationDate,
                                        {{algorithm, hash}},
                                        isEqual ? MHLAction::verified : MHLAction::failed,
                                        clock.now()};
    }
    if (writeGeneration && !checked.isEmpty()) {
        MHLWriter{creator, clock, QTimeZone::systemTimeZone()}.writeGeneration(
            root, checked, prepared->directories, u"in-place"_s);
    }
    return result;
}

QStringList MHLVerifier::mhlRoots(const QString& below, int maxDepth) {
    MHLRoots roots;
    const std::function<void(const QString&, int)> search = [&](const QString& folder, int depth) {
        const QString lists = folder + u"/ascmhl"_s;
        if (MHLLocation::hasMHL(lists)) {
            roots.add(lists);
        } else if (depth < maxDepth) {
            for (const QString& name : Subfolders(folder).names) search(folder + u'/' + name, depth + 1);
        }
    };
    search(QDir::cleanPath(below), 0);
    QStringList found = roots.found();
    found.sort();
    return found;
}
