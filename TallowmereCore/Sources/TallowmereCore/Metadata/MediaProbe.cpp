/*
 * Turns the facts from MediaHelper into a ClipMetadata. `probe` asks for facts and sound in one
 * run, lets SoundTimecode listen while the program works, and adds its find after `describe` has
 * built the record. The rest are small conversions for frame rates, codec codes and the timecode
 * track, which MediaInspector partly shares.
 */
#include "Metadata/MediaProbe.h"

#include <QFileInfo>
#include <cmath>

#include "Timecode/LTCDecoder.h"

MediaHelper::SoundReader MediaProbe::SoundTimecode::reader() {
    // The function holds `this`, so the SoundTimecode must stay alive and in its place until the
    // reading is over.
    return [this](std::span<const float> samples, double sampleRate) {
        // Counted before the search, so channels start at 1. A find ends the reading, which leaves
        // the number at the channel that had it.
        ++channel;
        if (const auto found = LTCDecoder::decode(samples, sampleRate, 5)) timecode = found->startTimecode;
        return !timecode;
    };
}

void MediaProbe::SoundTimecode::addTo(ClipMetadata& metadata) const {
    if (!timecode) return;
    metadata.audioTimecode = timecode;
    metadata.audioTimecodeChannel = channel;
    metadata.sources << u"ltc"_s;
}

ClipMetadata MediaProbe::probe(const QString& path, double ltcSeconds) {
    SoundTimecode sound;
    const auto answers = MediaHelper::ask(path, {.soundSeconds = ltcSeconds, .sound = sound.reader()});
    ClipMetadata metadata = describe(path, answers.facts);
    sound.addTo(metadata);
    return metadata;
}

ClipMetadata MediaProbe::describe(const QString& path, const std::optional<MediaFacts>& facts) {
    const QFileInfo file(path);
    ClipMetadata metadata(file.completeBaseName(), file.fileName());
    // Facts without a single track count as unreadable too.
    if (!facts || facts->tracks.isEmpty()) {
        metadata.unreadable = u"no-tracks"_s;
        return metadata;
    }
    metadata.sources << u"avfoundation"_s;  // the word that stored records and reports know
    metadata.durationSeconds = facts->duration;
    if (const MediaTrack* video = facts->first(TrackKind::video)) {
        metadata.width = video->width;
        metadata.height = video->height;
        if (video->frameRate) metadata.fps = normalizeFps(*video->frameRate);
        metadata.codec = codec(*video);
    }
    for (const MediaTrack& track : facts->tracks) {
        if (track.kind != TrackKind::audio) continue;
        // Two stereo tracks add up to 4 channels, while the sample rate comes from the first track
        // that has one.
        metadata.audioChannels = metadata.audioChannels.value_or(0) + track.channels.value_or(0);
        if (!metadata.audioSampleRate) metadata.audioSampleRate = track.sampleRate;
    }
    metadata.fileTimecode = readTimecodeTrack(*facts);
    return metadata;
}

double MediaProbe::normalizeFps(double fps) {
    constexpr double usual[] = {23.976, 24, 25, 29.97, 30, 47.952, 48, 50, 59.94, 60, 100, 119.88, 120};
    const double nearest = *std::min_element(std::begin(usual), std::end(usual), [&](double a, double b) {
        return std::abs(a - fps) < std::abs(b - fps);
    });
    // The nearest rate has to be found first, because 23.99 lies within 0.02 of both 23.976 and
    // 24, and 24 is closer. A rate such as 24.5 is kept.
    return std::abs(nearest - fps) < 0.02 ? nearest : std::round(fps * 1000) / 1000;
}

QString MediaProbe::fourCC(quint32 code) {
    QString text;
    for (int shift = 24; shift >= 0; shift -= 8) {
        const char character = char(code >> shift);
        // Bytes above 127 are caught by one comparison or the other, depending on whether char is
        // signed.
        if ((character < ' ' && character != '\t') || character > '~') return QString::number(code);
        text += QLatin1Char(character);
    }
    return text.trimmed();
}

std::optional<QString> MediaProbe::codec(const MediaTrack& track) {
    return track.code ? fourCC(*track.code) : track.codec;
}

std::optional<Timecode> MediaProbe::readTimecodeTrack(const MediaFacts& facts) {
    // The text goes first; when it is there, the numbers are not consulted even if it can't be
    // parsed.
    if (facts.timecodeText) return Timecode::parse(*facts.timecodeText);
    if (!facts.timecode) return std::nullopt;
    const TimecodeStart& start = *facts.timecode;
    const bool dropFrame = start.flags & 1;
    double fps = start.quanta;
    // Drop frame exists only for the two NTSC rates, so a quanta of 30 means 29.97 and 60 means
    // 59.94. Otherwise 24000 / 1001 is brought to 23.976.
    if (dropFrame)
        fps = start.quanta < 50 ? 29.97 : 59.94;
    else if (start.frameDuration > 0)
        fps = normalizeFps(double(start.timeScale) / start.frameDuration);
    if (fps < 0.5) return std::nullopt;  // nothing can be counted at such a rate
    return Timecode::from(start.frame, fps, dropFrame);
}
