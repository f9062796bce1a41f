#pragma once

#include <QString>

// What a camera's clip name says: A001C003_… is camera A, reel 1, clip 3.
struct ParsedClipName {
    QString letter;
    qint64 reel = 0;
    qint64 clip = 0;

    QString roll() const { return letter + u"%1"_s.arg(reel, 3, 10, QLatin1Char('0')); }

    bool operator==(const ParsedClipName&) const = default;
};
