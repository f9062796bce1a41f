#include "ClipTest.h"

#include <algorithm>

#include "Facts.h"

namespace {

constexpr double soundSeconds = 2;

const char* nameOf(Verdict verdict) {
    return verdict == Verdict::good ? "good" : verdict == Verdict::damaged ? "damaged" : "undecodable";
}

// The last sample of each track, as the index has it, must lie in the file. How many bytes are missing.
int64_t missingBytes(MediaFile& file) {
    if (!file.isQuickTime()) return 0;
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

nlohmann::json testSound(MediaFile& file, const AVStream& stream) {
    const auto answer = [](Verdict verdict, int64_t samples) {
        return nlohmann::json{{"verdict", nameOf(verdict)}, {"samples", samples}};
    };
    const Decoder decoder = openDecoder(stream);
    if (!decoder) return answer(Verdict::undecodable, 0);
    file.select(stream);
    const Frame frame(av_frame_alloc());
    int64_t samples = 0;
    Verdict worst = Verdict::good;  // of what gave no samples
    while (true) {
        const Packet packet = file.next();
        file.requireReadable();
        int error = avcodec_send_packet(decoder.get(), packet.get());
        while (error >= 0 && (error = avcodec_receive_frame(decoder.get(), frame.get())) >= 0) {
            samples += frame->nb_samples;
            const int64_t wanted = int64_t(soundSeconds * frame->sample_rate);
            if (samples >= wanted) return answer(Verdict::good, std::min(samples, wanted));
        }
        if (error != AVERROR(EAGAIN) && error != AVERROR_EOF) worst = std::max(worst, verdict(error));
        // A track may hold less, or nothing at all.
        if (!packet) return answer(samples > 0 ? Verdict::good : worst, samples);
    }
}

}  // namespace

nlohmann::json testClip(MediaFile& file, Pictures* pictures, bool wholeStream) {
    nlohmann::json result{{"missingBytes", missingBytes(file)},
                          {"pictures", nlohmann::json::array()},
                          {"sound", nlohmann::json::array()}};
    if (result["missingBytes"] > 0) return result;
    if (pictures) {
        for (const double place : {0.0, 0.5, 1.0})
            result["pictures"].push_back(nameOf(pictures->at(place).verdict));
        if (wholeStream) result["reachesEnd"] = pictures->reachEnd();
    }
    for (unsigned i = 0; i < file.format().nb_streams; ++i) {
        const AVStream& stream = *file.format().streams[i];
        if (stream.codecpar->codec_type == AVMEDIA_TYPE_AUDIO)
            result["sound"].push_back(testSound(file, stream));
    }
    return result;
}
