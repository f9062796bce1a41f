/*
 * Encodes timecode as sound at 48000 samples a second and checks what the decoder makes of it.
 * Most signals come from LTCEncoder; signalOf writes the bits itself, to get digits that a real
 * time cannot have. A frame counts only with an edge at both its ends, so the first and last of a
 * plain signal are lost, and many of the expected counts follow from that.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "Timecode/LTCDecoder.h"
#include "Timecode/LTCEncoder.h"

namespace {

std::optional<LTCResult> decode(const std::vector<float>& samples, qint64 minConsecutive = 5) {
    return LTCDecoder::decode(samples, 48000, minConsecutive);
}

std::vector<float> signal(const char* start, double fps, double seconds,
                          const LTCEncoder::Options& options = {}) {
    return LTCEncoder::encode(*Timecode::parse(start), fps, seconds, options);
}

TEST(LTC, FindsTheTimecodeOfTheFirstSample) {
    const auto result = decode(signal("10:00:00:00", 25, 10));
    // At 25 fps a frame has 48000 / 25 = 1920 samples. Ten seconds hold 250 frames, of which 248
    // have both edges. The first of them is frame 1, and its position is given as the last sample
    // before it, 1919.
    const LTCResult expected{{10, 0, 0, 0}, 25, false, true, {10, 0, 0, 1}, 1919, 248};
    EXPECT_EQ(result, expected);

    const auto inverted = decode(signal("10:00:00:00", 25, 10, {.inverted = true}));
    ASSERT_TRUE(inverted);
    // The bits lie in the distances between edges, not in the level, so turning the signal upside
    // down changes nothing in the result.
    EXPECT_FALSE(inverted->inverted);

    const auto noisy = decode(signal("10:00:00:00", 25, 10, {.startOffsetSamples = 700, .noise = 0.05f}));
    ASSERT_TRUE(noisy);
    EXPECT_EQ(noisy->startTimecode.description(), "10:00:00:00");
    // The first 700 samples are cut away: 1919 - 700 = 1219.
    EXPECT_EQ(noisy->firstDecodedSample, 1219);

    // Silence before the code starts counts back to the start of the sound.
    const auto late = decode(signal("10:00:00:00", 25, 10, {.startOffsetSamples = -24000}));
    ASSERT_TRUE(late);
    // 24000 samples are 12.5 frames, so sample 0 lies in the middle of frame 09:59:59:12. The
    // count back has to round down to reach it.
    EXPECT_EQ(late->startTimecode.description(), "09:59:59:12");
}

TEST(LTC, RecognisesEveryRate) {
    struct Case {
        const char* start;
        double fps;
        double found;
    };
    // Neighbouring rates differ by very little: a frame has about 2002 samples at 23.976 and 2000
    // at 24, or about 1601.6 at 29.97 and 1600 at 30.
    const Case cases[] = {
        {"23:59:50:00", 23.976, 23.976}, {"01:02:03:04", 24, 24},       {"01:02:03:04", 25, 25},
        {"00:59:55;00", 29.97, 29.97},   {"01:02:03:04", 29.97, 29.97}, {"01:02:03:04", 30, 30},
        {"01:02:03;04", 30, 29.97},  // frames are dropped at 29.97 only
    };
    for (const Case& test : cases) {
        const auto result = decode(signal(test.start, test.fps, 10));
        ASSERT_TRUE(result) << test.start << " " << test.fps;
        EXPECT_EQ(result->startTimecode.description(), test.start);
        EXPECT_EQ(result->fps, test.found);
    }
}

TEST(LTC, NeedsFramesThatFollowEachOther) {
    // Four frames from one point of the day, then many from another.
    std::vector<float> samples = signal("10:00:00:00", 25, 5 * 0.04);
    const std::vector<float> rest = signal("12:00:00:00", 25, 5);
    samples.insert(samples.end(), rest.begin(), rest.end());
    const auto result = decode(samples);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->firstDecoded.hh, 12);
    // The five frames of the other time still count as length: 12:00:00:00 less 5 frames.
    EXPECT_EQ(result->startTimecode.description(), "11:59:59:20");
    EXPECT_EQ(decode(samples, 1)->firstDecoded.description(), "10:00:00:01");

    // Frame 0 has no first edge, and the last one ends with the sound.
    EXPECT_FALSE(decode(signal("10:00:00:00", 25, 6 * 0.04)));
    // Six frames leave four whole ones, seven leave the five that decode() asks for by default.
    EXPECT_TRUE(decode(signal("10:00:00:00", 25, 7 * 0.04)));
}

// Frames at 25 a second that hold any digits, also those of no time of day.
std::vector<float> signalOf(const std::vector<Timecode>& frames) {
    std::vector<float> samples;
    float level = 0.5f;
    for (const Timecode& tc : frames) {
        std::array<int, 80> bits{};
        // Writes one digit, lowest bit first. Each field holds two digits as hex, so 0x59 stands
        // for 59, and 0x0A puts a 10 where a single digit belongs.
        const auto write = [&](int first, qint64 value) {
            for (int i = 0; i < 4; ++i) bits[size_t(first + i)] |= int(value >> i & 1);
        };
        write(0, tc.ff & 15), write(8, tc.ff >> 4);
        write(16, tc.ss & 15), write(24, tc.ss >> 4);
        write(32, tc.mm & 15), write(40, tc.mm >> 4);
        write(48, tc.hh & 15), write(56, tc.hh >> 4);
        std::ranges::copy(LTCDecoder::syncForward, bits.end() - 16);
        for (const int bit : bits) {
            // The level turns at the start of each bit, and once more in its middle for a 1. 80
            // bits of 2 * 12 samples make the 1920 samples of a frame.
            level = -level;
            samples.insert(samples.end(), 12, level);
            if (bit) level = -level;
            samples.insert(samples.end(), 12, level);
        }
    }
    return samples;
}

TEST(LTC, DropsFramesThatAreNoTime) {
    const Timecode good{0x10, 0x59, 0x59, 0x07};
    struct Case {
        Timecode tc;
        qint64 decoded;
    };
    const Case cases[] = {
        {good, 6},
        {{0x24, 0, 0, 0}, 5},
        {{0, 0x60, 0, 0}, 5},
        {{0, 0, 0x60, 0}, 5},
        {{0, 0, 0, 0x0A}, 5},
        {{0x0F, 0, 0, 0}, 5},
    };
    for (const Case& test : cases) {
        // The first frame has no first edge and the last no end.
        const auto result = decode(signalOf({good, good, good, good, test.tc, good, good, good}), 1);
        ASSERT_TRUE(result);
        EXPECT_EQ(result->framesDecoded, test.decoded) << test.tc.description().toStdString();
        EXPECT_EQ(result->firstDecoded.description(), "10:59:59:07");
    }
}

TEST(LTC, OtherSoundGivesNothing) {
    EXPECT_FALSE(decode({}));
    EXPECT_FALSE(decode(std::vector<float>(4800, 0.5f)));
    EXPECT_FALSE(decode(std::vector<float>(480000, 0.5f)));
    EXPECT_FALSE(decode(std::vector<float>(480000, NAN)));

    std::mt19937 random(1);
    // The tone has regular edges about 31 samples apart, so it looks like a steady row of equal
    // bits and never like a sync word.
    std::vector<float> noise(480000), tone(480000), damaged = signal("10:00:00:00", 25, 10);
    for (size_t i = 0; i < noise.size(); ++i) {
        noise[i] = float(random()) / float(random.max()) - 0.5f;
        tone[i] = float(std::sin(double(i) * 0.1));
    }
    // A single sample that is not finite voids ten seconds of otherwise good code.
    damaged[1000] = INFINITY;
    EXPECT_FALSE(decode(noise));
    EXPECT_FALSE(decode(tone));
    EXPECT_FALSE(decode(damaged));
}

}  // namespace
