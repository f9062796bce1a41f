#pragma once

#include <QString>
#include <optional>

// A part of a file, as a "Range" header asks for it.
struct ByteRange {
    qint64 lower = 0;
    qint64 upper = 0;  // the last byte itself

    qint64 length() const { return upper - lower + 1; }

    // Only one range, in bytes: "bytes=0-499", "bytes=500-" or "bytes=-200". No value for anything else, nor
    // for a range that begins behind the end of the file.
    static std::optional<ByteRange> parse(const QString& header, qint64 fileSize);

    bool operator==(const ByteRange&) const = default;
};
