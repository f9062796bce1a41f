#include "Pictures.h"

#include <algorithm>
#include <cmath>

#include "Facts.h"
#include "PictureTimes.h"

extern "C" {
#include <libavutil/display.h>
#include <libavutil/mem.h>
#include <libavutil/pixdesc.h>
#include <libavutil/sha.h>
#include <libswscale/swscale.h>
}

namespace {

constexpr int damageMarks = FF_DECODE_ERROR_INVALID_BITSTREAM | FF_DECODE_ERROR_MISSING_REFERENCE |
                            FF_DECODE_ERROR_CONCEALMENT_ACTIVE | FF_DECODE_ERROR_DECODE_SLICES;

bool isMarkedDamaged(const AVFrame& frame) {
    return (frame.flags & AV_FRAME_FLAG_CORRUPT) || (frame.decode_error_flags & damageMarks);
}

int64_t timeOf(const AVPacket& packet) {
    return packet.pts != AV_NOPTS_VALUE ? packet.pts : packet.dts;
}

// Whether a packet begins as its codec demands: the last picture before a hole may look whole, but the next
// packet does not. Some decoders make up what they lack, and say nothing of it.
bool beginsWell(const AVPacket& packet, const AVCodecParameters& codec) {
    if (codec.codec_id == AV_CODEC_ID_MJPEG)
        return packet.size < 2 || (packet.data[0] == 0xff && packet.data[1] == 0xd8);
    const bool isHEVC = codec.codec_id == AV_CODEC_ID_HEVC;
    if (!isHEVC && codec.codec_id != AV_CODEC_ID_H264 && codec.codec_id != AV_CODEC_ID_MPEG2VIDEO)
        return true;
    const int lengthPlace = isHEVC ? 21 : 4;
    const uint8_t* const begin = packet.data;
    const uint8_t* const end = begin + packet.size;
    if (codec.codec_id != AV_CODEC_ID_MPEG2VIDEO && codec.extradata_size > lengthPlace &&
        codec.extradata[0] == 1) {
        // Each unit has its length before it.
        const int lengthSize = (codec.extradata[lengthPlace] & 3) + 1;
        int64_t length = 0;
        for (int i = 0; i < std::min(lengthSize, packet.size); ++i) length = length << 8 | begin[i];
        return length > 0 && length <= packet.size - lengthSize;
    }
    const uint8_t* const mark = std::find_if(begin, end, [](uint8_t byte) { return byte != 0; });
    return mark != end && mark - begin >= 2 && *mark == 1;
}

// How often the picture has to be turned to the right.
int quarterTurns(const AVStream& stream) {
    const auto* matrix = reinterpret_cast<const int32_t*>(
        av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, nullptr));
    const double angle = matrix ? -av_display_rotation_get(matrix) : 0;
    return std::isfinite(angle) ? (int(std::lround(angle / 90)) % 4 + 4) % 4 : 0;
}

Pixels turnedRight(const Pixels& pixels) {
    Pixels turned{pixels.height, pixels.width, std::vector<uint8_t>(pixels.bytes.size())};
    const auto* from = reinterpret_cast<const uint32_t*>(pixels.bytes.data());
    auto* to = reinterpret_cast<uint32_t*>(turned.bytes.data());
    for (int y = 0; y < turned.height; ++y)
        for (int x = 0; x < turned.width; ++x)
            *to++ = from[size_t(pixels.height - 1 - x) * size_t(pixels.width) + size_t(y)];
    return turned;
}

}  // namespace

AVColorSpace colourMatrix(const AVFrame& frame) {
    if (frame.colorspace != AVCOL_SPC_UNSPECIFIED && frame.colorspace != AVCOL_SPC_RESERVED)
        return frame.colorspace;
    return frame.height >= 720 || frame.width >= 1280 ? AVCOL_SPC_BT709 : AVCOL_SPC_SMPTE170M;
}

Pictures::Pictures(MediaFile& file, AVStream& stream)
    : file(file), stream(stream), decoder(openDecoder(stream)) {
    const AVFormatContext& format = file.format();
    const auto inTrack = [&](double seconds) { return int64_t(seconds / av_q2d(stream.time_base)); };
    start = stream.start_time == AV_NOPTS_VALUE ? 0 : stream.start_time;
    duration = stream.duration > 0   ? stream.duration
               : format.duration > 0 ? inTrack(double(format.duration) / AV_TIME_BASE)
                                     : 0;
    const double rate = frameRate(stream);
    frameDuration = std::max<int64_t>(1, inTrack(1 / (rate > 0 ? rate : 25) + 1e-9));
}

Picture Pictures::at(double fraction) {
    const int64_t last = std::max(start, start + duration - frameDuration);
    Picture picture = find(std::min(last, start + int64_t(double(duration) * fraction)));
    known[fraction] = picture.verdict;
    return picture;
}

Picture Pictures::near(double fraction) {
    if (!decoder) return {Verdict::undecodable, nullptr};
    if (!file.select(stream, start + int64_t(double(duration) * fraction))) return at(fraction);
    Packet packet = file.next();
    while (packet && !(packet->flags & AV_PKT_FLAG_KEY)) packet = file.next();
    avcodec_flush_buffers(decoder.get());
    if (!packet || avcodec_send_packet(decoder.get(), packet.get()) < 0) return at(fraction);
    avcodec_send_packet(decoder.get(), nullptr);  // or it might wait for more before it gives the picture
    Picture picture{Verdict::good, Frame(av_frame_alloc())};
    const bool isThere = avcodec_receive_frame(decoder.get(), picture.frame.get()) >= 0;
    return isThere && !isMarkedDamaged(*picture.frame) ? std::move(picture) : at(fraction);
}

Verdict Pictures::verdictAt(double fraction) {
    const auto found = known.find(fraction);
    return found != known.end() ? found->second : at(fraction).verdict;
}

// Cameras that write transport streams go on in the next file as soon as one is full, in the middle of a
// picture. So the last one may be cut, and those that would have come right before it are missing.
Verdict Pictures::verdictAtEnd() {
    const Verdict last = verdictAt(1);
    if (!file.isTransportStream()) return last;
    // Where they end is known only from the last ones that can be read.
    if (file.hasGapUpToEnd(keyPlace)) return Verdict::damaged;
    if (last != Verdict::damaged) return last;
    return verdictAt(1 - 8 * double(frameDuration) / double(std::max(duration, 8 * frameDuration)));
}

// A seek can end too late: at a later key frame, or at one whose first pictures need earlier ones. Then it
// has to begin earlier. A picture that comes out damaged from three key frames is damaged: going back to the
// start of a long clip would take longer than anybody waits.
Picture Pictures::find(int64_t time) {
    if (!decoder) return {Verdict::undecodable, nullptr};
    const AVCodecDescriptor* codec = avcodec_descriptor_get(stream.codecpar->codec_id);
    const bool standsAlone = codec && (codec->props & AV_CODEC_PROP_INTRA_ONLY);
    const auto second = int64_t(1 / av_q2d(stream.time_base));
    int64_t damagedFrom = INT64_MAX;  // the earliest key frame that led to a damaged picture
    int keyFrames = 0;                // of which there were so many
    int64_t back = second;
    for (int64_t from = std::max(start, time);;) {
        bool isLate = false;
        Picture picture = decodeFrom(from, time, isLate);
        file.requireReadable();
        const bool isNew = !isLate && picture.verdict == Verdict::damaged && keyFrame < damagedFrom;
        if (isNew) {
            damagedFrom = keyFrame;
            ++keyFrames;
        }
        const bool isSure = picture.verdict == Verdict::good || standsAlone || keyFrames == 3;
        if (picture.verdict == Verdict::undecodable || from <= start || (!isLate && isSure)) {
            // The picture before or behind the wanted one is not the wanted one.
            if (picture.verdict == Verdict::good &&
                (file.hasGap(keyPlace) || file.hasLostPicture(stream, time) || file.hasHole(stream, from)))
                picture.verdict = Verdict::damaged;
            return picture;
        }
        if (isNew) {
            from = std::max(start, damagedFrom - 1);
        } else {
            from = back > 64 * second ? start : std::max(start, std::min(from, time - back));
            back *= 4;
        }
    }
}

// Decodes until the picture that is shown at a time is known. Late: the first picture comes after it.
Picture Pictures::decodeFrom(int64_t from, int64_t time, bool& isLate) {
    avcodec_flush_buffers(decoder.get());
    keyFrame = INT64_MAX;
    // In some formats a seek to the very start ends at the second key frame, in others nothing lies before
    // it.
    const auto second = int64_t(1 / av_q2d(stream.time_base));
    if ((from > start || !file.select(stream, start - 10 * second)) && !file.select(stream, from)) return {};
    const int64_t latest = time + frameDuration / 4;  // times are rounded

    Picture best;
    int64_t bestTime = AV_NOPTS_VALUE;
    int64_t brokenTime = AV_NOPTS_VALUE;  // of the last packet up to the wanted one that gave an error
    bool lostKeyFrame = false;
    bool isCut = false;                   // a packet was incomplete; what follows it may be missing
    int64_t firstTime = AV_NOPTS_VALUE;   // of the first key frame
    int64_t wantedTime = AV_NOPTS_VALUE;  // of the last packet up to the wanted time
    PictureTimes times(stream, frameDuration);
    const Frame frame(av_frame_alloc());
    std::vector<std::pair<int64_t, bool>> packets;  // where each lies, and whether it begins well
    bool isGroupBroken = false;                     // since the last key frame
    const auto isFollowed = [&](const AVFrame& picture) {
        auto packet = std::find_if(packets.begin(), packets.end(),
                                   [&](const auto& known) { return known.first == picture.pkt_pos; });
        if (packet == packets.end()) return true;
        if (++packet != packets.end()) return packet->second;
        const Packet next = file.next();
        return next ? beginsWell(*next, *stream.codecpar) : !file.breaksOff();
    };
    const auto finish = [&] {
        // What could not be decoded after the best picture was the wanted one.
        const bool isLost =
            (brokenTime != AV_NOPTS_VALUE && (bestTime == AV_NOPTS_VALUE || brokenTime > bestTime)) ||
            (wantedTime != AV_NOPTS_VALUE && wantedTime > bestTime + frameDuration / 2);
        isCut = isCut || file.breaksOff();
        const bool isMissing = isCut && best.frame && bestTime + 2 * frameDuration <= time;
        if (!best.frame || isLost || isGroupBroken || isMissing || isMarkedDamaged(*best.frame) ||
            !isFollowed(*best.frame))
            best.verdict = Verdict::damaged;
        return std::move(best);
    };
    // Some decoders make up the pictures that others are built on, and say nothing of it.
    bool hasKeyFrame = from <= start;
    while (true) {
        const Packet packet = file.next();  // at the end there is none: the decoder gives what it still holds
        hasKeyFrame = hasKeyFrame || (packet && (packet->flags & AV_PKT_FLAG_KEY));
        if (!hasKeyFrame) {
            isLate = !packet || timeOf(*packet) > latest;
            if (isLate) return best;
            continue;
        }
        decoder->skip_frame = AVDISCARD_DEFAULT;
        if (packet) {
            const bool isFirst = packets.empty();
            const bool isKey = packet->flags & AV_PKT_FLAG_KEY;
            const bool isWhole = beginsWell(*packet, *stream.codecpar);
            packets.emplace_back(packet->pos, isWhole);
            if (isFirst) times.begin(*packet);
            if (keyFrame == INT64_MAX && packet->dts != AV_NOPTS_VALUE) keyFrame = packet->dts;
            // A key frame that was overwritten is not marked as one. But transport streams may begin with
            // others.
            if (firstTime == AV_NOPTS_VALUE && (isKey || !file.isTransportStream())) firstTime = packet->pts;
            isCut = isCut || (packet->flags & AV_PKT_FLAG_CORRUPT);
            if (timeOf(*packet) <= latest) {
                if (isFirst || isKey) keyPlace = packet->pos;
                isGroupBroken = !isWhole || (isGroupBroken && !isKey);
            }
            // Long before the wanted picture only those count that others are built on.
            if (packet->pts != AV_NOPTS_VALUE && packet->pts < time - 8 * frameDuration &&
                !times.areUnknown())
                decoder->skip_frame = AVDISCARD_NONREF;
            else if (packet->pts != AV_NOPTS_VALUE && packet->pts <= latest &&
                     !(packet->flags & AV_PKT_FLAG_DISCARD))
                wantedTime = std::max(wantedTime, packet->pts);
        }
        int error = avcodec_send_packet(decoder.get(), packet.get());
        while (error >= 0 && (error = avcodec_receive_frame(decoder.get(), frame.get())) >= 0) {
            const int64_t shown = times.of(*frame);
            if (shown > latest) {
                if (best.frame) return finish();
                // Nothing comes before it, if this began at the start. Only a key frame can have been lost
                // then: others may need pictures of an earlier file.
                isLate = true;
                const bool isFirstLost = firstTime != AV_NOPTS_VALUE && shown > firstTime + frameDuration / 2;
                const bool startIsLost = stream.start_time != AV_NOPTS_VALUE && !file.isTransportStream() &&
                                         firstTime != AV_NOPTS_VALUE &&
                                         firstTime > start + 16 * frameDuration;
                best.verdict = lostKeyFrame || isFirstLost || startIsLost || isMarkedDamaged(*frame) ||
                                       !isFollowed(*frame)
                                   ? Verdict::damaged
                                   : Verdict::good;
                best.frame.reset(av_frame_clone(frame.get()));
                return best;
            }
            if (!best.frame) best.frame.reset(av_frame_alloc());
            av_frame_unref(best.frame.get());
            av_frame_move_ref(best.frame.get(), frame.get());
            best.verdict = Verdict::good;
            bestTime = shown;
            if (best.frame->pkt_duration > 0 && shown + best.frame->pkt_duration > latest) return finish();
        }
        if (!packet) return finish();
        if (error == AVERROR(EAGAIN)) continue;
        if (verdict(error) == Verdict::undecodable) return {Verdict::undecodable, nullptr};
        if (timeOf(*packet) <= latest) {
            brokenTime = std::max(brokenTime, timeOf(*packet));
            lostKeyFrame = lostKeyFrame || (packet->flags & AV_PKT_FLAG_KEY);
        }
    }
}

bool Pictures::reachEnd() {
    if (!decoder || !file.select(stream)) return false;
    avcodec_flush_buffers(decoder.get());
    decoder->skip_frame = AVDISCARD_DEFAULT;
    const Frame frame(av_frame_alloc());
    PictureTimes times(stream, frameDuration);
    int64_t last = AV_NOPTS_VALUE;
    while (true) {
        const Packet packet = file.next();
        if (packet && last == AV_NOPTS_VALUE) times.begin(*packet);
        int error = avcodec_send_packet(decoder.get(), packet.get());
        while (error >= 0 && (error = avcodec_receive_frame(decoder.get(), frame.get())) >= 0)
            last = std::max(last, times.of(*frame));
        if (error != AVERROR_EOF) verdict(error);  // throws when there is no memory
        if (!packet) break;
    }
    file.requireReadable();
    return last != AV_NOPTS_VALUE && last + 2 * frameDuration >= start + duration;
}

Pixels toPixels(MediaFile& file, AVStream& stream, const AVFrame& frame, int longest) {
    double width = frame.width, height = frame.height;
    if (longest > 0) {
        width *= file.pixelShape(stream);
        const double scale = std::min(1.0, longest / std::max(width, height));
        width *= scale;
        height *= scale;
    }
    Pixels pixels{std::max(1, int(width + 1e-6)), std::max(1, int(height + 1e-6)), {}};
    const int stride = pixels.width * 4;
    pixels.bytes.resize(size_t(stride) * size_t(pixels.height));

    const auto format = AVPixelFormat(frame.format);
    SwsContext* scaler =
        sws_getContext(frame.width, frame.height, format, pixels.width, pixels.height, AV_PIX_FMT_RGBA,
                       SWS_BILINEAR | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INT, nullptr, nullptr, nullptr);
    if (!scaler) throw HelperFailure("convert the picture", AVERROR(ENOMEM));
    const int* matrix = sws_getCoefficients(colourMatrix(frame));
    const bool fullRange = frame.color_range == AVCOL_RANGE_JPEG;
    sws_setColorspaceDetails(scaler, matrix, fullRange, matrix, 1, 0, 1 << 16, 1 << 16);
    uint8_t* const planes[] = {pixels.bytes.data()};
    const int done = sws_scale(scaler, frame.data, frame.linesize, 0, frame.height, planes, &stride);
    sws_freeContext(scaler);
    if (done < 0) throw HelperFailure("convert the picture", done);

    // Formats with transparency keep it, but a clip is shown without.
    for (size_t alpha = 3; alpha < pixels.bytes.size(); alpha += 4) pixels.bytes[alpha] = 255;
    for (int turns = quarterTurns(stream); turns > 0; --turns) pixels = turnedRight(pixels);
    return pixels;
}

std::string sha256(const Pixels& pixels) {
    AVSHA* sha = av_sha_alloc();
    if (!sha) throw HelperFailure("checksum", AVERROR(ENOMEM));
    uint8_t digest[32];
    av_sha_init(sha, 256);
    av_sha_update(sha, pixels.bytes.data(), pixels.bytes.size());
    av_sha_final(sha, digest);
    av_free(sha);
    std::string text;
    for (const uint8_t byte : digest)
        for (const int half : {byte >> 4, byte & 15}) text += "0123456789abcdef"[half];
    return text;
}
