#pragma once

#include <QSet>

#include "Cards/ClipMetadata.h"
#include "Cards/ClipRef.h"
#include "Cards/ParsedClipName.h"
#include "Scan/ScannedFile.h"

// How ARRI, RED, Blackmagic RAW and Canon cameras lay out their clips, and what their sidecars say.
namespace CinemaFormats {

// One clip for each media file; the segments of a RED clip and the frames in a folder of ARRIRAW or CinemaDNG
// are one. Empty files do not count. Extensions are in lower case.
QList<ClipRef> clips(const QList<ScannedFile>& files, const QSet<QString>& mediaExtensions);

std::optional<ParsedClipName> parse(const QString& clipName);

// The path of the sidecar that belongs to a clip's media file.
std::optional<QString> sidecar(const QString& mediaPath, const QList<ScannedFile>& files);

// The numbers missing between the parts of a clip, read from the end of their names.
QList<qint64> missingNumbers(const QList<QString>& paths, bool startAtOne);

// Fills what is still absent from a RED or Blackmagic RAW sidecar. Never fails.
void applySidecar(const QString& path, ClipMetadata& metadata);

}  // namespace CinemaFormats
