#include "Timecode/Timecode.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "Support/Numbers.h"

namespace {

// Fields and rates can come from damaged files. Sums are made in 128 bits, which they cannot leave with a
// rate of at most a billion, and end at the limits of 64 bits.
using Wide = __int128;
constexpr double highestRate = 1e9;

qint64 clamped(Wide number) {
    using Limits = std::numeric_limits<qint64>;
    return qint64(std::clamp<Wide>(number, Limits::min(), Limits::max()));
}

// Counting uses whole frames a second: 29.97 counts as 30. A rate that is no number counts as 0.
qint64 wholeRate(double fps) {
    return std::isnan(fps) ? 0 : std::llround(std::clamp(fps, -highestRate, highestRate));
}

// The frame numbers that are left out each minute, except each tenth one.
qint64 droppedPerMinute(qint64 rate) {
    return rate / 15;
}

}  // namespace

std::optional<Timecode> Timecode::parse(const QString& text) {
    qint64 numbers[4];
    int count = 0;
    qsizetype start = 0;
    for (qsizetype at = 0; at <= text.size(); ++at) {
        if (at < text.size() && text[at] != u':' && text[at] != u';' && text[at] != u'.') continue;
        if (const auto number = Numbers::whole(QStringView(text).mid(start, at - start))) {
            if (count == 4) return std::nullopt;
            numbers[count++] = *number;
        }
        start = at + 1;
    }
    if (count != 4) return std::nullopt;
    return Timecode{numbers[0], numbers[1], numbers[2], numbers[3], text.contains(u';')};
}

QString Timecode::description() const {
    return QString::asprintf("%02lld:%02lld:%02lld%c%02lld", hh, mm, ss, dropFrame ? ';' : ':', ff);
}

qint64 Timecode::frames(double fps) const {
    const qint64 rate = wholeRate(fps);
    const Wide minutes = Wide(hh) * 60 + mm;
    Wide count = (minutes * 60 + ss) * rate + ff;
    if (dropFrame) count -= droppedPerMinute(rate) * (minutes - minutes / 10);
    return clamped(count);
}

Timecode Timecode::from(qint64 frames, double fps, bool dropFrame) {
    const qint64 rate = wholeRate(fps);
    if (rate < 1) return {0, 0, 0, 0, dropFrame};
    Wide count = frames;
    if (dropFrame) {
        // Adds the numbers that were left out before this frame.
        const qint64 dropped = droppedPerMinute(rate);
        const qint64 inTenMinutes = rate * 600 - 9 * dropped;
        const qint64 inMinute = rate * 60 - dropped;
        const qint64 rest = frames % inTenMinutes;
        count += Wide(9 * dropped) * (frames / inTenMinutes);
        if (rest > dropped) count += dropped * ((rest - dropped) / inMinute);
    }
    const qint64 day = rate * 86400;
    const qint64 ofDay = qint64((count % day + day) % day);
    return {ofDay / (rate * 3600), ofDay / (rate * 60) % 60, ofDay / rate % 60, ofDay % rate, dropFrame};
}

bool Timecode::isSlowed(double fps) {
    const double whole = std::round(fps), distance = std::abs(fps * 1.001 - whole);
    return distance < 0.01 && distance < std::abs(fps - whole);
}
