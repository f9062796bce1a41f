#pragma once

#include "Support/Record.h"

// Hours, minutes, seconds and frames. The type enforces no ranges.
struct Timecode {
    qint64 hh = 0;
    qint64 mm = 0;
    qint64 ss = 0;
    qint64 ff = 0;
    bool dropFrame = false;

    // "01:00:00:00", or "01:00:00;00" when frames are dropped.
    static std::optional<Timecode> parse(const QString& text);
    QString description() const;

    // Frames since 00:00:00:00 at a rate, and back.
    qint64 frames(double fps) const;
    static Timecode from(qint64 frames, double fps, bool dropFrame);

    // Whether a rate is a whole one slowed down by 1000/1001: 23.976 and its like, which devices round in
    // different ways.
    static bool isSlowed(double fps);

    bool isZero() const { return hh == 0 && mm == 0 && ss == 0 && ff == 0; }

    JSON_FIELDS(Timecode, hh, mm, ss, ff, dropFrame)
    bool operator==(const Timecode&) const = default;
};
