#include "ClipTest.h"

#include <algorithm>

#include "Facts.h"

namespace {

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

}  // namespace

nlohmann::json testClip(MediaFile& file, Pictures* pictures, bool wholeStream,
                        const std::vector<TrackSound>& sound) {
    nlohmann::json result{{"missingBytes", missingBytes(file)},
                          {"pictures", nlohmann::json::array()},
                          {"sound", nlohmann::json::array()}};
    if (result["missingBytes"] > 0) return result;
    if (pictures) {
        for (const double place : {0.0, 0.5})
            result["pictures"].push_back(nameOf(pictures->verdictAt(place)));
        result["pictures"].push_back(nameOf(pictures->verdictAtEnd()));
        if (wholeStream) result["reachesEnd"] = pictures->reachEnd();
    }
    for (const TrackSound& track : sound) {
        const double samples = track.channels.empty() ? 0 : double(track.channels[0].size());
        result["sound"].push_back({{"verdict", nameOf(track.verdict)},
                                   {"samples", int64_t(std::min(samples, testedSeconds * track.rate))}});
    }
    file.requireReadable();
    return result;
}
