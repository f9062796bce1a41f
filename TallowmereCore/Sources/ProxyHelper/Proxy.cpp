/*
 * Turns a clip into a smaller H.264 or HEVC QuickTime file, with its sound copied where the
 * container can hold it and otherwise decoded to 24-bit PCM. makeProxy sets up one Track for each
 * stream it keeps, then writes the header, then hands every packet to the track of its stream. An
 * encoded track passes packets through decoder, filters and encoder to the shared writer. All
 * tracks must exist, with their encoders open, before the header is written, and all must be
 * finished before the trailer.
 */
#include "Proxy.h"

#include <unistd.h>

#include <algorithm>
#include <optional>
#include <vector>

#include "Filters.h"
#include "MediaHelper/Decoding.h"
#include "MediaHelper/Facts.h"
#include "MediaHelper/PictureTimes.h"
#include "MediaHelper/Pictures.h"
#include "QuickTimeWriter.h"

extern "C" {
#include <libavutil/opt.h>
#include <libavutil/pixdesc.h>
}

namespace {

// One track of the clip on its way into the proxy.
class Track {
public:
    virtual ~Track() = default;
    virtual void take(AVPacket& packet) = 0;
    virtual void finish() {}
};

// Passes packets on without decoding them, so there is nothing to drain at the end and the empty
// finish() suffices.
class CopiedTrack : public Track {
public:
    CopiedTrack(const AVStream& from, QuickTimeWriter& writer)
        : from(from), writer(writer), to(writer.addStream()) {
        check(avcodec_parameters_copy(to.codecpar, from.codecpar), "write");
        // The tag belongs to the clip's own container; zero lets the QuickTime muxer choose one
        // that is valid there.
        to.codecpar->codec_tag = 0;
        to.time_base = from.time_base;
    }
    void take(AVPacket& packet) override { writer.write(packet, to, from.time_base); }

private:
    const AVStream& from;
    QuickTimeWriter& writer;
    AVStream& to;
};

// Decodes, filters and encodes. The encoder is known from the start: the file's header needs it.
class EncodedTrack : public Track {
public:
    // Leaves the encoder closed: the derived class still has to set its format and must then call
    // openEncoder() in its own constructor.
    EncodedTrack(AVStream& from, QuickTimeWriter& writer, const AVCodec& codec)
        : from(from),
          writer(writer),
          to(writer.addStream()),
          decoder(openDecoder(from, 0)),
          encoder(avcodec_alloc_context3(&codec)) {
        if (!decoder) throw MediaError("no decoder for this clip");
        encoder->time_base = to.time_base = from.time_base;
        // QuickTime keeps the codec's parameter sets in the file's header, so the encoder must
        // give them there and not inside the packets.
        encoder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    }

    void take(AVPacket& packet) override { decode(&packet); }
    // Drains the stages in the order the data takes: decoder, filters, encoder. Without a single
    // decoded frame there are no filters, and nothing to drain behind them.
    void finish() override {
        decode(nullptr);
        if (!filters) return;
        filters->put(nullptr, [this](AVFrame& frame) { encode(&frame); });
        encode(nullptr);
    }

protected:
    // What has to be done to frames like this one. It may be the first.
    virtual std::string chainFor(AVFrame& frame) = 0;
    // Runs on each decoded frame before the filters see it, and for the first one also before
    // chainFor().
    virtual void prepare(AVFrame&) {}

    void openEncoder() {
        check(avcodec_open2(encoder.get(), nullptr, nullptr), "encode");
        check(avcodec_parameters_from_context(to.codecpar, encoder.get()), "encode");
    }

    AVStream& from;
    QuickTimeWriter& writer;
    AVStream& to;
    const Decoder decoder;
    const Decoder encoder;
    int64_t packetDuration = 0;  // for packets that know none, in the clip's units

private:
    // A null packet starts the drain. One packet can give no frame or several, so frames are
    // fetched until the decoder wants more or has ended. The filters are built from the first
    // frame, since only that shows the real pixel or sample format.
    void decode(AVPacket* packet) {
        const Frame frame(av_frame_alloc());
        int error = avcodec_send_packet(decoder.get(), packet);
        while (error >= 0 && (error = avcodec_receive_frame(decoder.get(), frame.get())) >= 0) {
            frame->pts = frame->best_effort_timestamp;
            frame->pict_type = AV_PICTURE_TYPE_NONE;  // else the encoder repeats the clip's own
            prepare(*frame);
            if (!filters) filters = std::make_unique<Filters>(*frame, from.time_base, chainFor(*frame));
            filters->put(frame.get(), [this](AVFrame& finished) { encode(&finished); });
        }
        // A damaged frame leaves a gap; the rest of the clip is still of use.
        if (error != AVERROR(EAGAIN) && error != AVERROR_EOF) verdict(error);
    }

    void encode(AVFrame* frame) {
        // Filtered times count in the filters' units: if the clip has 1/600 s and yadif makes that
        // 1/1200 s, a frame at 48 goes back to 24.
        if (frame) frame->pts = av_rescale_q(frame->pts, filters->timeBase(), encoder->time_base);
        check(avcodec_send_frame(encoder.get(), frame), "encode");
        const Packet packet(av_packet_alloc());
        while (true) {
            const int error = avcodec_receive_packet(encoder.get(), packet.get());
            if (error == AVERROR(EAGAIN) || error == AVERROR_EOF) return;
            check(error, "encode");
            if (packet->duration <= 0) packet->duration = packetDuration;
            writer.write(*packet, to, encoder->time_base);
        }
    }

    std::unique_ptr<Filters> filters;
};

class SoundTrack : public EncodedTrack {
public:
    SoundTrack(AVStream& from, QuickTimeWriter& writer)
        : EncodedTrack(from, writer, *avcodec_find_encoder(AV_CODEC_ID_PCM_S24LE)) {
        // FFmpeg's encoder for 24-bit PCM takes its samples in 32-bit integers; chainFor()
        // converts whatever the decoder gives to that.
        encoder->sample_fmt = AV_SAMPLE_FMT_S32;
        encoder->sample_rate = from.codecpar->sample_rate;
        check(av_channel_layout_copy(&encoder->ch_layout, &from.codecpar->ch_layout), "encode");
        // One unit is one sample, so sound times need no rounding, whatever units the clip uses.
        encoder->time_base = to.time_base = {1, encoder->sample_rate};
        openEncoder();
    }

private:
    std::string chainFor(AVFrame&) override { return "aformat=sample_fmts=s32"; }
};

class PictureTrack : public EncodedTrack {
public:
    PictureTrack(MediaFile& file, AVStream& from, QuickTimeWriter& writer, const ProxyRequest& request,
                 const AVCodec& codec)
        : EncodedTrack(from, writer, codec), hasLUT(!request.lutFolder.empty()) {
        const AVCodecParameters& clip = *from.codecpar;
        // The 1.0 keeps small clips from being enlarged. Both sides are then rounded to even
        // numbers, which 4:2:0 needs: 4096x2160 into 1920x1080 has scale 0.46875, and the height
        // of 1012.5 becomes 1012.
        const double scale =
            std::min({1.0, double(request.width) / clip.width, double(request.height) / clip.height});
        encoder->width = std::max(2, int(clip.width * scale / 2 + 0.5) * 2);
        encoder->height = std::max(2, int(clip.height * scale / 2 + 0.5) * 2);
        encoder->pix_fmt = AV_PIX_FMT_YUV420P;
        // Rounding to even sizes bends the picture slightly, and the pixel shape makes up for it:
        // 4096x2160 with square pixels, stored as 1920x1012, gets pixels of 2024:2025.
        const AVRational shape = av_guess_sample_aspect_ratio(&file.format(), &from, nullptr);
        // The shape of the whole picture stays.
        if (shape.num > 0)
            encoder->sample_aspect_ratio =
                av_mul_q(shape, av_div_q({clip.width, clip.height}, {encoder->width, encoder->height}));
        to.sample_aspect_ratio = encoder->sample_aspect_ratio;

        const AVRational rate = av_guess_frame_rate(&file.format(), &from, nullptr);
        encoder->framerate = to.avg_frame_rate = rate.num > 0 ? rate : AVRational{25, 1};
        // The length of one picture in the clip's units, such as 24 for 25 pictures a second and
        // units of 1/600 s. The encoder uses the same units here, so encode() can put it into
        // packets as it is.
        packetDuration = av_rescale_q(1, av_inv_q(encoder->framerate), from.time_base);
        // One key picture about every second: 30000/1001 pictures a second give a group of 30.
        encoder->gop_size = std::max(1, int(av_q2d(encoder->framerate) + 0.5));  // quick to scrub
        encoder->max_b_frames = 0;
        encoder->thread_count = 0;  // as many as there are processors; else it is one

        // The colours' names. A look-up table ends in those of HD.
        AVFrame probe{};
        // No frame is decoded yet, so an otherwise empty one carries the size and colour space
        // that colourMatrix() is asked about.
        probe.width = clip.width;
        probe.height = clip.height;
        probe.colorspace = clip.color_space;
        matrix = hasLUT || clip.color_space == AVCOL_SPC_RGB ? AVCOL_SPC_BT709 : colourMatrix(probe);
        const bool isHD = matrix == AVCOL_SPC_BT709;
        // With a look-up table it is always the HD value. Otherwise a name the clip gives is kept,
        // and a missing one is filled in only when the matrix is that of HD, so other clips stay
        // unspecified.
        const auto named = [&](auto value, auto unknown, auto hd) {
            return hasLUT || (value == unknown && isHD) ? hd : value;
        };
        encoder->colorspace = matrix;
        encoder->color_primaries = named(clip.color_primaries, AVCOL_PRI_UNSPECIFIED, AVCOL_PRI_BT709);
        encoder->color_trc = named(clip.color_trc, AVCOL_TRC_UNSPECIFIED, AVCOL_TRC_BT709);
        // Must agree with out_range=tv in chainFor(), or players would show wrong black and white
        // levels.
        encoder->color_range = AVCOL_RANGE_MPEG;

        av_opt_set(encoder->priv_data, "preset", request.isHEVC ? "superfast" : "veryfast", 0);
        av_opt_set(encoder->priv_data, "crf", request.isHEVC ? "24" : "21", 0);
        if (request.isHEVC) {
            // Apple's players expect HEVC under this tag. It has to be set before openEncoder(),
            // which copies it to the stream.
            encoder->codec_tag = MKTAG('h', 'v', 'c', '1');
            av_opt_set(encoder->priv_data, "x265-params", "log-level=none", 0);
        }
        openEncoder();
        copyOrientation();
        // The muxer makes a timecode track from this entry while it writes the header, so it must
        // be there before that.
        if (!request.timecode.empty()) av_dict_set(&to.metadata, "timecode", request.timecode.c_str(), 0);
    }

    void take(AVPacket& packet) override {
        // The times need the first packet to begin with, and prepare() relies on them, so they are
        // made before anything is decoded.
        if (!times) {
            times.emplace(from, packetDuration);
            times->begin(packet);
        }
        EncodedTrack::take(packet);
    }

private:
    // The pictures are encoded as they lie in the clip; this matrix tells the player how to turn
    // them. It too must be set before the header.
    void copyOrientation() {
        size_t size = 0;
        const uint8_t* turn = av_stream_get_side_data(&from, AV_PKT_DATA_DISPLAYMATRIX, &size);
        uint8_t* copy = turn ? av_stream_new_side_data(&to, AV_PKT_DATA_DISPLAYMATRIX, size) : nullptr;
        if (copy) std::copy(turn, turn + size, copy);
    }

    void prepare(AVFrame& frame) override {
        // With a picture length of 24, a frame at 230 that follows one at 240 is moved to 264.
        // Later frames are compared with the moved time, so times rise strictly.
        frame.pts = times->of(frame);
        // Behind a damaged part they may run backwards, which no file can hold.
        if (lastTime != AV_NOPTS_VALUE && frame.pts <= lastTime)
            frame.pts = lastTime + std::max<int64_t>(1, packetDuration);
        lastTime = frame.pts;
        if (frame.colorspace != AVCOL_SPC_RGB) frame.colorspace = colourMatrix(frame);
    }

    std::string chainFor(AVFrame& frame) override {
        const std::string size = std::to_string(encoder->width) + ":" + std::to_string(encoder->height);
        const AVPixFmtDescriptor* pixels = av_pix_fmt_desc_get(AVPixelFormat(frame.format));
        const bool isRGB = pixels && (pixels->flags & AV_PIX_FMT_FLAG_RGB);
        // Deinterlacing comes before scaling, which would blend the lines of both fields. It
        // touches only frames marked as interlaced. The table works on RGB, so its branch converts
        // to 16 bits a channel first and back to the HD matrix afterwards.
        std::string chain = "yadif=deint=interlaced,scale=" + size + ":flags=bicubic:out_range=tv";
        if (hasLUT)
            chain += ",format=gbrp16,lut3d=file=lut.cube,scale=out_color_matrix=bt709:out_range=tv";
        else if (isRGB)
            chain += ":out_color_matrix=bt709";
        return chain + ",format=yuv420p";
    }

    const bool hasLUT;
    AVColorSpace matrix;
    std::optional<PictureTimes> times;
    int64_t lastTime = AV_NOPTS_VALUE;
};

}  // namespace

void makeProxy(const ProxyRequest& request, int output) {
    MediaFile file(request.clip, INT64_MAX);
    file.analyse();
    AVFormatContext& format = file.format();
    AVStream* pictures = nullptr;
    for (unsigned i = 0; i < format.nb_streams && !pictures; ++i)
        if (isVideo(*format.streams[i]) && format.streams[i]->codecpar->width > 0)
            pictures = format.streams[i];
    if (!pictures) throw MediaError("no pictures");
    // The filter for look-up tables finds its file there, whatever characters the folder's path has.
    if (!request.lutFolder.empty() && chdir(request.lutFolder.c_str()) != 0)
        throw HelperFailure("look-up table", AVERROR(errno));

    QuickTimeWriter writer(output);
    const AVCodec* codec = avcodec_find_encoder_by_name(request.isHEVC ? "libx265" : "libx264");
    if (!codec) throw HelperFailure("encode", AVERROR_ENCODER_NOT_FOUND);
    std::vector<std::unique_ptr<Track>> tracks(format.nb_streams);
    // Made before the sound tracks, so that the pictures become stream 0 of the proxy, where the
    // check at the end looks for them.
    tracks[size_t(pictures->index)] =
        std::make_unique<PictureTrack>(file, *pictures, writer, request, *codec);
    for (unsigned i = 0; i < format.nb_streams; ++i) {
        AVStream& stream = *format.streams[i];
        const AVCodecParameters& parameters = *stream.codecpar;
        if (parameters.codec_type == AVMEDIA_TYPE_AUDIO && parameters.sample_rate > 0) {
            // Only a clear yes leads to copying. Sound that the container can't hold is encoded
            // again, and without a decoder it is left out.
            if (avformat_query_codec(writer.format().oformat, parameters.codec_id, FF_COMPLIANCE_NORMAL) == 1)
                tracks[i] = std::make_unique<CopiedTrack>(stream, writer);
            else if (avcodec_find_decoder(parameters.codec_id))
                tracks[i] = std::make_unique<SoundTrack>(stream, writer);
        }
        // The demuxer then drops the packets of streams that have no track.
        stream.discard = tracks[i] ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
    }

    writer.begin();
    const int64_t begin = format.start_time == AV_NOPTS_VALUE ? 0 : format.start_time;
    while (const Packet packet = file.next()) {
        const size_t index = size_t(packet->stream_index);
        // Some formats reveal further streams while they are read; those have no place in the
        // tracks.
        if (index >= tracks.size() || !tracks[index]) continue;
        // The clip's start is in microseconds and is taken off every stream alike, which keeps
        // sound and pictures together. A start of 2000000 is 1200 in units of 1/600 s, so a packet
        // at 1224 moves to 24.
        const int64_t offset = av_rescale_q(begin, AV_TIME_BASE_Q, format.streams[index]->time_base);
        if (packet->pts != AV_NOPTS_VALUE) packet->pts -= offset;
        if (packet->dts != AV_NOPTS_VALUE) packet->dts -= offset;
        tracks[index]->take(*packet);
    }
    file.requireReadable();  // an unfinished proxy must not look whole
    for (const auto& track : tracks)
        if (track) track->finish();
    if (writer.format().streams[0]->nb_frames == 0) throw MediaError("no picture could be decoded");
    writer.finish();
}
