#include "FileParts.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <tuple>
#include <vector>

namespace {

// A chunk is a name of four letters, a length and that many bytes.
bool isChunk(const FileBytes& bytes, int64_t place) {
    uint8_t name[4] = {};
    bytes.readAt(place, name, sizeof name);
    return std::all_of(std::begin(name), std::end(name),
                       [](uint8_t c) { return std::isalnum(c) || c == ' ' || c == '_'; });
}

bool beginsWithChunks(const FileBytes& bytes) {
    constexpr int most = 1000;
    int64_t place = 12;
    for (int i = 0; i < most && isChunk(bytes, place); ++i) {
        uint8_t head[12] = {};
        bytes.readAt(place, head, sizeof head);
        if (std::memcmp(head, "LIST", 4) == 0 && std::memcmp(head + 8, "movi", 4) == 0)
            return place + 12 >= bytes.size || isChunk(bytes, place + 12);
        const int64_t length = head[4] | head[5] << 8 | head[6] << 16 | int64_t(head[7]) << 24;
        place += 8 + length + length % 2;
    }
    // Some cameras are wrong about the length of what lies before the pictures.
    constexpr std::array<uint8_t, 4> list{'L', 'I', 'S', 'T'}, movie{'m', 'o', 'v', 'i'};
    std::vector<uint8_t> begin(1 << 20);
    begin.resize(bytes.readAt(0, begin.data(), begin.size()));
    for (auto found = begin.begin();
         (found = std::search(found, begin.end(), list.begin(), list.end())) != begin.end(); ++found)
        if (begin.end() - found >= 12 && std::equal(movie.begin(), movie.end(), found + 8))
            return isChunk(bytes, found - begin.begin() + 12);
    return false;
}

}  // namespace

int64_t startOf(const AVStream& stream) {
    return stream.start_time == AV_NOPTS_VALUE ? 0 : stream.start_time;
}

size_t FileBytes::readAt(int64_t offset, void* buffer, size_t count) const {
    size_t done = 0;
    while (done < count) {
        const ssize_t got =
            pread(file, static_cast<char*>(buffer) + done, count - done, offset + int64_t(done));
        if (got < 0 && errno == EINTR) continue;
        if (got <= 0) break;
        done += size_t(got);
    }
    return done;
}

// Where an item ends.
std::optional<int64_t> ItemChain::itemEnd(int64_t place, int64_t wanted) const {
    if (format == Format::matroska) return elementEnd(place, wanted);
    uint8_t head[25] = {};
    if (bytes.readAt(place, head, sizeof head) < 17 || std::memcmp(head, "\x06\x0e\x2b\x34", 4) != 0)
        return {};
    if (head[16] < 0x80) return place + 17 + head[16];
    const int lengthSize = head[16] & 0x7f;
    uint64_t length = 0;
    for (int i = 0; i < std::min(lengthSize, 8); ++i) length = length << 8 | head[17 + i];
    if (lengthSize > 8 || length > uint64_t(bytes.size)) return {};
    return place + 17 + lengthSize + int64_t(length);
}

// In Matroska some elements consist of others. The wanted place may lie in one of those.
std::optional<int64_t> ItemChain::elementEnd(int64_t place, int64_t wanted) const {
    constexpr uint32_t segment = 0x18538067, cluster = 0x1f43b675;
    constexpr uint32_t others[] = {0x1a45dfa3, 0x114d9b74, 0x1549a966, 0x1654ae6b, 0x1c53bb6b, 0x1941a469,
                                   0x1043a770, 0x1254c367, 0x5854,     0xe7,       0xa7,       0xab,
                                   0xa3,       0xa0,       0xaf,       0xec,       0xbf};
    uint8_t head[12] = {};
    if (bytes.readAt(place, head, sizeof head) < 2 || head[0] < 0x10) return {};
    const int kindSize = __builtin_clz(head[0]) - 23;
    uint32_t kind = 0;
    for (int i = 0; i < kindSize; ++i) kind = kind << 8 | head[i];
    const bool hasParts = kind == segment || kind == cluster;
    if (!hasParts && std::ranges::find(others, kind) == std::end(others)) return {};

    const uint8_t first = head[kindSize];
    if (first == 0) return {};
    const int lengthSize = __builtin_clz(first) - 23;
    const uint64_t unknown = (uint64_t(1) << 7 * lengthSize) - 1;
    uint64_t length = 0;
    for (int i = 0; i < lengthSize; ++i) length = length << 8 | head[kindSize + i];
    length &= unknown;
    const int64_t content = place + kindSize + lengthSize;
    if (hasParts &&
        (length == unknown || length > uint64_t(bytes.size) || content + int64_t(length) > wanted))
        return content;
    if (length > uint64_t(bytes.size)) return {};
    return content + int64_t(length);
}

void ItemChain::begin(int64_t place) {
    item = place;
    hole_.reset();
}

void ItemChain::follow(const AVPacket* packet) {
    if (hole_) return;
    // In some MXF files one item holds all pictures; then there is nothing to follow.
    if (packet && format == Format::mxf && !itemEnd(packet->pos, packet->pos)) return;
    // What comes behind the pictures.
    constexpr std::array<uint8_t, 14> footer{6, 14, 43, 52, 2, 5, 1, 1, 13, 1, 2, 1, 1, 4};
    constexpr std::array<uint8_t, 4> cues{0x1c, 0x53, 0xbb, 0x6b}, tags{0x12, 0x54, 0xc3, 0x67};
    const int64_t wanted = packet ? packet->pos : bytes.size;
    while (item < wanted) {
        uint8_t kind[footer.size()] = {};
        bytes.readAt(item, kind, sizeof kind);
        const auto is = [&](const auto& known) { return std::equal(known.begin(), known.end(), kind); };
        if (!packet && (is(footer) || is(cues) || is(tags))) return;
        const auto end = itemEnd(item, item);
        if (!end) {
            hole_ = item;
            return;
        }
        item = *end;
    }
}

bool ItemChain::isWhole(int64_t place, int64_t end) const {
    while (place <= end) {
        const auto next = itemEnd(place, end);
        if (!next) return false;
        place = *next;
    }
    return true;
}

// Only its first packets tell how long they are.
bool isWholeTransport(const FileBytes& bytes, int64_t place, int64_t end) {
    constexpr uint8_t mark = 0x47;
    constexpr int64_t longest = 204, sure = 8;
    uint8_t first[longest * (sure + 1)] = {};
    bytes.readAt(0, first, sizeof first);
    int64_t length = 0, start = 0;
    for (const int64_t tried : {188, 192, 204})
        for (int64_t from = 0; from < tried && length == 0; ++from) {
            int64_t marks = 0;
            while (marks < sure && first[from + marks * tried] == mark) ++marks;
            if (marks == sure) std::tie(length, start) = std::pair(tried, from);
        }
    if (length == 0) return false;  // the beginning was overwritten

    // Some recorders fill up the last block of the file.
    const auto isPadding = [&](int64_t from) {
        uint8_t rest[6144] = {};
        return from + int64_t(sizeof rest) >= bytes.size &&
               std::all_of(rest, rest + bytes.readAt(from, rest, sizeof rest),
                           [&](uint8_t byte) { return byte == rest[0] && (byte == 0 || byte == 0xff); });
    };
    std::vector<uint8_t> packets(size_t(length) << 10);
    for (place = start + std::max<int64_t>(0, place - start) / length * length; place < end;
         place += int64_t(packets.size())) {
        const auto count = int64_t(bytes.readAt(place, packets.data(), packets.size()));
        for (int64_t i = 0; i < std::min(count, end - place); i += length)
            if (packets[size_t(i)] != mark) return isPadding(place + i);
    }
    return true;
}

bool hasLostPictureInAVI(const FileBytes& bytes, const AVStream& selected, int64_t time) {
    if (time <= startOf(selected) && !beginsWithChunks(bytes)) return true;
    const auto stream = const_cast<AVStream*>(&selected);  // it is only read
    const int count = avformat_index_get_entries_count(stream);
    const auto isThere = [&](int number) {
        const int64_t place = avformat_index_get_entry(stream, number)->pos;
        char track[3] = {};  // the name begins with its number
        bytes.readAt(place, track, 2);
        return isChunk(bytes, place) && std::atoi(track) == stream->index && std::isdigit(uint8_t(track[0]));
    };
    // Some programs write a wrong index, in which no place is right. It also seems so when the first picture
    // was lost, because FFmpeg counts from there.
    constexpr int samples = 32;
    int right = 0;
    for (int i = 0; i < samples && count > 0; ++i)
        right += isThere(int(int64_t(count - 1) * i / (samples - 1)));
    if (right == 0) return false;

    // A picture may need all others since the last key frame, and some that are stored behind it.
    constexpr int most = 300;
    const int wanted = av_index_search_timestamp(stream, time, AVSEEK_FLAG_BACKWARD | AVSEEK_FLAG_ANY);
    const int key = av_index_search_timestamp(stream, time, AVSEEK_FLAG_BACKWARD);
    const int last = std::min(count - 1, std::max(wanted, 0) + 1 + selected.codecpar->video_delay);
    for (int i = std::max({0, key, wanted - most}); i <= last; ++i)
        if (!isThere(i)) return true;
    if (last < count - 1) return false;
    // The last one is followed by something else, or by the end of the file.
    const AVIndexEntry& entry = *avformat_index_get_entry(stream, last);
    const int64_t end = entry.pos + 8 + entry.size;
    return end + 2 < bytes.size && !isChunk(bytes, end) && !isChunk(bytes, end + 1);
}
