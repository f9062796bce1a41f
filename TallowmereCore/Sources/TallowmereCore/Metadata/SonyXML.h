#pragma once

#include <QByteArray>

#include "Cards/SonyClipMeta.h"
#include "Timecode/Timecode.h"

// The XML sidecars that Sony cameras write beside their clips. What cannot be read is absent.
namespace SonyXML {

std::optional<SonyClipMeta> parse(const QByteArray& data);
std::optional<SonyClipMeta> parseFile(const QString& path);

struct LtcValue {
    QString text;  // the timecode; a value that is none stays as it is, with a timecode of zero
    Timecode timecode;
};
// Four bytes in hexadecimal digits: frames, seconds, minutes, hours.
//
// The digits have no room for more than 39 frames. So at 50 and 60 frames a second they count pairs, and a
// bit marks the second frame of a pair: which one depends on the pairs in a second.
LtcValue decodeLtcValue(const QString& value, std::optional<double> pairsPerSecond = std::nullopt);

// Seconds east of UTC at the end of a date text: "Z", "+02:00".
std::optional<qint64> parseOffset(const QString& date);

}  // namespace SonyXML
