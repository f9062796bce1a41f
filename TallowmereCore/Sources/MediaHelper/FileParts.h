#pragma once

extern "C" {
#include <libavformat/avformat.h>
}

#include <cstddef>
#include <cstdint>
#include <optional>

// How the parts of media files follow each other, in formats where FFmpeg goes on behind a part that was
// overwritten as if nothing had been there.

// What is in an open file.
struct FileBytes {
    int file = -1;
    int64_t size = 0;

    // At most `count` bytes from a place in the file; less only at its end.
    size_t readAt(int64_t offset, void* buffer, size_t count) const;
};

// MXF and Matroska files are chains of items, each with its kind, a length and that many bytes.
class ItemChain {
public:
    enum class Format { mxf, matroska };
    ItemChain(const FileBytes& bytes, Format format) : bytes(bytes), format(format) {}

    // Whether there is an item at a place. If it reaches beyond the wanted place and consists of others, the
    // first of those counts.
    bool hasItem(int64_t place, int64_t wanted) const { return itemEnd(place, wanted).has_value(); }
    bool isWhole(int64_t place, int64_t end) const;  // items without a gap

    // Follows the items from a place, packet by packet, and from the last one up to what comes behind the
    // pictures.
    void begin(int64_t place);
    void follow(const AVPacket* packet);
    // Where there should have been one.
    const std::optional<int64_t>& hole() const { return hole_; }

private:
    std::optional<int64_t> itemEnd(int64_t place, int64_t wanted) const;
    std::optional<int64_t> elementEnd(int64_t place, int64_t wanted) const;

    FileBytes bytes;
    Format format;
    int64_t item = 0;  // behind the last one that was seen
    std::optional<int64_t> hole_;
};

// A transport stream is a row of short packets, each with the same mark.
bool isWholeTransport(const FileBytes& bytes, int64_t place, int64_t end);

// An AVI file is a row of chunks, and its index says where each picture lies. Whether one of those up to a
// time does not lie there.
bool hasLostPictureInAVI(const FileBytes& bytes, const AVStream& stream, int64_t time);

// The time of a stream's first picture or sound.
int64_t startOf(const AVStream& stream);
