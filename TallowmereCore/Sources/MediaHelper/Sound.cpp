#include "Sound.h"

#include <algorithm>

#include "Answers.h"

namespace {

constexpr double maxSamples = 64e6;  // of one track, all channels together

template <class Sample>
void append(std::vector<float>& samples, const AVFrame& frame, int channel, int count, double zero,
            double scale) {
    const bool planar = av_sample_fmt_is_planar(AVSampleFormat(frame.format));
    const auto* data = reinterpret_cast<const Sample*>(frame.extended_data[planar ? channel : 0]);
    const ptrdiff_t step = planar ? 1 : frame.ch_layout.nb_channels;
    const size_t start = samples.size();
    samples.resize(start + size_t(count));
    for (ptrdiff_t i = 0; i < count; ++i)
        samples[start + size_t(i)] = float((double(data[i * step + (planar ? 0 : channel)]) - zero) * scale);
}

// False when the track has all the samples it should have.
bool add(TrackSound& sound, const AVFrame& frame, double seconds) {
    if (frame.sample_rate <= 0) return false;
    const size_t channels = size_t(frame.ch_layout.nb_channels);
    if (channels != sound.channels.size()) sound.channels.assign(channels, {});
    sound.rate = frame.sample_rate;
    const double wanted = std::min(seconds * sound.rate, maxSamples / double(channels));
    const double missing = wanted - double(sound.channels[0].size());
    const int count = int(std::clamp<double>(missing, 0, frame.nb_samples));
    for (int channel = 0; channel < int(channels); ++channel) {
        std::vector<float>& samples = sound.channels[size_t(channel)];
        samples.reserve(size_t(wanted));
        switch (av_get_packed_sample_fmt(AVSampleFormat(frame.format))) {
            case AV_SAMPLE_FMT_U8:
                append<uint8_t>(samples, frame, channel, count, 128, 0x1p-7);
                break;
            case AV_SAMPLE_FMT_S16:
                append<int16_t>(samples, frame, channel, count, 0, 0x1p-15);
                break;
            case AV_SAMPLE_FMT_S32:
                append<int32_t>(samples, frame, channel, count, 0, 0x1p-31);
                break;
            case AV_SAMPLE_FMT_S64:
                append<int64_t>(samples, frame, channel, count, 0, 0x1p-63);
                break;
            case AV_SAMPLE_FMT_FLT:
                append<float>(samples, frame, channel, count, 0, 1);
                break;
            case AV_SAMPLE_FMT_DBL:
                append<double>(samples, frame, channel, count, 0, 1);
                break;
            default:
                return false;
        }
    }
    return double(sound.channels[0].size()) + 1 <= wanted;
}

TrackSound readTrack(MediaFile& file, const AVStream& stream, double seconds) {
    TrackSound sound;
    const Decoder decoder = openDecoder(stream);
    if (!decoder) return {.verdict = Verdict::undecodable, .channels = {}};
    file.select(stream);  // impossible when it holds nothing
    const Frame frame(av_frame_alloc());
    while (true) {
        // At the end there is none, for which the decoder gives what it still holds.
        const Packet packet = file.next();
        int error = avcodec_send_packet(decoder.get(), packet.get());
        bool isEnough = false;
        while (error >= 0 && !isEnough && (error = avcodec_receive_frame(decoder.get(), frame.get())) >= 0)
            isEnough = !add(sound, *frame, seconds);
        if (error < 0 && error != AVERROR(EAGAIN) && error != AVERROR_EOF)
            sound.verdict = std::max(sound.verdict, verdict(error));
        if (!packet || isEnough) break;
    }
    if (!sound.channels[0].empty()) sound.verdict = Verdict::good;
    return sound;
}

}  // namespace

std::vector<TrackSound> readSound(MediaFile& file, double seconds) {
    std::vector<TrackSound> tracks;
    for (unsigned i = 0; i < file.format().nb_streams; ++i) {
        const AVStream& stream = *file.format().streams[i];
        if (stream.codecpar->codec_type == AVMEDIA_TYPE_AUDIO)
            tracks.push_back(readTrack(file, stream, seconds));
    }
    return tracks;
}

void writeSound(const std::vector<TrackSound>& tracks) {
    for (const TrackSound& track : tracks)
        for (const std::vector<float>& samples : track.channels) {
            const size_t size = samples.size() * sizeof(float);
            writeLine({{"sound", {{"sampleRate", track.rate}}}, {"bytes", size}});
            writeBytes(samples.data(), size);
        }
}
