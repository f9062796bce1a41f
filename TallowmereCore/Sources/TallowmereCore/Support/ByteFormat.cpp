/*
 * Turns a count of bytes into a short text in the largest unit that fits; speed() only bounds its
 * number and leaves the rest to string().
 */
#include "Support/ByteFormat.h"

#include <QLocale>
#include <cmath>
#include <limits>

#include "Support/ReportLanguage.h"

namespace {

constexpr quint64 largest = quint64(std::numeric_limits<qint64>::max());

struct Unit {
    const char* name;
    int decimals;  // at most; zeros at the end are dropped
};
constexpr Unit units[] = {{" KB", 0}, {" MB", 1}, {" GB", 2}, {" TB", 2}, {" PB", 2}, {" EB", 2}};

QString byteWord(quint64 count) {
    if (uiLanguage() == ReportLanguage::de) return u" Byte"_s;
    return count == 1 ? u" byte"_s : u" bytes"_s;
}

double rounded(double value, int decimals) {
    const double factor = std::pow(10, decimals);
    return std::round(value * factor) / factor;
}

}  // namespace

QString ByteFormat::string(quint64 bytes) {
    // Zero skips this line and comes out as 0 KB.
    if (bytes > 0 && bytes < 1000) return QLocale().toString(bytes) + byteWord(bytes);
    double value = double(std::min(bytes, largest)) / 1000;
    const Unit* unit = units;
    // Compares the rounded value, so that no text says 1000 MB: 999,960,000 bytes are 999.96 MB,
    // which rounds to 1000.0 and moves on to 1 GB. `largest` is about 9.2 EB, so the loop ends
    // within the table.
    while (rounded(value, unit->decimals) >= 1000) {
        value /= 1000;
        ++unit;
    }
    value = rounded(value, unit->decimals);
    const int wholeDigits = value < 10 ? 1 : value < 100 ? 2 : 3;
    return QLocale().toString(value, 'g', wholeDigits + unit->decimals) + QLatin1String(unit->name);
}

QString ByteFormat::speed(double bytesPerSecond) {
    const double rate = std::fmax(0, bytesPerSecond);  // also 0 for what is no number
    return string(rate < double(largest) ? quint64(rate) : largest) + u"/s"_s;
}
