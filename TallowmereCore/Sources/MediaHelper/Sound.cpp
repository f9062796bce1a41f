/*
 * Decodes the beginning of every audio stream to floats, one vector for each channel. The file is
 * read once, and each packet goes to the decoder of its track until that track has its samples or
 * the file ends. A map holds the tracks that still lack some; a finished one leaves it, and an
 * empty map ends the reading. The results keep the order of the streams, also for tracks without a
 * decoder.
 */
#include "Sound.h"

#include <algorithm>
#include <map>

#include "Answers.h"

namespace {

constexpr double maxSamples = 64e6;  // of one track, all channels together

// Brings samples to the range from -1 to 1 by taking away the zero level and scaling. Planar
// frames have an array for each channel; in the others the channels alternate in the first array,
// so the step is their number.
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
    // A change in the number of channels drops what was gathered and starts again, so that all
    // channels stay equally long.
    if (channels != sound.channels.size()) sound.channels.assign(channels, {});
    sound.rate = frame.sample_rate;
    // Two channels may have 32 million samples each, whatever the seconds ask for.
    const double wanted = std::min(seconds * sound.rate, maxSamples / double(channels));
    const double missing = wanted - double(sound.channels[0].size());
    const int count = int(std::clamp<double>(missing, 0, frame.nb_samples));
    for (int channel = 0; channel < int(channels); ++channel) {
        std::vector<float>& samples = sound.channels[size_t(channel)];
        samples.reserve(size_t(wanted));
        switch (av_get_packed_sample_fmt(AVSampleFormat(frame.format))) {
            case AV_SAMPLE_FMT_U8:
                // Unsigned samples have their silence at 128: 0 becomes -1, and 255 becomes
                // 127/128.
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
    // The number wanted can have a fraction, which whole samples never reach. Of 5512.5 wanted,
    // 5512 are enough, since 5513 is more than 5512.5.
    return double(sound.channels[0].size()) + 1 <= wanted;
}

struct Track {
    AVStream* stream;
    Decoder decoder;
    TrackSound sound;
};

// Without a packet, the decoder gives what it still holds. False when the track has all that it should have.
bool decode(Track& track, const AVPacket* packet, AVFrame* frame, double seconds) {
    int error = avcodec_send_packet(track.decoder.get(), packet);
    while (error >= 0 && (error = avcodec_receive_frame(track.decoder.get(), frame)) >= 0)
        if (!add(track.sound, *frame, seconds)) return false;
    // EAGAIN only asks for the next packet, and EOF says that the decoder is empty. Other errors
    // raise the verdict but don't stop the track, as later packets may still decode.
    if (error != AVERROR(EAGAIN) && error != AVERROR_EOF)
        track.sound.verdict = std::max(track.sound.verdict, verdict(error));
    return true;
}

}  // namespace

// All tracks in one go: they lie side by side in the file, and so it is read only once.
std::vector<TrackSound> readSound(MediaFile& file, double seconds) {
    std::vector<Track> tracks;
    std::map<int, Track*> incomplete;  // by the stream's number
    std::vector<const AVStream*> selected;
    for (unsigned i = 0; i < file.format().nb_streams; ++i) {
        AVStream* stream = file.format().streams[i];
        if (stream->codecpar->codec_type == AVMEDIA_TYPE_AUDIO)
            tracks.push_back({stream, openDecoder(*stream), {}});
    }
    // Pointers into the vector are taken only now that it is complete; adding to it could move the
    // tracks.
    for (Track& track : tracks) {
        if (track.decoder) {
            incomplete[track.stream->index] = &track;
            selected.push_back(track.stream);
        } else {
            // No channels at all, instead of the default single empty one, so writeSound writes
            // nothing for this track.
            track.sound = {.verdict = Verdict::undecodable, .channels = {}};
        }
    }

    if (!selected.empty()) file.select(selected);  // impossible when they hold nothing
    const Frame frame(av_frame_alloc());
    while (!incomplete.empty()) {
        const Packet packet = file.next();
        if (!packet) {
            // Decoders may hold back frames, which would be missing from short tracks.
            for (const auto& [number, track] : incomplete) decode(*track, nullptr, frame.get(), seconds);
            break;
        }
        const auto track = incomplete.find(packet->stream_index);
        if (track == incomplete.end() || decode(*track->second, packet.get(), frame.get(), seconds)) continue;
        // Lets FFmpeg skip the rest of this stream while the others are read on.
        track->second->stream->discard = AVDISCARD_ALL;
        incomplete.erase(track);
    }

    std::vector<TrackSound> sound;
    for (Track& track : tracks) {
        // The decoder is tested first because a track without one has no channel 0. Any sample
        // outweighs errors met on the way.
        if (track.decoder && !track.sound.channels[0].empty()) track.sound.verdict = Verdict::good;
        sound.push_back(std::move(track.sound));
    }
    return sound;
}

// A track that gave no samples still has its one empty channel and is answered with 0 bytes.
void writeSound(const std::vector<TrackSound>& tracks) {
    for (const TrackSound& track : tracks)
        for (const std::vector<float>& samples : track.channels) {
            const size_t size = samples.size() * sizeof(float);
            writeLine({{"sound", {{"sampleRate", track.rate}}}, {"bytes", size}});
            writeBytes(samples.data(), size);
        }
}
