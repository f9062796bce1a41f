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
    if (isStoredOrder && last == AV_NOPTS_VALUE) {
        if (frame.pkt_dts != AV_NOPTS_VALUE) delay = frame.pkt_dts - time;
    } else if (isStoredOrder) {
        // All of them come out as many pictures late as the first one. The last ones know nothing.
        time = frame.pkt_dts != AV_NOPTS_VALUE ? frame.pkt_dts - delay : last + duration;
    }
    if (time == AV_NOPTS_VALUE && last != AV_NOPTS_VALUE) time = last + duration;
    if (time == AV_NOPTS_VALUE) time = stream.start_time != AV_NOPTS_VALUE ? stream.start_time : 0;
    return last = time;
}
