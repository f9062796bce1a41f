#pragma once

#include "Timecode/Timecode.h"

// What the header of a Broadcast WAV file says.
struct BWFInfo {
    std::optional<qint64> channels;
    std::optional<qint64> sampleRate;
    std::optional<qint64> bitsPerSample;
    std::optional<quint64> dataBytes;
    std::optional<QString> description;
    std::optional<QString> originator;
    std::optional<QString> originationDate;  // as written, normally yyyy-mm-dd
    std::optional<QString> originationTime;  // as written, normally hh:mm:ss
    std::optional<quint64> timeReference;    // samples since midnight
    std::optional<QString> ixmlSpeed;
    std::optional<QString> ixmlTimecodeFlag;  // "DF" or "NDF"
    QList<QString> ixmlTrackNames;
    std::optional<QString> ixmlScene;
    std::optional<QString> ixmlTake;
    std::optional<QString> ixmlTape;

    std::optional<double> durationSeconds() const;
    // Drops frames if the file says that it counts so. No value at a rate below one frame a second, nor for a
    // time beyond counting.
    std::optional<Timecode> startTimecode(double fps) const;

    JSON_FIELDS(BWFInfo, channels, sampleRate, bitsPerSample, dataBytes, description, originator,
                originationDate, originationTime, timeReference, ixmlSpeed, ixmlTimecodeFlag, ixmlTrackNames,
                ixmlScene, ixmlTake, ixmlTape)
    bool operator==(const BWFInfo&) const = default;
};
