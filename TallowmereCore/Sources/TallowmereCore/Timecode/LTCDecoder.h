#pragma once

#include <array>
#include <span>

#include "Timecode/LTCResult.h"

// Reads linear timecode (SMPTE 12M) that was recorded as sound: frames of 80 bits, each bit marked by changes
// of the signal's level.
namespace LTCDecoder {

constexpr int frameBits = 80;
// Ends every frame. Only this direction is recognised.
constexpr std::array<quint8, 16> syncForward{0, 0, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 1};

// Takes the samples of one channel. No value unless `minConsecutive` frames (1 or more) follow each other.
std::optional<LTCResult> decode(std::span<const float> samples, double sampleRate, qint64 minConsecutive);

}  // namespace LTCDecoder
