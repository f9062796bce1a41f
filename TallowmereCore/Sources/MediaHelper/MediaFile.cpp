#include "MediaFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cerrno>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <tuple>
#include <vector>

#include "MediaFormats.h"

namespace {

constexpr int bufferSize = 32768;

std::string reason(int ffmpegError) {
    char text[AV_ERROR_MAX_STRING_SIZE] = "";
    av_strerror(ffmpegError, text, sizeof text);
    return text;
}

void freeIO(AVIOContext* io) {
    if (io) av_freep(&io->buffer);
    avio_context_free(&io);
}

int64_t startOf(const AVStream& stream) {
    return stream.start_time == AV_NOPTS_VALUE ? 0 : stream.start_time;
}

// Whether an H.264 picture needs no other.
bool isKeyPicture(const AVPacket& packet) {
    for (int i = 3; i < packet.size; ++i) {
        if (packet.data[i - 3] != 0 || packet.data[i - 2] != 0 || packet.data[i - 1] != 1) continue;
        const int kind = packet.data[i] & 0x1f;
        constexpr int slice = 1, keySlice = 5;
        if (kind >= slice && kind <= keySlice) return kind == keySlice;
    }
    return false;
}

int refuseToOpen(AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) {
    return AVERROR(EACCES);
}

}  // namespace

MediaError::MediaError(const std::string& what, int ffmpegError)
    : std::runtime_error(what + ": " + reason(ffmpegError)) {}

HelperFailure::HelperFailure(const std::string& what, int ffmpegError)
    : std::runtime_error(what + ": " + reason(ffmpegError)) {}

MediaFile::MediaFile(const std::string& path, int64_t maxRead) : maxRead(maxRead), io(nullptr, freeIO) {
    // O_NONBLOCK: opening a FIFO would wait for somebody to write to it.
    file.fd = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
    if (file.fd < 0) throw HelperFailure("open", AVERROR(errno));
    struct stat status;
    if (fstat(file.fd, &status) != 0) throw HelperFailure("open", AVERROR(errno));
    if (!S_ISREG(status.st_mode)) throw MediaError("not a regular file");
    size = status.st_size;

    const auto buffer = static_cast<uint8_t*>(av_malloc(bufferSize));
    io.reset(avio_alloc_context(buffer, bufferSize, 0, this, read, nullptr, seek));
    AVFormatContext* opened = avformat_alloc_context();
    opened->pb = io.get();
    opened->io_open = refuseToOpen;
    opened->format_whitelist = av_strdup(mediaFormats);
    const int error = avformat_open_input(&opened, path.c_str(), nullptr, nullptr);  // frees it when it fails
    if (error < 0) requireReadable();
    if (error == AVERROR(ENOMEM)) throw HelperFailure("open", error);
    if (error < 0) throw MediaError("not a media file", error);
    context.reset(opened);
}

MediaFile::Descriptor::~Descriptor() {
    if (fd >= 0) close(fd);
}

bool MediaFile::isQuickTime() const {
    return std::strncmp(context->iformat->name, "mov", 3) == 0;
}

bool MediaFile::isMXF() const {
    return std::strcmp(context->iformat->name, "mxf") == 0;
}

bool MediaFile::isAtom() const {
    const AVDictionaryEntry* pattern = av_dict_get(context->metadata, "operational_pattern_ul", nullptr, 0);
    return pattern && std::strncmp(pattern->value, "060e2b34.04010102.0d010201.10", 29) == 0;
}

bool MediaFile::isTransportStream() const {
    return std::strcmp(context->iformat->name, "mpegts") == 0;
}

bool MediaFile::isMatroska() const {
    return std::strncmp(context->iformat->name, "matroska", 8) == 0;
}

bool MediaFile::isAVI() const {
    return std::strcmp(context->iformat->name, "avi") == 0;
}

double MediaFile::pixelShape(AVStream& stream) {
    const AVRational shape = av_guess_sample_aspect_ratio(context.get(), &stream, nullptr);
    const double width = shape.num > 0 && shape.den > 0 ? av_q2d(shape) : 1;
    return std::abs(width - 1) < 0.02 ? 1 : width;
}

void MediaFile::analyse() {
    // FFmpeg forgets the size of pictures that are too large for it to decode (from about 16,000 by 16,000).
    std::vector<std::pair<int, int>> sizes;
    for (unsigned i = 0; i < context->nb_streams; ++i)
        sizes.emplace_back(context->streams[i]->codecpar->width, context->streams[i]->codecpar->height);
    avformat_find_stream_info(context.get(), nullptr);  // what it does not find stays open
    for (size_t i = 0; i < sizes.size(); ++i) {
        AVCodecParameters& parameters = *context->streams[i]->codecpar;
        if (parameters.width <= 0) std::tie(parameters.width, parameters.height) = sizes[i];
    }
}

bool MediaFile::select(const std::vector<const AVStream*>& selected) {
    const AVStream* first = selected.front();
    for (const AVStream* stream : selected)
        if (av_compare_ts(startOf(*stream), stream->time_base, startOf(*first), first->time_base) < 0)
            first = stream;
    return select(selected, *first, startOf(*first));
}

bool MediaFile::select(const AVStream& selected) {
    return select({&selected});
}

bool MediaFile::select(const AVStream& selected, int64_t time) {
    return select({&selected}, selected, time);
}

bool MediaFile::select(const std::vector<const AVStream*>& selected, const AVStream& guide, int64_t time) {
    for (unsigned i = 0; i < context->nb_streams; ++i) context->streams[i]->discard = AVDISCARD_ALL;
    for (const AVStream* stream : selected) context->streams[stream->index]->discard = AVDISCARD_DEFAULT;
    isExact = isAtom() &&
              (guide.codecpar->codec_id == AV_CODEC_ID_H264 || guide.codecpar->codec_id == AV_CODEC_ID_DNXHD);
    if (isExact) context->flags |= AVFMT_FLAG_NOPARSE;
    const bool isFound = av_seek_frame(context.get(), guide.index, time, AVSEEK_FLAG_BACKWARD) >= 0;
    item = selectedPlace = avio_tell(context->pb);
    hole.reset();
    isBrokenOff = false;
    looksForHoles = (isMXF() || isMatroska()) && guide.codecpar->codec_type == AVMEDIA_TYPE_VIDEO;
    return isFound;
}

Packet MediaFile::next() {
    Packet packet(av_packet_alloc());
    const int error = av_read_frame(context.get(), packet.get());
    const bool isThere = error >= 0;
    isBrokenOff = !isThere && error != AVERROR_EOF;
    if (looksForHoles && !hole) followItems(isThere ? packet.get() : nullptr);
    if (isThere && isExact && isKeyPicture(*packet)) packet->flags |= AV_PKT_FLAG_KEY;
    return isThere ? std::move(packet) : nullptr;
}

// MXF and Matroska files are chains of items, each with its kind, a length and that many bytes.
std::optional<int64_t> MediaFile::itemEnd(int64_t place, int64_t wanted) const {
    if (isMatroska()) return elementEnd(place, wanted);
    uint8_t head[25] = {};
    if (readAt(place, head, sizeof head) < 17 || std::memcmp(head, "\x06\x0e\x2b\x34", 4) != 0) return {};
    if (head[16] < 0x80) return place + 17 + head[16];
    const int bytes = head[16] & 0x7f;
    uint64_t length = 0;
    for (int i = 0; i < std::min(bytes, 8); ++i) length = length << 8 | head[17 + i];
    if (bytes > 8 || length > uint64_t(size)) return {};
    return place + 17 + bytes + int64_t(length);
}

// In Matroska some elements consist of others. The wanted place may lie in one of those.
std::optional<int64_t> MediaFile::elementEnd(int64_t place, int64_t wanted) const {
    constexpr uint32_t segment = 0x18538067, cluster = 0x1f43b675;
    constexpr uint32_t others[] = {0x1a45dfa3, 0x114d9b74, 0x1549a966, 0x1654ae6b, 0x1c53bb6b, 0x1941a469,
                                   0x1043a770, 0x1254c367, 0x5854,     0xe7,       0xa7,       0xab,
                                   0xa3,       0xa0,       0xaf,       0xec,       0xbf};
    uint8_t head[12] = {};
    if (readAt(place, head, sizeof head) < 2 || head[0] < 0x10) return {};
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
    if (hasParts && (length == unknown || length > uint64_t(size) || content + int64_t(length) > wanted))
        return content;
    if (length > uint64_t(size)) return {};
    return content + int64_t(length);
}

void MediaFile::followItems(const AVPacket* packet) {
    // In some MXF files one item holds all pictures; then there is nothing to follow.
    if (packet && isMXF() && !itemEnd(packet->pos, packet->pos)) return;
    // What comes behind the pictures.
    constexpr std::array<uint8_t, 14> footer{6, 14, 43, 52, 2, 5, 1, 1, 13, 1, 2, 1, 1, 4};
    constexpr std::array<uint8_t, 4> cues{0x1c, 0x53, 0xbb, 0x6b}, tags{0x12, 0x54, 0xc3, 0x67};
    const int64_t wanted = packet ? packet->pos : size;
    while (item < wanted) {
        uint8_t kind[footer.size()] = {};
        readAt(item, kind, sizeof kind);
        const auto is = [&](const auto& known) { return std::equal(known.begin(), known.end(), kind); };
        if (!packet && (is(footer) || is(cues) || is(tags))) return;
        const auto end = itemEnd(item, item);
        if (!end) {
            hole = item;
            return;
        }
        item = *end;
    }
}

bool MediaFile::isChain(int64_t place, int64_t end) const {
    while (place <= end) {
        const auto next = itemEnd(place, end);
        if (!next) return false;
        place = *next;
    }
    return true;
}

// A transport stream is a row of short packets, each with the same mark. Only its first ones tell how long
// they are.
bool MediaFile::isTransport(int64_t place, int64_t end) const {
    if (!isTransportStream()) return true;
    constexpr uint8_t mark = 0x47;
    constexpr int64_t longest = 204, sure = 8;
    uint8_t first[longest * (sure + 1)] = {};
    readAt(0, first, sizeof first);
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
        return from + int64_t(sizeof rest) >= size &&
               std::all_of(rest, rest + readAt(from, rest, sizeof rest),
                           [&](uint8_t byte) { return byte == rest[0] && (byte == 0 || byte == 0xff); });
    };
    std::vector<uint8_t> bytes(size_t(length) << 10);
    for (place = start + std::max<int64_t>(0, place - start) / length * length; place < end;
         place += int64_t(bytes.size())) {
        const auto count = int64_t(readAt(place, bytes.data(), bytes.size()));
        for (int64_t i = 0; i < std::min(count, end - place); i += length)
            if (bytes[size_t(i)] != mark) return isPadding(place + i);
    }
    return true;
}

// An AVI file is a row of chunks, each with a name of four letters, its length and that many bytes.
bool MediaFile::isChunk(int64_t place) const {
    uint8_t name[4] = {};
    readAt(place, name, sizeof name);
    return std::all_of(std::begin(name), std::end(name),
                       [](uint8_t c) { return std::isalnum(c) || c == ' ' || c == '_'; });
}

bool MediaFile::beginsWithChunks() const {
    constexpr int most = 1000;
    int64_t place = 12;
    for (int i = 0; i < most && isChunk(place); ++i) {
        uint8_t head[12] = {};
        readAt(place, head, sizeof head);
        if (std::memcmp(head, "LIST", 4) == 0 && std::memcmp(head + 8, "movi", 4) == 0)
            return place + 12 >= size || isChunk(place + 12);
        const int64_t length = head[4] | head[5] << 8 | head[6] << 16 | int64_t(head[7]) << 24;
        place += 8 + length + length % 2;
    }
    // Some cameras are wrong about the length of what lies before the pictures.
    constexpr std::array<uint8_t, 4> list{'L', 'I', 'S', 'T'}, movie{'m', 'o', 'v', 'i'};
    std::vector<uint8_t> begin(1 << 20);
    begin.resize(readAt(0, begin.data(), begin.size()));
    for (auto found = begin.begin();
         (found = std::search(found, begin.end(), list.begin(), list.end())) != begin.end(); ++found)
        if (begin.end() - found >= 12 && std::equal(movie.begin(), movie.end(), found + 8))
            return isChunk(found - begin.begin() + 12);
    return false;
}

bool MediaFile::hasLostPicture(const AVStream& selected, int64_t time) const {
    if (!isAVI()) return false;
    if (time <= startOf(selected) && !beginsWithChunks()) return true;
    const auto stream = const_cast<AVStream*>(&selected);  // it is only read
    const int count = avformat_index_get_entries_count(stream);
    const auto isThere = [&](int number) {
        const int64_t place = avformat_index_get_entry(stream, number)->pos;
        char track[3] = {};  // the name begins with its number
        readAt(place, track, 2);
        return isChunk(place) && std::atoi(track) == stream->index && std::isdigit(uint8_t(track[0]));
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
    return end + 2 < size && !isChunk(end) && !isChunk(end + 1);
}

bool MediaFile::hasHole(const AVStream& selected, int64_t time) {
    if (!hole || *hole != selectedPlace) return hole.has_value();
    // There was none where the index said. But it may be wrong, and without one the place was only guessed:
    // the items before it tell.
    const int64_t wanted = selectedPlace;
    const auto second = int64_t(1 / av_q2d(selected.time_base));
    for (const int64_t back : {second, 4 * second, 16 * second, 64 * second}) {
        select(selected, std::max(time - back, selected.start_time));
        if (selectedPlace < wanted && itemEnd(selectedPlace, wanted)) return !isChain(selectedPlace, wanted);
    }
    // When a part of the index is lost, every time before it leads to the same place.
    return itemEnd(0, wanted) && !isChain(0, wanted);
}

void MediaFile::requireReadable() const {
    if (failure) throw HelperFailure("read", AVERROR(failure));
}

size_t MediaFile::readAt(int64_t offset, void* buffer, size_t count) const {
    size_t done = 0;
    while (done < count) {
        const ssize_t got =
            pread(file.fd, static_cast<char*>(buffer) + done, count - done, offset + int64_t(done));
        if (got < 0 && errno == EINTR) continue;
        if (got <= 0) break;
        done += size_t(got);
    }
    return done;
}

int MediaFile::read(void* self, uint8_t* buffer, int count) {
    auto& media = *static_cast<MediaFile*>(self);
    // Not beyond the end that the file had at first: it may still be growing.
    const int64_t left = media.size - media.position;
    if (left <= 0) return AVERROR_EOF;
    if (media.bytesRead > media.maxRead) media.failure = EFBIG;
    if (media.failure) return AVERROR(media.failure);
    const size_t got = media.readAt(media.position, buffer, size_t(std::min<int64_t>(count, left)));
    if (got == 0) {
        media.failure = EIO;
        return AVERROR(EIO);
    }
    media.position += int64_t(got);
    media.bytesRead += int64_t(got);
    return int(got);
}

int64_t MediaFile::seek(void* self, int64_t offset, int whence) {
    auto& media = *static_cast<MediaFile*>(self);
    switch (whence & ~AVSEEK_FORCE) {
        case AVSEEK_SIZE:
            return media.size;
        case SEEK_SET:
            break;
        case SEEK_CUR:
            offset += media.position;
            break;
        case SEEK_END:
            offset += media.size;
            break;
        default:
            return AVERROR(EINVAL);
    }
    if (offset < 0) return AVERROR(EINVAL);
    return media.position = offset;
}
