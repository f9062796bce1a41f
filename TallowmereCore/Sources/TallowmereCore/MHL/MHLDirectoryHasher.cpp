/*
 * Turns the checksums of single files into two checksums for each folder, in one pass over a flat
 * tree and without recursion. Digests collect in a slot for their depth until the folder that
 * holds them comes up, takes the slot and hands its own digests one level up. This needs the order
 * of the tree: a folder that came before its contents would get the digest of an empty one.
 */
#include "MHL/MHLDirectoryHasher.h"

#include <QMap>

#include "Hashing/Hashing.h"
#include "Hashing/StreamingHasher.h"

namespace {

// The checksums of what lies in one folder.
struct Contents {
    QStringList content;
    QStringList structure;
};

class Digests {
public:
    explicit Digests(HashAlgorithm algorithm) : algorithm(algorithm) {}

    // Lists of other tools may hold upper-case digits, which would sort differently.
    QString plain(const QString& hash) const {
        return algorithm == HashAlgorithm::c4 ? hash : hash.toLower();
    }

    // The name's bytes come before the digest, so a rename changes the structure of the folders
    // above while their content stays the same.
    QString named(const QString& name, const QString& hash) const {
        return Hashing::hash(name.toUtf8() + Hashing::digestBytes(hash, algorithm), algorithm);
    }

    QString ofList(QStringList hashes) const {
        // The texts hold nothing but ASCII, so this is also the order of their bytes.
        hashes.sort();
        const auto hasher = makeHasher(algorithm);
        for (const QString& hash : hashes) hasher->update(Hashing::digestBytes(hash, algorithm));
        return hasher->finalize();
    }

private:
    const HashAlgorithm algorithm;
};

}  // namespace

QMap<QString, MHLDirectoryHasher::Hashes> MHLDirectoryHasher::compute(
    const std::vector<MHLTreeEntry>& tree, const std::function<QString(qsizetype)>& hash,
    HashAlgorithm algorithm) {
    const Digests digests(algorithm);
    QMap<QString, Hashes> result;
    std::vector<Contents> open(1);  // by depth; a folder comes after its contents, which are one level deeper
    // Taking the slot also empties it; otherwise the next folder of this depth would inherit these
    // digests.
    const auto close = [&](qsizetype depth) {
        const Contents contents = std::exchange(open[size_t(depth)], {});
        return Hashes{digests.ofList(contents.content), digests.ofList(contents.structure)};
    };
    for (const MHLTreeEntry& entry : tree) {
        // A folder at depth 2 reads slot 3 even when it is empty, so four slots must exist by
        // then.
        if (open.size() < size_t(entry.depth) + 2) open.resize(size_t(entry.depth) + 2);
        Hashes hashes;
        if (entry.isFolder()) {
            hashes = close(entry.depth + 1);
            result.insert(entry.path, hashes);
        } else {
            hashes.content = hashes.structure = digests.plain(hash(entry.file));
        }
        Contents& parent = open[size_t(entry.depth)];
        parent.content << hashes.content;
        parent.structure << digests.named(entry.name(), hashes.structure);
    }
    result.insert({}, close(0));
    return result;
}

QMap<QString, MHLDirectoryHasher::Hashes> MHLDirectoryHasher::compute(const QMap<QString, QString>& files,
                                                                      const QStringList& directories,
                                                                      HashAlgorithm algorithm) {
    // Keys and values of a map come in the same order, so a place among the keys also finds the
    // checksum.
    const QStringList hashes = files.values();
    return compute(
        mhlTree(files.keys(), directories), [&](qsizetype file) { return hashes[file]; }, algorithm);
}
