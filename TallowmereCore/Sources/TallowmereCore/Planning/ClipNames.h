#pragma once

#include <QList>

#include "Cards/ClipRef.h"
#include "Cards/ParsedClipName.h"

// What the names of clips tell about a card. Pure functions.
namespace ClipNames {

// Camera, reel and clip number from the name of a Sony or a cinema camera's clip.
std::optional<ParsedClipName> parse(const QString& name);

// Whether a name ends in a number, as cameras count their clips. Films end in the year in which they were
// made.
bool isNumbered(const QString& name);

// Whether only cameras and recorders give such a name: "A001C001_260301AB", "C0001", "260301_120711". A date,
// a size or a version at its end says nothing, since people name their films so.
bool isCameras(const QString& name);

// The clip numbers that are missing within the series that the names form, ascending.
QList<qint64> gaps(const QList<ClipRef>& clips);

// "3, 4, 17"; after the first eight only how many there are: "1, 2, 3, 4, 5, 6, 7, 8 … (12)".
QString describe(const QList<qint64>& numbers);

}  // namespace ClipNames
