#pragma once

#include "Cards/ClipMetadata.h"
#include "Metadata/MediaHelper.h"

// What a media file itself tells about a clip.
namespace MediaProbe {

// Never fails: a file without any track says so in `unreadable`. The first seconds of every sound channel are
// searched for timecode; 0 leaves the sound alone.
ClipMetadata probe(const QString& path, double ltcSeconds = 0);

// Looks for timecode in the sound that MediaHelper reads, until some is found.
class SoundTimecode {
public:
    MediaHelper::SoundReader reader();
    void addTo(ClipMetadata& metadata) const;

private:
    std::optional<Timecode> timecode;
    qint64 channel = 0;
};

// The record for what MediaHelper told about a file.
ClipMetadata describe(const QString& path, const std::optional<MediaFacts>& facts);

// The usual rate that a measured one stands for, else the measured one to three decimals.
double normalizeFps(double fps);

// Four characters in one number, the first in the highest byte: "apch". The number itself when they are no
// text.
QString fourCC(quint32 code);

// The codec of a track by its four characters, else by its common name.
std::optional<QString> codec(const MediaTrack& track);

std::optional<Timecode> readTimecodeTrack(const MediaFacts& facts);

}  // namespace MediaProbe
