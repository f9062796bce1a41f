#pragma once

#include "MediaFile.h"

// Answers with the first seconds of every sound channel, track after track: the sample rate, and the samples
// as floats. Stops as soon as nobody reads any more.
void writeSound(MediaFile& file, double seconds);
