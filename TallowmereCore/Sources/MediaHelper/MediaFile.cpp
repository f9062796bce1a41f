/*
 * Opens one regular file and lets FFmpeg demux it through the read and seek callbacks, which keep
 * their own position and a running total of bytes. A failed read is remembered in `failure`, and
 * requireReadable() turns it into an exception, so callers ask it before they believe that a file
 * is damaged. select() must come before next(): it sets the streams, the place and the flags that
 * next() and hasHole() rely on. The checks for damage compare what FFmpeg delivered with the
 * structure of the file itself.
 */
#include "MediaFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstring>
#include <string_view>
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

// FFmpeg may have replaced the buffer that it was given, so the one to free is the one the context
// holds now. avio_context_free() leaves it alone.
void freeIO(AVIOContext* io) {
    if (io) av_freep(&io->buffer);
    avio_context_free(&io);
}

// Whether an H.264 picture needs no other.
bool isKeyPicture(const AVPacket& packet) {
    // Starts at 3 so that the three bytes 0, 0, 1 before a unit's first byte can be checked
    // without leaving the packet.
    for (int i = 3; i < packet.size; ++i) {
        if (packet.data[i - 3] != 0 || packet.data[i - 2] != 0 || packet.data[i - 1] != 1) continue;
        // The low five bits are the kind of unit: 0x67 gives 7, which is no slice, so the search
        // goes on; 0x65 gives 5, a key slice; 0x41 gives 1, and the answer is no.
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
    // The descriptor already belongs to a member, so it is closed when anything below throws.
    if (file.fd < 0) throw HelperFailure("open", AVERROR(errno));
    struct stat status;
    if (fstat(file.fd, &status) != 0) throw HelperFailure("open", AVERROR(errno));
    // Asked of the open descriptor, not of the path, which could lead to another file by now.
    if (!S_ISREG(status.st_mode)) throw MediaError("not a regular file");
    bytes = {file.fd, status.st_size};

    const auto buffer = static_cast<uint8_t*>(av_malloc(bufferSize));
    // The callbacks get `this`, so the object must stay where it is in memory; that is why it
    // can't be copied.
    io.reset(avio_alloc_context(buffer, bufferSize, 0, this, read, nullptr, seek));
    AVFormatContext* opened = avformat_alloc_context();
    opened->pb = io.get();
    opened->io_open = refuseToOpen;
    opened->format_whitelist = av_strdup(mediaFormats);
    const int error = avformat_open_input(&opened, path.c_str(), nullptr, nullptr);  // frees it when it fails
    // Comes first, because a failed read also makes a sound file look like no media file.
    if (error < 0) requireReadable();
    if (error == AVERROR(ENOMEM)) throw HelperFailure("open", error);
    if (error < 0) throw MediaError("not a media file", error);
    context.reset(opened);
    if (isFormat("mxf")) items.emplace(bytes, ItemChain::Format::mxf);
    if (isFormat("matroska")) items.emplace(bytes, ItemChain::Format::matroska);
}

MediaFile::Descriptor::~Descriptor() {
    if (fd >= 0) close(fd);
}

// FFmpeg has a list of names for some formats, and this is the first.
bool MediaFile::isFormat(const char* name) const {
    // "matroska,webm" gives "matroska". Without a comma, find() returns npos and the whole name is
    // compared.
    const std::string_view names = context->iformat->name;
    return names.substr(0, names.find(',')) == name;
}

bool MediaFile::isQuickTime() const {
    return isFormat("mov");
}

bool MediaFile::isAtom() const {
    const AVDictionaryEntry* pattern = av_dict_get(context->metadata, "operational_pattern_ul", nullptr, 0);
    return pattern && std::strncmp(pattern->value, "060e2b34.04010102.0d010201.10", 29) == 0;
}

bool MediaFile::isTransportStream() const {
    return isFormat("mpegts");
}

double MediaFile::pixelShape(AVStream& stream) {
    const AVRational shape = av_guess_sample_aspect_ratio(context.get(), &stream, nullptr);
    const double width = shape.num > 0 && shape.den > 0 ? av_q2d(shape) : 1;
    // With 17:9 for 4096 by 2160, the width is 1.8889 / 1.8963 = 0.996, which becomes 1. A width
    // of 1.333 stays.
    return std::abs(width - 1) < 0.02 ? 1 : width;
}

void MediaFile::analyse() {
    // FFmpeg forgets the size of pictures that are too large for it to decode (from about 16,000 by 16,000).
    std::vector<std::pair<int, int>> sizes;
    for (unsigned i = 0; i < context->nb_streams; ++i)
        sizes.emplace_back(context->streams[i]->codecpar->width, context->streams[i]->codecpar->height);
    avformat_find_stream_info(context.get(), nullptr);  // what it does not find stays open
    // Goes by the sizes noted before, not by nb_streams: FFmpeg may have added streams meanwhile,
    // and for those nothing was noted.
    for (size_t i = 0; i < sizes.size(); ++i) {
        AVCodecParameters& parameters = *context->streams[i]->codecpar;
        if (parameters.width <= 0) std::tie(parameters.width, parameters.height) = sizes[i];
    }
}

bool MediaFile::select(const std::vector<const AVStream*>& selected) {
    const AVStream* first = selected.front();
    // The stream that starts first guides the seek, or the beginning of another would be skipped.
    // The starts are compared across time bases: 90000 in 1/90000 s equals 48000 in 1/48000 s. The
    // list must not be empty.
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
    // Without the parser nobody marks the H.264 key frames, so next() does it with isKeyPicture().
    if (isExact) context->flags |= AVFMT_FLAG_NOPARSE;
    const bool isFound = av_seek_frame(context.get(), guide.index, time, AVSEEK_FLAG_BACKWARD) >= 0;
    // Taken right after the seek, before a packet is read: hasHole() needs the place where reading
    // began.
    selectedPlace = avio_tell(context->pb);
    if (items) items->begin(selectedPlace);
    isBrokenOff = false;
    looksForHoles = items && guide.codecpar->codec_type == AVMEDIA_TYPE_VIDEO;
    return isFound;
}

Packet MediaFile::next() {
    Packet packet(av_packet_alloc());
    const int error = av_read_frame(context.get(), packet.get());
    const bool isThere = error >= 0;
    // The end of the file is no break; any other error is.
    isBrokenOff = !isThere && error != AVERROR_EOF;
    if (looksForHoles) items->follow(isThere ? packet.get() : nullptr);
    if (isThere && isExact && isKeyPicture(*packet)) packet->flags |= AV_PKT_FLAG_KEY;
    return isThere ? std::move(packet) : nullptr;
}

bool MediaFile::hasHole(const AVStream& selected, int64_t time) {
    // A hole() of 0 counts as none. One that lies elsewhere than where the seek ended settles the
    // matter; one exactly there needs the search below.
    if (!items || items->hole() != selectedPlace) return items && items->hole();
    // There was none where the index said. But it may be wrong, and without one the place was only guessed:
    // the items before it tell.
    const int64_t wanted = selectedPlace;
    const auto second = int64_t(1 / av_q2d(selected.time_base));
    // Seeks farther and farther back until it lands before the wanted place and the items from
    // there lead to it. With 25 units a second and a time of 1000, it tries 975, 900, 600 and then
    // the start. Each select() overwrites selectedPlace and moves the reading position, so the
    // caller has to select again before it goes on reading.
    for (const int64_t back : {second, 4 * second, 16 * second, 64 * second}) {
        select(selected, std::max(time - back, selected.start_time));
        if (selectedPlace < wanted && items->hasItem(selectedPlace, wanted))
            return !items->isWhole(selectedPlace, wanted);
    }
    // When a part of the index is lost, every time before it leads to the same place.
    return items->hasItem(0, wanted) && !items->isWhole(0, wanted);
}

bool MediaFile::hasGap(int64_t place, int64_t end) const {
    return isTransportStream() && !isWholeTransport(bytes, place, end);
}

bool MediaFile::hasLostPicture(const AVStream& stream, int64_t time) const {
    return isFormat("avi") && hasLostPictureInAVI(bytes, stream, time);
}

void MediaFile::requireReadable() const {
    if (failure) throw HelperFailure("read", AVERROR(failure));
}

int MediaFile::read(void* self, uint8_t* buffer, int count) {
    auto& media = *static_cast<MediaFile*>(self);
    // Not beyond the end that the file had at first: it may still be growing.
    const int64_t left = media.bytes.size - media.position;
    if (left <= 0) return AVERROR_EOF;
    // Counts all bytes delivered, including those read again after a seek. The check comes before
    // the read, so the last one may go past the limit. The failure stays, and later reads before
    // the end fail too.
    if (media.bytesRead > media.maxRead) media.failure = EFBIG;
    if (media.failure) return AVERROR(media.failure);
    const size_t got = media.readAt(media.position, buffer, size_t(std::min<int64_t>(count, left)));
    // Bytes are still due here, so getting none is an error. Returned as an end, it would make the
    // file look merely short.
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
    // AVSEEK_FORCE is only a hint that may be added to the others, so it is masked out.
    switch (whence & ~AVSEEK_FORCE) {
        case AVSEEK_SIZE:
            // FFmpeg asks for the size this way; the position must not change.
            return media.bytes.size;
        case SEEK_SET:
            break;
        case SEEK_CUR:
            offset += media.position;
            break;
        case SEEK_END:
            offset += media.bytes.size;
            break;
        default:
            return AVERROR(EINVAL);
    }
    if (offset < 0) return AVERROR(EINVAL);
    // A place beyond the end is accepted, and the next read() reports the end there.
    return media.position = offset;
}
