/*
 * Reads the first sample of a timecode track, which is a frame number, and joins it with the
 * counting rules from the track's description. Both widths of track use the same description
 * layout. For the 32-bit kind it comes from FFmpeg's extradata, for the 64-bit kind from a walk
 * through the file's nested boxes. Whatever is too short or malformed gives no result.
 */
#include "TimecodeTrack.h"

#include <array>
#include <cstring>

extern "C" {
#include <libavutil/intreadwrite.h>
}

namespace {

constexpr uint32_t timecode32 = MKTAG('t', 'm', 'c', 'd');
constexpr uint32_t timecode64 = MKTAG('t', 'c', '6', '4');

// Reserved (4 bytes), flags (4), time scale (4), frame duration (4), frames per second (1).
using Description = std::array<uint8_t, 17>;

// One name for each level of nesting; findDescription calls itself with the next level for the
// content of a matching box.
constexpr std::array<uint32_t, 6> pathToDescriptions = {
    MKTAG('m', 'o', 'o', 'v'), MKTAG('t', 'r', 'a', 'k'), MKTAG('m', 'd', 'i', 'a'),
    MKTAG('m', 'i', 'n', 'f'), MKTAG('s', 't', 'b', 'l'), MKTAG('s', 't', 's', 'd'),
};

// FFmpeg keeps the description of "tmcd" tracks only, so that of a "tc64" track is looked up in the file: the
// first one there is.
bool findDescription(const MediaFile& file, int64_t from, int64_t end, size_t level, Description& found) {
    for (int boxes = 0; boxes < 10'000 && end - from >= 8; ++boxes) {
        uint8_t header[16];
        const size_t got = file.readAt(from, header, sizeof header);
        if (got < 8) return false;
        int64_t size = AV_RB32(header);
        int64_t content = from + 8;
        // A size of 1 means that the real one follows in 8 more bytes, so the content begins 16
        // bytes into the box instead of 8.
        if (size == 1) {
            if (got < 16) return false;
            size = int64_t(AV_RB64(header + 8));
            content += 8;
        }
        if (size == 0) size = end - from;  // the last one
        // A box must hold its own header and stay inside its parent. This also makes each round
        // advance by at least 8 bytes.
        if (size < content - from || size > end - from) return false;

        if (AV_RL32(header + 4) == pathToDescriptions[level]) {
            if (level + 1 < pathToDescriptions.size()) {
                // A track without a match doesn't end the search: the loop goes on to the next box
                // beside it.
                if (findDescription(file, content, from + size, level + 1, found)) return true;
            } else {
                // Version, flags and count; then the first entry: size, format, reserved, data reference.
                constexpr int before = 8 + 16;
                // 24 + 17 = 41 bytes. The format lies at 12, after version and flags (4), count
                // (4) and the entry's size (4).
                uint8_t entry[before + Description().size()];
                if (size - (content - from) >= int64_t(sizeof entry) &&
                    file.readAt(content, entry, sizeof entry) == sizeof entry &&
                    AV_RL32(entry + 12) == timecode64) {
                    std::memcpy(found.data(), entry + before, found.size());
                    return true;
                }
            }
        }
        from += size;
    }
    return false;
}

}  // namespace

bool isTimecodeTrack(const AVStream& stream) {
    return stream.codecpar->codec_tag == timecode32 || stream.codecpar->codec_tag == timecode64;
}

std::optional<nlohmann::json> readTimecodeTrack(MediaFile& file, const AVStream& stream) {
    const AVCodecParameters& parameters = *stream.codecpar;
    const bool wide = parameters.codec_tag == timecode64;
    Description description;
    if (wide) {
        if (!findDescription(file, 0, file.length(), 0, description)) return std::nullopt;
    } else {
        // Also covers a stream without extradata, whose size is 0.
        if (parameters.extradata_size < int(description.size())) return std::nullopt;
        std::memcpy(description.data(), parameters.extradata, description.size());
    }

    if (!file.select(stream)) return std::nullopt;
    for (int tries = 0; tries < 16; ++tries) {
        const Packet packet = file.next();
        if (!packet) break;
        // Empty packets are passed over, but they count as tries, so at most 16 packets are read.
        if (packet->size == 0) continue;
        if (packet->size < (wide ? 8 : 4)) break;
        // The narrow number is signed: the bytes ff ff ff ff mean -1, and without the cast to
        // int32_t they would become 4294967295.
        return nlohmann::json{
            {"frame", wide ? int64_t(AV_RB64(packet->data)) : int64_t(int32_t(AV_RB32(packet->data)))},
            {"flags", AV_RB32(&description[4])},
            {"timeScale", AV_RB32(&description[8])},
            {"frameDuration", AV_RB32(&description[12])},
            {"quanta", description[16]},
        };
    }
    return std::nullopt;
}
