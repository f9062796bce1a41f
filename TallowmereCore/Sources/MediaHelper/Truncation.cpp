#include "Truncation.h"

#include <algorithm>
#include <string_view>

#include "Facts.h"

namespace {

// The last sample of each track, as the index has it, must lie in the file.
int64_t missingSamples(MediaFile& file) {
    for (unsigned i = 0; i < file.format().nb_streams; ++i) {
        AVStream* stream = file.format().streams[i];
        if (!isVideo(*stream) && stream->codecpar->codec_type != AVMEDIA_TYPE_AUDIO) continue;
        const AVIndexEntry* last =
            avformat_index_get_entry(stream, avformat_index_get_entries_count(stream) - 1);
        if (last && last->size > 0 && last->pos + last->size > file.length())
            return last->pos + last->size - file.length();
    }
    return 0;
}

// Most other files are chains of chunks, each with a name and its length.
struct ChunkFormat {
    std::string_view beginning;  // of the file
    int64_t first;               // where the first chunk lies
    size_t nameSize, lengthSize;
    bool isBigEndian;
    bool countsHead;  // the length includes name and length
    int64_t alignment;
    std::string_view content;  // the chunk that holds the sound
};
constexpr ChunkFormat chunkFormats[] = {
    {"RIFF", 12, 4, 4, false, false, 2, "data"},  // WAV and AVI
    {"RF64", 12, 4, 4, false, false, 2, "data"}, {"BW64", 12, 4, 4, false, false, 2, "data"},
    {"riff", 40, 16, 8, false, true, 8, "data"},  // W64
    {"FORM", 12, 4, 4, true, false, 2, "SSND"},   // AIFF
    {"caff", 8, 4, 8, true, false, 1, "data"},
};

uint64_t number(const uint8_t* bytes, size_t size, bool isBigEndian) {
    uint64_t value = 0;
    for (size_t i = 0; i < size; ++i) value = value << 8 | bytes[isBigEndian ? i : size - 1 - i];
    return value;
}

// What recorders and programs leave there until they know the length.
bool isPlaceholder(uint64_t length, size_t size) {
    const uint64_t most = size == 4 ? UINT32_MAX : UINT64_MAX;
    constexpr uint64_t nearly = 0xfff;
    return length == 0 || length >= most - nearly || (length <= most / 2 && length >= most / 2 - nearly);
}

int64_t missingContent(const MediaFile& file, const ChunkFormat& format) {
    constexpr int mostChunks = 10'000;
    constexpr int64_t slack = 100;  // some programs count a part of the header as content
    uint64_t longLength = 0;        // RF64 has it in a chunk of its own
    int64_t place = format.first;
    for (int i = 0; i < mostChunks; ++i) {
        uint8_t head[28] = {};
        const size_t headSize = format.nameSize + format.lengthSize;
        if (file.readAt(place, head, sizeof head) < headSize) return 0;
        const std::string_view name(reinterpret_cast<const char*>(head), 4);
        const std::string_view type(reinterpret_cast<const char*>(head) + headSize, 4);
        if (name == "RIFF") {  // an AVI file goes on in further ones
            place += 12;
            continue;
        }
        uint64_t length = number(head + format.nameSize, format.lengthSize, format.isBigEndian);
        if (name == "ds64") longLength = number(head + headSize + 8, 8, false);
        const bool isContent = name == format.content || (name == "LIST" && type == "movi");
        if (isContent && length == UINT32_MAX && longLength > 0)
            length = longLength;
        else if (isContent && isPlaceholder(length, format.lengthSize))
            return 0;
        const uint64_t end = uint64_t(place) + length + (format.countsHead ? 0 : headSize);
        if (length > INT64_MAX / 2 || end <= uint64_t(place)) return 0;
        const int64_t missing = int64_t(end) - file.length();
        if (missing > 0) return isContent && missing > slack ? missing : 0;
        place = (int64_t(end) + format.alignment - 1) / format.alignment * format.alignment;
    }
    return 0;
}

// Matroska: one element holds everything behind the header.
int64_t missingOfSegment(const MediaFile& file) {
    int64_t place = 0;
    for (const std::string_view name : {"\x1a\x45\xdf\xa3", "\x18\x53\x80\x67"}) {
        uint8_t head[12] = {};
        if (file.readAt(place, head, sizeof head) < sizeof head) return 0;
        if (name != std::string_view(reinterpret_cast<const char*>(head), 4) || head[4] == 0) return 0;
        const size_t size = size_t(__builtin_clz(head[4]) - 24) + 1;
        const uint64_t mask = (uint64_t(1) << 7 * size) - 1;
        const uint64_t length = number(head + 4, size, true) & mask;
        if (length == mask) return 0;  // not known when it was written
        place += int64_t(4 + size + length);
    }
    return std::max<int64_t>(0, place - file.length());
}

}  // namespace

int64_t missingBytes(MediaFile& file) {
    if (file.isQuickTime()) return missingSamples(file);
    char beginning[4] = {};
    file.readAt(0, beginning, sizeof beginning);
    for (const ChunkFormat& format : chunkFormats)
        if (format.beginning == std::string_view(beginning, sizeof beginning))
            return missingContent(file, format);
    return missingOfSegment(file);
}
