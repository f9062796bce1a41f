/*
 * Derives the length in seconds and the starting timecode of a recording from the numbers in its
 * header. Both give no value when a number they need is missing or out of range.
 */
#include "Metadata/BWFInfo.h"

#include <QRegularExpression>
#include <cmath>
#include <limits>

namespace {

using Wide = __int128;
constexpr double highestRate = 1e6;

// A flag that is not empty decides alone; the description is searched only without one.
bool countsDropFrame(const BWFInfo& info) {
    if (const QString flag = info.ixmlTimecodeFlag.value_or(QString()); !flag.isEmpty()) return flag == u"DF";
    static const QRegularExpression mark(u"sSPEED=[0-9.]+-?DF"_s);  // "sSPEED=029.970-DF"
    return mark.match(info.description.value_or(QString())).hasMatch();
}

}  // namespace

std::optional<double> BWFInfo::durationSeconds() const {
    if (!dataBytes || !channels || !sampleRate || !bitsPerSample) return std::nullopt;
    // 24 bits make 3 bytes. Fewer than 8 bits make 0, which the next check rejects before the
    // division.
    const qint64 bytesPerSample = *bitsPerSample / 8;
    if (*channels <= 0 || *sampleRate <= 0 || bytesPerSample <= 0) return std::nullopt;
    return double(*dataBytes) / (double(*channels) * double(*sampleRate) * double(bytesPerSample));
}

std::optional<Timecode> BWFInfo::startTimecode(double fps) const {
    if (!timeReference || !sampleRate || *sampleRate <= 0) return std::nullopt;
    if (!(fps >= 0.5 && fps <= highestRate)) return std::nullopt;
    // Most frames at 29.97 begin between two samples. So one has begun if it does before the next sample, and
    // whole numbers keep that exact.
    const bool isSlowed = Timecode::isSlowed(fps);
    const Wide inThousandSeconds = std::llround((isSlowed ? std::round(fps) : fps) * 1000);
    const Wide samples = Wide(*sampleRate) * (isSlowed ? 1001 : 1000);
    // At 48000 Hz and 29.97, frame 1 begins at sample 1601.6. A reference of 1601 gives 48059999 /
    // 48048000, so frame 1; 1600 gives frame 0.
    const Wide frames = ((Wide(*timeReference) + 1) * inThousandSeconds - 1) / samples;
    if (frames > std::numeric_limits<qint64>::max()) return std::nullopt;
    // Drop frame applies to rates that round to a multiple of 30, such as 29.97 and 59.94,
    // whatever the file says at others.
    return Timecode::from(qint64(frames), fps, countsDropFrame(*this) && std::lround(fps) % 30 == 0);
}
