#pragma once

#include "MediaFile.h"

// When the pictures of a track are shown, as they leave the decoder one after the other. Behind a damaged
// part, one may come that belongs before it.
class PictureTimes {
public:
    // The duration is that of one picture, in the track's own units.
    PictureTimes(const AVStream& stream, int64_t duration);

    // The first packet that the decoder gets.
    void begin(const AVPacket& packet);
    int64_t of(const AVFrame& frame);

    // Some MXF files tell only in which order the pictures are stored.
    bool areUnknown() const { return isStoredOrder; }

private:
    const AVStream& stream;
    const int64_t duration;
    bool isStoredOrder = false;
    int64_t delay = 0;
    int64_t last = AV_NOPTS_VALUE;
};
