#pragma once

#include "MediaFile.h"

// Writes the first seconds of every sound channel to standard output, track after track: the sample rate
// (double), the number of samples (uint64_t), and the samples (float). Stops as soon as nobody reads any
// more.
void writeSound(MediaFile& file, double seconds);
