#include "ClipTest.h"

#include <algorithm>

#include "Truncation.h"

namespace {

const char* nameOf(Verdict verdict) {
    return verdict == Verdict::good ? "good" : verdict == Verdict::damaged ? "damaged" : "undecodable";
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
