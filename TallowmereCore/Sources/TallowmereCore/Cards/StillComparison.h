#pragma once

#include <QMap>

#include "Support/Record.h"

// The same frame of a clip, taken from the card and from every copy. Maps are keyed by the location's name.
struct StillComparison {
    QString clip;
    QMap<QString, QString> stills;     // the picture written for a location
    QMap<QString, QString> checksums;  // of the frame's pixels
    bool match = false;                // every location gave a checksum, and all are equal
    std::optional<QString> position;   // "first" or "last"

    JSON_FIELDS(StillComparison, clip, stills, checksums, match, position)
    bool operator==(const StillComparison&) const = default;
};
