/*
 * Builds one record for a clip by asking its sources in a fixed order: the card's list, or else a
 * sidecar, then the probed media file, ffprobe and the header of a WAV file. The merge function
 * and the one that applies a BWFInfo write only into empty fields, so the order of the calls is
 * the order of precedence. The one for Sony metadata assigns outright and therefore has to run
 * first. Both listed and read end with finishTimecode, which compares the timecodes found by then
 * and needs the frame rate settled.
 */
#include "Metadata/ClipMetadataReader.h"

#include <QDateTime>
#include <cmath>
#include <limits>

#include "Cards/CinemaFormats.h"
#include "Cards/ColorProfile.h"
#include "Cards/MediaTypes.h"
#include "Metadata/BWF.h"
#include "Metadata/FFprobe.h"
#include "Metadata/MediaProbe.h"
#include "Metadata/SonyModels.h"
#include "Support/Numbers.h"

namespace {

// Assumed wherever no source names a rate: to turn the samples of a WAV file into timecode, and to
// compare two timecodes.
constexpr double usualFps = 25;

template <class Value>
void fill(std::optional<Value>& target, const std::optional<Value>& source) {
    if (!target) target = source;
}

// "23.98p" is 23.976.
std::optional<double> parseFps(const std::optional<QString>& text) {
    // The window also takes in 23.976, which comes out unchanged, while 24 is 0.02 away and stays
    // 24.
    const auto fps = Numbers::leadingReal(text.value_or(QString()));
    return fps && std::abs(*fps - 23.98) < 0.01 ? 23.976 : fps;
}

// "24000/1001" or "025.000-ND"; only a rate that a recorder can run at.
std::optional<double> parseSpeed(const QString& text) {
    // The ratio goes first: the leading number of "24000/1001" alone would be 24000, far outside
    // the range below.
    auto fps = Numbers::ratio(text);
    if (!fps) fps = Numbers::leadingReal(text);
    return fps && *fps >= 10 && *fps <= 120 ? fps : std::nullopt;
}

// The iXML speed goes before the mark in the description. A speed that is missing, unreadable or
// out of range leads on to the next source, and at last to the usual rate.
double bwfRate(const BWFInfo& bwf) {
    if (const auto fps = parseSpeed(bwf.ixmlSpeed.value_or(QString()))) return *fps;
    const QString description = bwf.description.value_or(QString());
    const QString mark = u"sSPEED="_s;
    const qsizetype at = description.indexOf(mark);
    if (at < 0) return usualFps;
    // Twelve characters are enough for a value such as "029.970-NDF" and leave out most of what
    // follows it.
    return parseSpeed(description.mid(at + mark.size(), 12)).value_or(usualFps);
}

// In the time zone of this computer: recorders know none.
std::optional<Date> originationDate(const BWFInfo& bwf) {
    if (!bwf.originationDate || !bwf.originationTime) return std::nullopt;
    const QString text = *bwf.originationDate + u' ' + *bwf.originationTime;
    // Recorders differ in how they separate the parts, so the patterns are tried in turn and the
    // first that gives a valid date is taken.
    for (const char* format :
         {"yyyy-MM-dd HH:mm:ss", "yyyy:MM:dd HH:mm:ss", "yyyy-MM-dd HH-mm-ss", "yyyy-MM-dd HH.mm.ss"}) {
        const QDateTime date = QDateTime::fromString(text, QLatin1String(format));
        if (date.isValid()) return dateFromSeconds(double(date.toSecsSinceEpoch()));
    }
    return std::nullopt;
}

}  // namespace

ClipMetadata ClipMetadataReader::listed(const ClipRef& clip) {
    ClipMetadata metadata(clip.name, clip.mediaPath);
    if (clip.meta) apply(*clip.meta, metadata);
    // Done here as well because callers may use this record as it is; read repeats it when the
    // other sources are in.
    finishTimecode(metadata);
    return metadata;
}

ClipMetadata ClipMetadataReader::read(const ClipRef& clip, const QString& cardRoot,
                                      const MetadataOptions& options) {
    // With the scan switched off, the limit handed on is 0 seconds.
    const double ltcSeconds = options.scanAudioLTC ? options.ltcScanSeconds : 0;
    return read(clip, cardRoot, MediaProbe::probe(cardRoot + u'/' + clip.mediaPath, ltcSeconds), options);
}

ClipMetadata ClipMetadataReader::read(const ClipRef& clip, const QString& cardRoot,
                                      const ClipMetadata& probed, const MetadataOptions& options,
                                      const CancelToken* cancel) {
    ClipMetadata metadata = listed(clip);
    const QString mediaFile = cardRoot + u'/' + clip.mediaPath;
    // The sidecar is opened only when the list brought no metadata of its own along.
    if (!clip.meta && clip.sidecarPath)
        CinemaFormats::applySidecar(cardRoot + u'/' + *clip.sidecarPath, metadata);
    merge(probed, metadata);
    // Another program is started only if the codec or the frame rate is still open after the
    // probe. Its answer fills other gaps too.
    if (options.useFFprobe && (!metadata.codec || !metadata.fps))
        if (const auto told = FFprobe::probe(mediaFile, cancel)) merge(*told, metadata);
    // Comes after the probes, so the header's timecode, length and date count only where nothing
    // else gave them.
    if (MediaTypes::ofFile(mediaFile).is(MediaUse::waveHeader))
        if (const auto bwf = BWF::read(mediaFile)) apply(*bwf, metadata);
    finishTimecode(metadata);
    return metadata;
}

void ClipMetadataReader::merge(const ClipMetadata& source, ClipMetadata& target) {
    target.sources.append(source.sources);
    fill(target.unreadable, source.unreadable);
    fill(target.codec, source.codec);
    fill(target.width, source.width);
    fill(target.height, source.height);
    fill(target.fps, source.fps);
    fill(target.durationSeconds, source.durationSeconds);
    // Needs the rate and the length filled in above, which may come from different sources. 23.976
    // frames for 10 seconds are 239.76, so 240.
    if (!target.durationFrames && target.fps && target.durationSeconds) {
        const double frames = std::round(*target.fps * *target.durationSeconds);
        // A double outside the range of qint64 must not be converted, as the result is undefined.
        // NaN fails this comparison too.
        if (std::abs(frames) < 0x1p63) target.durationFrames = qint64(frames);
    }
    fill(target.audioChannels, source.audioChannels);
    fill(target.audioSampleRate, source.audioSampleRate);
    fill(target.fileTimecode, source.fileTimecode);
    fill(target.audioTimecode, source.audioTimecode);
    fill(target.audioTimecodeChannel, source.audioTimecodeChannel);
    fill(target.creationDate, source.creationDate);
    fill(target.gamma, source.gamma);
    fill(target.colorProfile, source.colorProfile);
}

// Must run before merge, or it would wipe out what the media file has told. The model is the
// exception: it stays when the sidecar names none.
void ClipMetadataReader::apply(const SonyClipMeta& sony, ClipMetadata& target) {
    target.sources.append(u"sony-xml"_s);
    if (sony.modelName) target.model = SonyModels::shortName(sony.modelName);
    target.serial = sony.serial;
    target.codec = sony.videoCodec;
    target.width = sony.width;
    target.height = sony.height;
    // The rate of the format goes first, then that of the capture, then that of the timecode.
    target.fps = parseFps(sony.formatFps);
    fill(target.fps, parseFps(sony.captureFps));
    fill(target.fps, sony.tcFps);
    target.durationFrames = sony.durationFrames;
    // 250 frames at 25 are 10 seconds. A rate of 0 is left out, and a quotient too large for a
    // double is not stored.
    if (sony.durationFrames && target.fps && *target.fps > 0) {
        const double seconds = double(*sony.durationFrames) / *target.fps;
        if (std::isfinite(seconds)) target.durationSeconds = seconds;
    }
    target.gamma = sony.gamma;
    target.primaries = sony.primaries;
    target.colorProfile = ColorProfile::display(sony.gamma, sony.primaries);
    target.lens = sony.lens;
    target.iso = sony.iso;
    target.whiteBalance = sony.whiteBalance;
    target.shutter = sony.shutter;
    target.audioChannels = sony.audioChannels;
    target.creationDate = sony.creationDate;
    if (auto start = Timecode::parse(sony.startTimecode.value_or(QString()))) {
        // Either the way the timecode is written or the sidecar's own flag is enough to make it
        // drop frame.
        start->dropFrame = start->dropFrame || sony.dropFrame.value_or(false);
        target.fileTimecode = start;
    }
    target.timecodeRunsBackwards = sony.timecodeRunsBackwards;
}

void ClipMetadataReader::apply(const BWFInfo& bwf, ClipMetadata& target) {
    target.sources.append(u"bwf"_s);
    fill(target.audioChannels, bwf.channels);
    if (bwf.sampleRate) fill(target.audioSampleRate, std::optional(double(*bwf.sampleRate)));
    fill(target.durationSeconds, bwf.durationSeconds());
    // The header counts samples, so a frame rate has to be found before the start can be given as
    // timecode.
    const double rate = bwfRate(bwf);
    const auto start = bwf.startTimecode(rate);
    fill(target.fileTimecode, start);
    // Drop frame requires a rate that rounds to a multiple of 30, so the rate stored here was read
    // from the file and is not the assumed 25.
    if (start && start->dropFrame) fill(target.fps, std::optional(rate));  // the usual one drops none
    fill(target.creationDate, originationDate(bwf));
}

// The offset is set only when both timecodes exist. It is positive when the one in the sound is
// later: at 25, 01:00:00:10 against 01:00:00:00 is 90010 - 90000, so 10.
void ClipMetadataReader::finishTimecode(ClipMetadata& metadata) {
    const auto &file = metadata.fileTimecode, &audio = metadata.audioTimecode;
    if (!file || !audio) {
        metadata.timecodeSource = file    ? TimecodeSource::file
                                  : audio ? TimecodeSource::audio
                                          : TimecodeSource::none;
        return;
    }
    metadata.timecodeSource = TimecodeSource::both;
    const double fps = metadata.fps.value_or(usualFps);
    const qint64 audioFrames = audio->frames(fps);
    // A difference that does not fit is held at the end of the range on its side: it can be too
    // small only if the count from the sound is negative, and too large only if it is not.
    qint64 offset;
    // Only the timecodes of damaged files are so far apart.
    if (__builtin_sub_overflow(audioFrames, file->frames(fps), &offset))
        offset = audioFrames < 0 ? std::numeric_limits<qint64>::min() : std::numeric_limits<qint64>::max();
    metadata.timecodeOffsetFrames = offset;
}
