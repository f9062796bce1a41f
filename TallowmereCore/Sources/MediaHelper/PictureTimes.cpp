#include "PictureTimes.h"

#include <algorithm>

PictureTimes::PictureTimes(const AVStream& stream, int64_t duration)
    : stream(stream), duration(std::max<int64_t>(1, duration)) {}

void PictureTimes::begin(const AVPacket& packet) {
    last = AV_NOPTS_VALUE;
    // When pictures change places on their way through the decoder, a key frame is decoded before its time.
    isStoredOrder =
        packet.pts != AV_NOPTS_VALUE && packet.pts == packet.dts && stream.codecpar->video_delay > 0;
}

int64_t PictureTimes::of(const AVFrame& frame) {
    int64_t time = frame.best_effort_timestamp;
    if (isStoredOrder && frame.pkt_dts != AV_NOPTS_VALUE) {
        // All of them come out as many pictures late as the first one.
        if (last == AV_NOPTS_VALUE) delay = frame.pkt_dts - time;
        time = frame.pkt_dts - delay;
    }
    const int64_t next = last != AV_NOPTS_VALUE                ? last + duration
                         : stream.start_time != AV_NOPTS_VALUE ? stream.start_time
                                                               : 0;
    const bool isLater = time != AV_NOPTS_VALUE && (last == AV_NOPTS_VALUE || time > last);
    return last = isLater ? time : next;
}
