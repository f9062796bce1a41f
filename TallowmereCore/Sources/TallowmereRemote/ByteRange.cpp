/*
 * Turns a "Range" header into first and last byte, both within the file, or into no value.
 */
#include "TallowmereRemote/ByteRange.h"

#include "Support/Numbers.h"
#include "Support/Text.h"

std::optional<ByteRange> ByteRange::parse(const QString& header, qint64 fileSize) {
    const auto unit = "bytes="_L1;
    if (fileSize < 1 || !header.startsWith(unit) || header.contains(u',')) return std::nullopt;
    const QString range = header.mid(unit.size());
    const qsizetype dash = range.indexOf(u'-');
    if (dash < 0) return std::nullopt;
    const QString left = Text::trimmed(range.left(dash));
    const QString right = Text::trimmed(range.mid(dash + 1));
    const auto last = Numbers::whole(right);

    if (left.isEmpty()) {  // the last so many bytes
        if (!last || *last < 1) return std::nullopt;
        // On 1000 bytes, "bytes=-200" gives 800 to 999. Asking for more than there is gives the
        // whole file.
        return ByteRange{std::max<qint64>(fileSize - *last, 0), fileSize - 1};
    }
    const auto first = Numbers::whole(left);
    if (!first || *first < 0 || *first >= fileSize) return std::nullopt;
    if (right.isEmpty()) return ByteRange{*first, fileSize - 1};
    if (!last || *last < *first) return std::nullopt;
    // An end behind the file is cut: "bytes=900-2000" on 1000 bytes gives 900 to 999.
    return ByteRange{*first, std::min(*last, fileSize - 1)};
}
