#pragma once

#include "Support/Record.h"

// What MediaHelper tells about a media file.

enum class TrackKind { video, audio, timecode, other };
RAW_VALUES(TrackKind, video, audio, timecode, other)

struct MediaTrack {
    TrackKind kind = TrackKind::other;
    std::optional<quint32> code;   // the four characters that QuickTime files use for the codec
    std::optional<QString> codec;  // its common name, such as "h264"

    // Pictures. The width counts square pixels; neither side is turned.
    std::optional<qint64> width;
    std::optional<qint64> height;
    std::optional<double> frameRate;
    std::optional<qint64> bitRate;
    std::optional<qint64> bitsPerComponent;
    std::optional<qint64> depth;  // bits of a whole pixel, as the file says it
    std::optional<QString> transfer;
    std::optional<QString> primaries;
    std::optional<QString> matrix;
    std::optional<QByteArray> decoderConfiguration;  // "avcC" or "hvcC", for H.264 and HEVC

    // Sound.
    std::optional<qint64> channels;
    std::optional<double> sampleRate;

    JSON_FIELDS(MediaTrack, kind, code, codec, width, height, frameRate, bitRate, bitsPerComponent, depth,
                transfer, primaries, matrix, decoderConfiguration, channels, sampleRate)
};

// How a timecode track counts, and the first number in it.
struct TimecodeStart {
    qint64 frame = 0;
    quint32 flags = 0;  // the lowest bit: drop frame
    quint32 timeScale = 0;
    quint32 frameDuration = 0;
    quint32 quanta = 0;  // frames per second, rounded

    JSON_FIELDS(TimecodeStart, frame, flags, timeScale, frameDuration, quanta)
};

struct MediaFacts {
    QList<MediaTrack> tracks;
    std::optional<double> duration;  // seconds
    std::optional<TimecodeStart> timecode;
    std::optional<QString> timecodeText;  // instead, in files that have no track for it
    std::optional<QString> make;
    std::optional<QString> model;
    std::optional<QString> software;

    // The first track of a kind; null when there is none.
    const MediaTrack* first(TrackKind kind) const {
        for (const MediaTrack& track : tracks)
            if (track.kind == kind) return &track;
        return nullptr;
    }

    JSON_FIELDS(MediaFacts, tracks, duration, timecode, timecodeText, make, model, software)
};

// How decoding went. Undecodable says nothing of the file: there is no decoder for it here.
enum class MediaVerdict { good, damaged, undecodable };
RAW_VALUES(MediaVerdict, good, damaged, undecodable)

struct SoundTest {
    MediaVerdict verdict = MediaVerdict::good;
    qint64 samples = 0;  // of the first two seconds

    JSON_FIELDS(SoundTest, verdict, samples)
};

struct MediaTest {
    qint64 missingBytes =
        0;  // between the end of the file and that of its last sample; then the rest is empty
    QList<MediaVerdict> pictures;    // the first, the middle and the last one, if there is a picture track
    QList<SoundTest> sound;          // of each sound track
    std::optional<bool> reachesEnd;  // whether the pictures do, when all were asked for

    JSON_FIELDS(MediaTest, missingBytes, pictures, sound, reachesEnd)
};
