/*
 * Produces samples that carry consecutive frames of timecode. encode numbers the frames from the
 * start, frameBits lays out the 80 bits of each in the positions that LTCDecoder reads, and the
 * level changes at the start of each bit and again in the middle of a 1. Noise, if asked for, is
 * added at the end.
 */
#include "Timecode/LTCEncoder.h"

#include <algorithm>
#include <cmath>

#include "Timecode/LTCDecoder.h"

namespace {

using Bits = std::array<quint8, LTCDecoder::frameBits>;

Bits frameBits(const Timecode& tc, size_t correctionBit) {
    Bits bits{};
    const auto write = [&](size_t first, size_t count, qint64 value) {
        for (size_t i = 0; i < count; ++i) bits[first + i] = quint8(value >> i & 1);
    };
    write(0, 4, tc.ff % 10);
    write(8, 2, tc.ff / 10);
    write(10, 1, tc.dropFrame);
    write(16, 4, tc.ss % 10);
    write(24, 3, tc.ss / 10);
    write(32, 4, tc.mm % 10);
    write(40, 3, tc.mm / 10);
    write(48, 4, tc.hh % 10);
    write(56, 2, tc.hh / 10);
    std::ranges::copy(LTCDecoder::syncForward, bits.end() - LTCDecoder::syncForward.size());
    // An even number of zeros makes every frame start from the same level.
    if (std::ranges::count(bits, 0) % 2 != 0) bits[correctionBit] = 1;
    return bits;
}

// Always the same noise, so that a failing test fails again.
void addNoise(std::vector<float>& samples, float noise) {
    quint64 state = 12345;
    for (float& sample : samples) {
        state = state * 6364136223846793005u + 1442695040888963407u;
        // The remainder is 0 to 1999, so the factor runs from -1 to 0.999 and no deviation exceeds
        // `noise`.
        sample += (float((state >> 11) % 2000) / 1000 - 1) * noise;
    }
}

}  // namespace

std::vector<float> LTCEncoder::encode(const Timecode& start, double fps, double seconds,
                                      const Options& options) {
    std::vector<float> samples(size_t(seconds * options.sampleRate), 0.0f);
    const auto total = double(samples.size());
    // 48000 samples a second at 25 frames make 24 samples a bit. At other rates the length may be
    // fractional and is not rounded, so that the bits do not drift.
    const double bitLength = options.sampleRate / (LTCDecoder::frameBits * fps);
    const size_t correctionBit = fps == 25 ? 59 : 27;
    float level = options.inverted ? -options.amplitude : options.amplitude;
    double position = -double(options.startOffsetSamples);
    for (qint64 frame = start.frames(fps); position < total; ++frame) {
        for (const quint8 bit : frameBits(Timecode::from(frame, fps, start.dropFrame), correctionBit)) {
            const double end = std::min(position + bitLength, total);
            for (double k = std::max(std::ceil(position), 0.0); k < end; ++k)
                samples[size_t(k)] = bit && k >= position + bitLength / 2 ? level : -level;
            // Makes the next bit begin with a change: a 0 ended at -level, while a 1 ended at
            // level and needs no flip.
            if (!bit) level = -level;
            position += bitLength;
        }
    }
    if (options.noise > 0) addNoise(samples, options.noise);
    return samples;
}
