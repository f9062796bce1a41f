#pragma once

#include <QString>
#include <chrono>

// A look at the top of a volume that tells a camera card from a drive. Only reads, and not on the main
// thread.

enum class CardAnswer {
    card,
    noCard,
    collection,  // films or music: it is somebody's drive, or the card of a simple recorder
    none,        // the volume cannot be read or did not answer in time: it may be either
};

// Whether a name at the top of a volume is that of a camera's folder.
bool isCardMarker(const QString& name);

// Names what is mounted at a place now, for TimedProbe.
QString volumeKey(const QString& folder);

// A card has the folders of a camera at its top or, unless only these count, a media file among its first 400
// entries. Photos are no sign of a card beside films or music, which have covers. A drive with copies that
// this program made, on whatever computer, is none, and what it hands over to editors is no sign of one. May
// take for ever.
CardAnswer quickCardCheck(const QString& folder, bool markersOnly);

// The same with a time limit. A volume that does not answer is written to the log.
CardAnswer quickCardCheckWithTimeout(const QString& folder, bool markersOnly,
                                     std::chrono::duration<double> limit);
