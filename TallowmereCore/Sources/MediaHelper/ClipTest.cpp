/*
 * Gathers the verdicts on a clip's pictures and on its already decoded sound into one JSON object,
 * unless bytes are missing.
 */
#include "ClipTest.h"

#include <algorithm>
#include <array>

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
    // The arrays stay empty then, which doesn't mean that the clip has no tracks.
    if (result["missingBytes"] > 0) return result;
    if (pictures) {
        // The braces fix the order of the calls: start, middle, end.
        std::array verdicts{pictures->verdictAt(0), pictures->verdictAt(0.5), pictures->verdictAtEnd()};
        // Noise can look like a kind of picture that no decoder knows; but one track has only one kind.
        if (std::ranges::count(verdicts, Verdict::good) > 0)
            std::ranges::replace(verdicts, Verdict::undecodable, Verdict::damaged);
        for (const Verdict verdict : verdicts) result["pictures"].push_back(nameOf(verdict));
        if (wholeStream) result["reachesEnd"] = pictures->reachEnd();
    }
    for (const TrackSound& track : sound) {
        // The first channel stands for the whole track. At 48000 samples a second, the count below
        // is at most 96000.
        const double samples = track.channels.empty() ? 0 : double(track.channels[0].size());
        result["sound"].push_back({{"verdict", nameOf(track.verdict)},
                                   {"samples", int64_t(std::min(samples, testedSeconds * track.rate))}});
    }
    file.requireReadable();
    return result;
}
