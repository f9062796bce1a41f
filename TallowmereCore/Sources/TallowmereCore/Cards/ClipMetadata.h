/*
 * Holds what is known about one clip in a single record that several readers fill in turn. Most
 * fields are optional, so that a reader can tell a value nobody has found from a real one and fill
 * only what is absent, as CinemaFormats::applySidecar does.
 */
#pragma once

#include "Support/Date.h"
#include "Timecode/Timecode.h"

enum class TimecodeSource { file, audio, both, none };
RAW_VALUES(TimecodeSource, file, audio, both, none)

// Everything known about one clip, merged from several sources.
struct ClipMetadata {
    QString name;
    QString path;
    std::optional<QString> cameraName;
    std::optional<QString> model;
    std::optional<QString> serial;
    std::optional<QString> codec;
    std::optional<qint64> width;
    std::optional<qint64> height;
    std::optional<double> fps;
    std::optional<double> durationSeconds;
    std::optional<qint64> durationFrames;
    std::optional<QString> colorProfile;
    std::optional<QString> gamma;
    std::optional<QString> primaries;
    std::optional<QString> lens;
    // Text, like white balance and shutter, because a source may give a word such as "Daylight" in
    // place of a number.
    std::optional<QString> iso;
    std::optional<QString> whiteBalance;
    std::optional<QString> shutter;
    std::optional<qint64> audioChannels;
    std::optional<double> audioSampleRate;
    std::optional<Date> creationDate;
    std::optional<Timecode> fileTimecode;
    std::optional<Timecode> audioTimecode;
    std::optional<qint64> audioTimecodeChannel;  // counted from 1 across all audio tracks
    TimecodeSource timecodeSource = TimecodeSource::none;
    // Positive when the audio timecode is ahead: file 01:00:00:00 and audio 01:00:00:10 give 10.
    std::optional<qint64> timecodeOffsetFrames;  // audio minus file timecode, when both exist
    bool timecodeRunsBackwards = false;
    std::optional<QString> manufacturer;
    std::optional<QString> codecName;
    std::optional<QString> codecProfile;
    std::optional<qint64> bitDepth;
    std::optional<QString> chromaSubsampling;
    std::optional<double> bitrateMbps;
    std::optional<QString> transfer;
    std::optional<QString> matrix;
    std::optional<quint64> fileSize;
    std::optional<QString> container;
    std::optional<QString> software;
    QList<QString> sources;  // the sources that contributed, in the order in which they did
    // Its presence alone counts as opened in wasOpened(), whatever the text says.
    std::optional<QString> unreadable;

    // The file's own timecode goes before the one from the audio track; none if both are absent.
    std::optional<Timecode> timecode() const { return fileTimecode ? fileTimecode : audioTimecode; }
    // Whether somebody has looked into the media file itself: whoever does leaves one of these.
    bool wasOpened() const { return unreadable || sources.contains(u"avfoundation"_s); }

    // This list is kept by hand, whereas the defaulted comparison below takes in each member by
    // itself: a new field has to be added here too.
    JSON_FIELDS(ClipMetadata, name, path, cameraName, model, serial, codec, width, height, fps,
                durationSeconds, durationFrames, colorProfile, gamma, primaries, lens, iso, whiteBalance,
                shutter, audioChannels, audioSampleRate, creationDate, fileTimecode, audioTimecode,
                audioTimecodeChannel, timecodeSource, timecodeOffsetFrames, timecodeRunsBackwards,
                manufacturer, codecName, codecProfile, bitDepth, chromaSubsampling, bitrateMbps, transfer,
                matrix, fileSize, container, software, sources, unreadable)
    bool operator==(const ClipMetadata&) const = default;
};
