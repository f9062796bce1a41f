/*
 * Packs the dates of a card's files into a short text of differences and reads it back. The text
 * holds no names, so it only makes sense beside the same listing in the same order.
 */
#include "History/FileDates.h"

#include <cmath>

// The seconds from each file to the next: clips of one card lie close together.
QString FileDates::pack(const QMap<QString, qint64>& dates) {
    QString packed;
    qint64 last = 0;
    // The first number counts from 1970. Dates 1000, 1004, 1001 become "1000 4 -3 ", and the last
    // blank is needed too, as unpack takes a number only at its blank.
    for (const qint64 date : dates) packed += QString::number(date - std::exchange(last, date)) + u' ';
    return packed;
}

QList<qint64> FileDates::unpack(const std::optional<QString>& packed, qsizetype files) {
    if (!packed) return {};
    QList<qint64> dates;
    dates.reserve(files);
    quint64 date = 0, step = 0;  // unsigned, since a damaged text may hold any number
    bool isNegative = false;
    for (const QChar c : *packed) {
        if (c == u' ') {
            date += isNegative ? 0 - step : step;
            dates << qint64(date);
            step = 0;
            isNegative = false;
        } else if (c == u'-') {
            isNegative = true;
        } else {
            step = step * 10 + (c.unicode() - u'0');
        }
    }
    // Dates that don't match the listing in number would land on the wrong files, so none are
    // given.
    return dates.size() == files ? dates : QList<qint64>();
}

bool FileDates::isZoneShift(qint64 seconds) {
    constexpr qint64 rounding = 2, zoneStep = 15 * 60, mostZones = 26 * 60 * 60;
    // 3599 leaves 899, which is 1 short of the next quarter of an hour, and so passes.
    const qint64 beside = std::abs(seconds) % zoneStep;
    return std::abs(seconds) <= mostZones + rounding && std::min(beside, zoneStep - beside) <= rounding;
}

QMap<QString, qint64> FileDates::of(const ScanResult& scan) {
    QMap<QString, qint64> dates;
    for (const ScannedFile& file : scan.files)
        dates[file.relativePath] = qint64(std::floor(secondsSince1970(file.modificationDate)));
    return dates;
}

QMap<QString, qint64> FileDates::of(const QMap<QString, quint64>& files,
                                    const std::optional<QString>& packed) {
    QMap<QString, qint64> dates;
    // No date runs past the last name: unpack gives one for each file, or none.
    auto name = files.keyBegin();
    for (const qint64 date : unpack(packed, files.size())) dates.insert(dates.cend(), *name++, date);
    return dates;
}
