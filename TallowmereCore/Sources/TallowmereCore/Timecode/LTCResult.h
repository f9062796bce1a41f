#pragma once

#include "Timecode/Timecode.h"

// Timecode found in the sound of one channel.
struct LTCResult {
    Timecode startTimecode;  // of the frame that was running at the first sample
    double fps = 0;
    bool dropFrame = false;
    bool inverted = false;  // the polarity of the signal
    Timecode firstDecoded;
    qint64 firstDecodedSample = 0;
    qint64 framesDecoded = 0;

    JSON_FIELDS(LTCResult, startTimecode, fps, dropFrame, inverted, firstDecoded, firstDecodedSample,
                framesDecoded)
    bool operator==(const LTCResult&) const = default;
};
