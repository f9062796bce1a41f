/*
 * Turns samples into timecode in stages, each fed by the one before. decode finds the mean and the
 * peak, levelChanges lists where the signal changes level, middleLength derives the limit between
 * short and long gaps, bitsIn makes bits of the gaps, and framesIn cuts the bits into frames at
 * the sync pattern. The spacing and the numbers of the frames then give the rate, and a run of
 * consecutive frames gives the start. A stage that finds too little ends the decoding with no
 * value.
 */
#include "Timecode/LTCDecoder.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

struct Bit {
    bool one;
    double start;  // the level change that begins it, in samples
};

struct Frame {
    Timecode tc;
    double startSample;
};

// The mean is summed one by one in single precision; the result depends on that order.
float meanOf(std::span<const float> samples) {
    float sum = 0;
    for (const float sample : samples) sum += sample;
    return sum / float(samples.size());
}

// Where the signal crosses its mean, a little before it passed the threshold at sample i.
double crossing(std::span<const float> samples, float mean, size_t i, bool rises) {
    constexpr size_t furthest = 64;
    size_t at = i;
    // Steps back while the preceding sample is already on the new side of the mean. `at` stays at
    // 1 or more, so that at - 1 is a valid index.
    while (at > 1 && i - at < furthest) {
        const bool above = samples[at - 1] > mean;
        if (above != rises) break;
        --at;
    }
    const float before = samples[at - 1] - mean;
    const float after = samples[at] - mean;
    // A straight line between the two samples: -0.1 before and 0.3 after give -0.1 / -0.4 = 0.25,
    // a quarter of a sample past at - 1. Equal values would divide by zero.
    const float fraction = before - after == 0 ? 0 : before / (before - after);
    return double(at - 1) + double(fraction);
}

std::vector<double> levelChanges(std::span<const float> samples, float mean, float threshold) {
    std::vector<double> edges;
    edges.reserve(samples.size() / 4);
    bool high = samples[0] > mean;
    for (size_t i = 1; i < samples.size(); ++i) {
        const float difference = samples[i] - mean;
        // A change counts once the signal is past the threshold on the other side, so small
        // wiggles around the mean make no edges.
        if (high ? difference < -threshold : difference > threshold) {
            edges.push_back(crossing(samples, mean, i, !high));
            high = !high;
        }
    }
    return edges;
}

// The length that separates short intervals (half a bit) from long ones (a whole bit); none when the
// intervals are not of these two kinds.
std::optional<double> middleLength(const std::vector<double>& edges) {
    double shortest = edges[1] - edges[0], longest = shortest;
    for (size_t i = 2; i < edges.size(); ++i) {
        shortest = std::min(shortest, edges[i] - edges[i - 1]);
        longest = std::max(longest, edges[i] - edges[i - 1]);
    }
    // Splits the intervals at the middle and moves both lengths to the mean of their group, over
    // and over; a group without members keeps its length. With bits of 24 samples the lengths
    // settle near 12 and 24, and the limit is 18.
    for (int round = 0; round < 20; ++round) {
        const double middle = (shortest + longest) / 2;
        double shortSum = 0, longSum = 0;
        size_t shortCount = 0, longCount = 0;
        for (size_t i = 1; i < edges.size(); ++i) {
            const double interval = edges[i] - edges[i - 1];
            (interval < middle ? shortSum : longSum) += interval;
            ++(interval < middle ? shortCount : longCount);
        }
        if (shortCount > 0) shortest = shortSum / double(shortCount);
        if (longCount > 0) longest = longSum / double(longCount);
    }
    if (!(longest > 1.5 * shortest && longest < 2.6 * shortest)) return std::nullopt;
    return (shortest + longest) / 2;
}

std::vector<Bit> bitsIn(const std::vector<double>& edges, double middle) {
    const auto isShort = [&](size_t i) { return edges[i + 1] - edges[i] < middle; };
    const size_t intervals = edges.size() - 1;
    std::vector<Bit> bits;
    bits.reserve(intervals);
    for (size_t i = 0; i < intervals; ++i) {
        // A long interval is a 0, two short ones are a 1. A short one followed by a long one is
        // dropped, which brings the pairing back in step after a start in the middle of a bit.
        if (!isShort(i)) {
            bits.push_back({false, edges[i]});
        } else if (i + 1 < intervals && isShort(i + 1)) {
            bits.push_back({true, edges[i]});
            ++i;
        }
    }
    return bits;
}

std::optional<Timecode> timecodeIn(std::span<const Bit> bits) {
    const auto number = [&](int first, int count) {
        qint64 value = 0;
        // The lowest bit comes first: 1, 1, 0, 0 is 3.
        for (int i = 0; i < count; ++i) value |= qint64(bits[size_t(first + i)].one) << i;
        return value;
    };
    const qint64 units[] = {number(48, 4), number(32, 4), number(16, 4), number(0, 4)};
    const Timecode tc{number(56, 2) * 10 + units[0], number(40, 3) * 10 + units[1],
                      number(24, 3) * 10 + units[2], number(8, 2) * 10 + units[3], bits[10].one};
    // Four bits can hold up to 15, which the range check alone would miss: tens of 1 with units of
    // 12 make hour 22.
    const bool digits = std::ranges::all_of(units, [](qint64 unit) { return unit <= 9; });
    if (!digits || tc.hh > 23 || tc.mm > 59 || tc.ss > 59) return std::nullopt;
    return tc;
}

std::vector<Frame> framesIn(std::span<const Bit> bits) {
    using namespace LTCDecoder;
    std::vector<Frame> frames;
    // `end` is one past the candidate's last bit. It moves by one bit until the sync pattern fits,
    // then by a whole frame, even when the digits were refused.
    for (size_t end = frameBits; end <= bits.size();) {
        const auto sync = bits.subspan(end - syncForward.size(), syncForward.size());
        if (!std::ranges::equal(sync, syncForward, {}, [](const Bit& bit) { return quint8(bit.one); })) {
            ++end;
            continue;
        }
        const auto frame = bits.subspan(end - frameBits, frameBits);
        if (const auto tc = timecodeIn(frame)) frames.push_back({*tc, frame[0].start});
        end += frameBits;
    }
    return frames;
}

// The length of a frame in samples, without the gaps that dropped frames leave.
std::optional<double> framePeriod(const std::vector<Frame>& frames) {
    std::vector<double> periods;
    for (size_t i = 1; i < frames.size(); ++i) {
        const double period = frames[i].startSample - frames[i - 1].startSample;
        if (period > 0) periods.push_back(period);
    }
    if (periods.empty()) return std::nullopt;
    std::ranges::sort(periods);
    const double median = periods[periods.size() / 2];
    double sum = 0;
    int count = 0;
    for (const double period : periods) {
        // A missing frame doubles a distance: of 1920, 1920 and 3840 the median is 1920, and 3840
        // is left out of the mean.
        if (std::abs(period - median) >= 0.02 * median) continue;
        sum += period;
        ++count;
    }
    return count > 0 ? sum / count : median;
}

double chooseRate(double measured, const std::vector<Frame>& frames, bool dropFrame) {
    constexpr double rates[] = {23.976, 24, 25, 29.97, 30, 47.952, 48, 50, 59.94, 60};
    double rate =
        *std::ranges::min_element(rates, {}, [&](double rate) { return std::abs(rate - measured); });
    // The frame numbers know better than the measurement.
    const qint64 highest =
        std::ranges::max_element(frames, {}, [](const Frame& frame) { return frame.tc.ff; })->tc.ff;
    // A rate of 25 cannot have a frame 29, so 29.97 is taken, which counts as 30. Two bits of tens
    // keep the number at 39 or less, so a higher rate is always found.
    if (highest >= std::llround(rate))
        rate = *std::ranges::find_if(rates, [&](double rate) { return std::llround(rate) > highest; });
    if (dropFrame) rate = std::llround(rate) >= 50 ? 59.94 : 29.97;
    return rate;
}

// The first frame of a run of `length` frames that follow each other.
const Frame* firstOfRun(const std::vector<Frame>& frames, qint64 length, double fps) {
    qint64 run = 0;
    for (size_t i = 0; i < frames.size(); ++i) {
        const bool follows = i > 0 && frames[i].tc.frames(fps) == frames[i - 1].tc.frames(fps) + 1;
        run = follows ? run + 1 : 1;
        // A run of 3 that is complete at i = 6 began at index 4.
        if (run >= length) return &frames[i + 1 - size_t(run)];
    }
    return nullptr;
}

}  // namespace

std::optional<LTCResult> LTCDecoder::decode(std::span<const float> samples, double sampleRate,
                                            qint64 minConsecutive) {
    if (samples.empty() || double(samples.size()) <= std::trunc(sampleRate / 10)) return std::nullopt;

    const float mean = meanOf(samples);
    float peak = 0;
    for (const float sample : samples) peak = std::max(peak, std::abs(sample - mean));
    if (!(peak > 0.00001f)) return std::nullopt;  // silence

    const std::vector<double> edges = levelChanges(samples, mean, 0.15f * peak);
    if (edges.size() < 201) return std::nullopt;
    const auto middle = middleLength(edges);
    if (!middle) return std::nullopt;
    const std::vector<Frame> frames = framesIn(bitsIn(edges, *middle));
    // A period needs the starts of two frames, even when the caller asks for one.
    if (qint64(frames.size()) < std::max<qint64>(minConsecutive, 2)) return std::nullopt;
    const auto period = framePeriod(frames);
    if (!period) return std::nullopt;

    const bool dropFrame = std::ranges::any_of(frames, [](const Frame& frame) { return frame.tc.dropFrame; });
    const double fps = chooseRate(sampleRate / *period, frames, dropFrame);
    const Frame* first = firstOfRun(frames, minConsecutive, fps);
    if (!first) return std::nullopt;

    // A frame that begins within the first two samples counts as beginning with the sound.
    const auto framesBack = qint64(std::ceil((first->startSample - 2) / *period));
    const auto firstSample = qint64(first->startSample);
    // startTimecode counts back to the frame running at sample 0: a first frame at sample 1500
    // with a period of 1920 gives ceil(1498 / 1920) = 1, one frame earlier.
    return LTCResult{
        .startTimecode = Timecode::from(first->tc.frames(fps) - framesBack, fps, dropFrame),
        .fps = fps,
        .dropFrame = dropFrame,
        .inverted = mean > samples[size_t(firstSample) + 2],
        .firstDecoded = first->tc,
        .firstDecodedSample = firstSample,
        .framesDecoded = qint64(frames.size()),
    };
}
