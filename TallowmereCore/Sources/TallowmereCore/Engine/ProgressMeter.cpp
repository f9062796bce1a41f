/*
 * Works out speeds from byte counts over a sliding window, separately for the phase and the card.
 * Completing a record adds its samples and notes the time, by which isDue spaces the next one. A
 * reset clears the samples of the phase but not those of the card.
 */
#include "Engine/ProgressMeter.h"

namespace {

constexpr double window = 5;
constexpr double leastPhaseAge = 1.5;
constexpr double leastCardAge = 1.0;
constexpr double leastPause = 0.1;

double seconds(ProgressMeter::Clock::duration time) {
    return std::chrono::duration<double>(time).count();
}

}  // namespace

void ProgressMeter::reset(Clock::time_point now) {
    start = now;
    last.reset();
    phase.list.clear();
}

bool ProgressMeter::isDue(Clock::time_point now) const {
    return !last || seconds(now - *last) > leastPause;
}

std::optional<double> ProgressMeter::Samples::add(quint64 bytes, Clock::time_point now, double leastAge) {
    // Added first, so the trimming below always stops, at the latest at this sample with its age
    // of zero.
    list.emplace_back(now, bytes);
    while (seconds(now - list.front().first) > window) list.pop_front();
    const auto& [time, earlier] = list.front();
    const double age = seconds(now - time);
    // 100 MB at 1 s and 400 MB at 3 s give 150 MB/s. A count below the oldest one has started
    // anew; the unsigned difference would wrap.
    if (age < leastAge || bytes < earlier) return std::nullopt;
    return double(bytes - earlier) / age;
}

void ProgressMeter::complete(CopyProgress& progress, Clock::time_point now) {
    last = now;
    const double elapsed = seconds(now - start);
    // Until the samples span long enough, the average since the reset stands in.
    progress.bytesPerSecond = phase.add(progress.bytesDone, now, leastPhaseAge)
                                  .value_or(elapsed > 0 ? double(progress.bytesDone) / elapsed : 0);
    if (progress.cardBytesTotal > 0)
        progress.cardBytesPerSecond = card.add(progress.cardBytesDone, now, leastCardAge).value_or(0);
    else
        card.list.clear();
}
