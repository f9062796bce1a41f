#include "Metadata/BWFInfo.h"

#include <cmath>

std::optional<double> BWFInfo::durationSeconds() const {
    if (!dataBytes || !channels || !sampleRate || !bitsPerSample) return std::nullopt;
    const qint64 bytesPerSample = *bitsPerSample / 8;
    if (*channels <= 0 || *sampleRate <= 0 || bytesPerSample <= 0) return std::nullopt;
    return double(*dataBytes) / (double(*channels) * double(*sampleRate) * double(bytesPerSample));
}

std::optional<Timecode> BWFInfo::startTimecode(double fps) const {
    if (!timeReference || !sampleRate || *sampleRate <= 0) return std::nullopt;
    const double frames = std::floor(double(*timeReference) / double(*sampleRate) * fps);
    if (!(fps >= 0.5 && frames < 0x1p63)) return std::nullopt;
    return Timecode::from(qint64(frames), fps, false);
}
