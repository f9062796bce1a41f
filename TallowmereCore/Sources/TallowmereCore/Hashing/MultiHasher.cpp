/*
 * Passes each piece of a stream to one hasher per algorithm and gathers their results by
 * algorithm.
 */
#include "Hashing/MultiHasher.h"

#include <set>

MultiHasher::MultiHasher(const QList<HashAlgorithm>& algorithms) {
    // The set drops duplicates and sorts by the order of the enum.
    for (const HashAlgorithm algorithm : std::set(algorithms.begin(), algorithms.end()))
        hashers.push_back(makeHasher(algorithm));
}

void MultiHasher::update(const void* bytes, size_t count) {
    // Small pieces, so that the second hasher finds in the processor's cache what the first one fetched.
    constexpr size_t pieceSize = 128 * 1024;
    // A single hasher gets everything in one call. With two, 300 KiB go out as 128, 128 and 44
    // KiB, each piece to both before the next.
    const size_t piece = hashers.size() > 1 ? pieceSize : count;
    const auto* at = static_cast<const unsigned char*>(bytes);
    for (size_t left = count; left > 0;) {
        const size_t now = std::min(left, piece);
        for (const auto& hasher : hashers) hasher->update(at, now);
        at += now;
        left -= now;
    }
}

QMap<HashAlgorithm, QString> MultiHasher::finalize() {
    QMap<HashAlgorithm, QString> checksums;
    for (const auto& hasher : hashers) checksums.insert(hasher->algorithm(), hasher->finalize());
    return checksums;
}
