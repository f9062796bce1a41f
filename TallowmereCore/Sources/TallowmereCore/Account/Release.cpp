/*
 * Reads a release folder's description and checks its content in two steps of very different cost.
 * signer() ties the list of digests to a key, and isWhole() then hashes the files and compares
 * them with that list. isWhole() does not look at the signature, so a caller who cares about the
 * maker needs signer() as well. A TMError on the way comes out as none or false.
 */
#include "Account/Release.h"

#include "Hashing/Hashing.h"
#include "Hashing/Signature.h"
#include "Platform/FolderWalk.h"
#include "Support/JSON.h"
#include "Support/ReadFile.h"

namespace {

constexpr qint64 largestList = 10'000'000;
const QString listName = u"/SHA256SUMS"_s;

// A list can't hold its own digest, nor that of a signature made from the finished list.
const QSet<QString> unlisted{u"SHA256SUMS"_s, u"SHA256SUMS.sig"_s, u"SHA256SUMS.pub"_s};

// The digests by path.
QMap<QString, QString> readList(const QString& folder) {
    QMap<QString, QString> digests;
    // A line is 64 hex digits, two more characters and the path, which therefore begins at 66. If
    // a path comes twice, the later line counts.
    for (const QByteArray& line : readFile(folder + listName, largestList).split('\n'))
        if (!line.isEmpty())
            digests.insert(QString::fromUtf8(line.mid(66)), QString::fromLatin1(line.left(64)));
    return digests;
}

}  // namespace

std::optional<Release> Release::read(const QString& folder) {
    try {
        return fromJSON<Release>(parseJSON(readFile(folder + u"/release.json"_s, 10'000)));
    } catch (const TMError&) {
        return std::nullopt;
    }
}

std::optional<QString> Release::signer(const QString& folder) {
    try {
        const auto key = Signature::signer(readFile(folder + listName + u".pub"_s, 10'000),
                                           readFile(folder + listName + u".sig"_s, 1000),
                                           readFile(folder + listName, largestList));
        return key ? std::optional(SHA256::hex(*key)) : std::nullopt;
    } catch (const TMError&) {
        return std::nullopt;
    }
}

bool Release::isWhole(const QString& folder) {
    try {
        auto missing = readList(folder);
        bool isRight = !missing.isEmpty();
        quint64 room = largest;
        walkFolder(folder, [&](const FolderEntry& entry) {
            if (entry.kind == FolderEntry::Kind::folder) return isRight;
            if (unlisted.contains(entry.path)) return true;
            const QString digest = missing.take(entry.path);
            // The order matters: the hash comes last, so a file that is unlisted, too large or
            // found after a mismatch is not read. After a file of 1,000,000,000 bytes 24,000,000
            // are left, and one of 30,000,000 fails unread.
            isRight = isRight && entry.kind == FolderEntry::Kind::file && !digest.isEmpty() &&
                      entry.size <= room && digest == SHA256::ofFile(folder + u'/' + entry.path);
            // Unsigned, so it must stop at 0 and not wrap round to a huge number.
            room -= std::min(room, entry.size);
            return true;
        });
        // Each path found was taken out, so what remains is listed but not there.
        return isRight && missing.isEmpty();
    } catch (const TMError&) {
        return false;
    }
}
