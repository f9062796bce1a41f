#include "Sound.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "Answers.h"
#include "Decoding.h"

namespace {

constexpr double maxSamples = 64e6;  // of one track, all channels together

struct TrackSound {
    double rate = 48000;
    std::vector<std::vector<float>> channels{1};
};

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

// The start of one track, as far as it can be read; none when it cannot be decoded at all.
std::optional<TrackSound> readTrack(MediaFile& file, const AVStream& stream, double seconds) {
    const Decoder decoder = openDecoder(stream);
    if (!decoder) return std::nullopt;

    if (!file.select(stream)) return std::nullopt;
    TrackSound sound;
    const Frame frame(av_frame_alloc());
    while (true) {
        // At the end there is none, for which the decoder gives what it still holds.
        const Packet packet = file.next();
        if (avcodec_send_packet(decoder.get(), packet.get()) < 0) return sound;
        int error;
        while ((error = avcodec_receive_frame(decoder.get(), frame.get())) >= 0)
            if (!add(sound, *frame, seconds)) return sound;
        if (error != AVERROR(EAGAIN)) return sound;
    }
}

}  // namespace

void writeSound(MediaFile& file, double seconds) {
    const AVFormatContext& format = file.format();
    for (unsigned i = 0; i < format.nb_streams; ++i) {
        const AVStream& stream = *format.streams[i];
        if (stream.codecpar->codec_type != AVMEDIA_TYPE_AUDIO) continue;
        const auto sound = readTrack(file, stream, seconds);
        if (!sound) continue;
        for (const std::vector<float>& samples : sound->channels) {
            const size_t size = samples.size() * sizeof(float);
            writeLine({{"sound", {{"sampleRate", sound->rate}}}, {"bytes", size}});
            writeBytes(samples.data(), size);
        }
    }
}
