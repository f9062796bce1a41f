/*
 * Carries the details of one clip as plain values that can be compared. All but one are optional,
 * so a detail that is not known differs from an empty text or a zero.
 */
#pragma once

#include "Support/Date.h"
#include "Support/Record.h"

// What the XML sidecar of a Sony clip says. Texts are as the camera wrote them.
struct SonyClipMeta {
    std::optional<QString> manufacturer;
    std::optional<QString> modelName;
    std::optional<QString> serial;
    // With the wall clock below it decides the shooting day: this instant is tested for
    // plausibility, the wall clock names the day.
    std::optional<Date> creationDate;
    std::optional<QString> creationWallClock;
    std::optional<qint64> creationOffsetSeconds;  // east of UTC
    std::optional<qint64> durationFrames;
    std::optional<double> tcFps;
    std::optional<bool> dropFrame;
    std::optional<QString> startTimecode;
    // Has no state for "not known": false also stands for that.
    bool timecodeRunsBackwards = false;
    std::optional<QString> videoCodec;
    std::optional<QString> captureFps;
    std::optional<QString> formatFps;
    std::optional<qint64> width;
    std::optional<qint64> height;
    std::optional<QString> gamma;
    std::optional<QString> primaries;
    std::optional<QString> lens;
    std::optional<qint64> audioChannels;
    std::optional<QString> iso;
    std::optional<QString> whiteBalance;
    std::optional<QString> shutter;
    std::optional<QString> lastUpdate;

    // Names every field above, so a new one needs a place here too; the comparison below takes it
    // in by itself.
    JSON_FIELDS(SonyClipMeta, manufacturer, modelName, serial, creationDate, creationWallClock,
                creationOffsetSeconds, durationFrames, tcFps, dropFrame, startTimecode, timecodeRunsBackwards,
                videoCodec, captureFps, formatFps, width, height, gamma, primaries, lens, audioChannels, iso,
                whiteBalance, shutter, lastUpdate)
    bool operator==(const SonyClipMeta&) const = default;
};
