#pragma once

#include "Support/LText.h"

enum class ClipTestStatus {
    ok,          // everything tried worked
    defective,   // something is broken
    untestable,  // the format cannot be decoded here; only the structure was examined
};
RAW_VALUES(ClipTestStatus, ok, defective, untestable)

// The decode test of one clip.
struct ClipTestResult {
    QString path;
    ClipTestStatus status = ClipTestStatus::ok;
    QList<LText> reasons;  // one for each problem, in the order found
    std::optional<double> durationSeconds;
    qint64 videoTracks = 0;
    qint64 audioTracks = 0;
    qint64 framesDecoded = 0;
    qint64 audioSamplesRead = 0;

    JSON_FIELDS(ClipTestResult, path, status, reasons, durationSeconds, videoTracks, audioTracks,
                framesDecoded, audioSamplesRead)
    bool operator==(const ClipTestResult&) const = default;
};
