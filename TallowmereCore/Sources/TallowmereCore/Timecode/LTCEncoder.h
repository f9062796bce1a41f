#pragma once

#include <vector>

#include "Timecode/Timecode.h"

// Makes the sound of linear timecode, for testing the decoder.
namespace LTCEncoder {

struct Options {
    double sampleRate = 48000;
    float amplitude = 0.5f;
    bool inverted = false;
    qint64 startOffsetSamples = 0;  // cut off the first frame
    float noise = 0;                // the highest deviation
};

std::vector<float> encode(const Timecode& start, double fps, double seconds, const Options& options = {});

}  // namespace LTCEncoder
