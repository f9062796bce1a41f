#pragma once

#include <vector>

#include "Decoding.h"

// The start of one sound track. One that gives any samples is good.
struct TrackSound {
    Verdict verdict = Verdict::good;
    double rate = 48000;
    std::vector<std::vector<float>> channels{1};  // none when there is no decoder
};

// The first seconds of every sound track.
std::vector<TrackSound> readSound(MediaFile& file, double seconds);

// Answers with every channel, track after track: the sample rate, and the samples as floats. Stops as soon as
// nobody reads any more.
void writeSound(const std::vector<TrackSound>& tracks);
