#pragma once

#include <QSet>
#include <chrono>

#include "Scan/ScannedFile.h"

// Tells what a camera has recorded on a drive from the films, the music and the pictures that people collect
// there. Copies of ours, what editors got from us and recycle bins count as nothing. Only reads, and not on
// the main thread. No answer means that the drive could not be read or was silent for too long.
namespace CameraClips {

// By its name: raw and MXF files, and clips that are numbered as cameras do it.
bool isOne(const QString& path);
// The same without the names that people give to films.
bool isOnlyFromCameras(const QString& path);

// The clips at the top of a volume and among the first entries below, always in the same order. `own` are the
// folders at the top that are known to hold copies of ours. In a card reader, what looks like somebody's
// music may be what a simple recorder has recorded.
std::optional<QList<ScannedFile>> find(const QString& volume, const QSet<QString>& own,
                                       std::chrono::duration<double> limit, bool isInReader = false);

// What a camera has made at the very top: its folders, and clips with their sizes. Where backups are made,
// films are exported too, and cameras come again: there, only clips count whose names no film has, and in the
// camera's folders all that are numbered, and photos without their sizes. "DCIM",
// "4100 DCIM/100MEDIA/DJI_0001.MP4", "0 DCIM/100MEDIA/DJI_0002.JPG"
std::optional<QStringList> atTop(const QString& volume, const QSet<QString>& own,
                                 std::chrono::duration<double> limit, bool takesBackups);
// The name at the very top to which a line of that list leads.
QString nameAtTop(const QString& line);

}  // namespace CameraClips
