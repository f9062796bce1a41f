/*
 * Finds an installed ffprobe, runs it on one file and turns its JSON answer into a ClipMetadata.
 * The probe function goes ahead only when path has found the tool, runs it through Shell with
 * limits on time and output, and passes the output to read. That takes streams first and the
 * container's own entry after them. Missing entries and entries of the wrong type leave their
 * fields absent, so there is still a record as long as the answer is a JSON object.
 */
#include "Metadata/FFprobe.h"

#include <QFileInfo>
#include <QStandardPaths>

#include "Files/RawIO.h"
#include "MediaHelper/MediaFormats.h"
#include "Metadata/MediaProbe.h"
#include "Support/JSON.h"
#include "Support/Numbers.h"
#include "Volumes/Shell.h"

namespace {

constexpr double probeTimeLimit = 60;
constexpr qsizetype longestAnswer = 10'000'000;  // it repeats the file's tags, whatever their length

// The two fixed folders are searched before PATH, which need not name them for an application that
// was not started from a shell.
std::optional<QString> find() {
    for (const char* folder : {"/opt/homebrew/bin", "/usr/local/bin"}) {
        const QString found = QStandardPaths::findExecutable(u"ffprobe"_s, {QString::fromLatin1(folder)});
        if (!found.isEmpty()) return found;
    }
    const QString found = QStandardPaths::findExecutable(u"ffprobe"_s);
    return found.isEmpty() ? std::nullopt : std::optional(found);
}

// A value of the wrong type counts as missing.
template <class T>
std::optional<T> value(const Json& object, const char* key) {
    const auto found = object.find(key);
    if (found == object.end()) return std::nullopt;
    try {
        return fromJSON<T>(*found);
    } catch (const TMError&) {
        return std::nullopt;
    }
}

// The tag can sit on a stream or on the container, so either object may be passed.
std::optional<Timecode> timecodeTag(const Json& object) {
    const auto tags = object.find("tags");
    if (tags == object.end() || !tags->is_object()) return std::nullopt;
    const auto timecode = value<QString>(*tags, "timecode");
    return timecode ? Timecode::parse(*timecode) : std::nullopt;
}

void readVideo(const Json& stream, ClipMetadata& metadata) {
    metadata.codec = value<QString>(stream, "codec_name");
    metadata.width = value<qint64>(stream, "width");
    metadata.height = value<qint64>(stream, "height");
    // The rate comes as a fraction, such as "30000/1001".
    const auto rate = Numbers::ratio(value<QString>(stream, "r_frame_rate").value_or(QString()));
    metadata.fps = rate ? std::optional(MediaProbe::normalizeFps(*rate)) : std::nullopt;
    metadata.gamma = value<QString>(stream, "color_transfer");
}

}  // namespace

std::optional<QString> FFprobe::path() {
    // A missing tool is remembered as well, so one installed later is found only after a restart.
    // Threads that come here together wait for a single search.
    static const std::optional<QString> path = find();
    return path;
}

std::optional<ClipMetadata> FFprobe::probe(const QString& file, const CancelToken* cancel) {
    const auto status = RawIO::stat(file);
    // A pipe or a device could keep ffprobe waiting for data, so only regular files are passed on.
    if (!path() || !status || !S_ISREG(status->st_mode)) return std::nullopt;
    // Left to itself, ffprobe takes a playlist or a file name with "%03d" for a reason to open other files.
    const QString formats = QString::fromLatin1(mediaFormats) + ",image2,jpeg_pipe,png_pipe,tiff_pipe";
    // The absolute path begins with a slash, so a file name that starts with "-" is not taken for
    // an option, nor one with a colon for a protocol. The callback asks for more only while the
    // output is shorter than longestAnswer.
    const auto result = Shell::run(
        *path(),
        {"-v", "quiet", "-print_format", "json", "-show_streams", "-show_format", "-format_whitelist",
         formats, "-pattern_type", "none", QFileInfo(file).absoluteFilePath()},
        std::nullopt, probeTimeLimit, [](const QByteArray& output) { return output.size() < longestAnswer; },
        cancel);
    return result.output ? read(*result.output, file) : std::nullopt;
}

std::optional<ClipMetadata> FFprobe::read(const QByteArray& answer, const QString& file) {
    Json json;
    try {
        json = parseJSON(answer);
    } catch (const TMError&) {
        return std::nullopt;
    }
    if (!json.is_object()) return std::nullopt;

    const QFileInfo info(file);
    ClipMetadata metadata(info.completeBaseName(), info.fileName());
    metadata.sources << u"ffprobe"_s;
    Json streams = json.value("streams", Json::array());
    // The loop below looks up keys in every entry, so a single one that is no object discards the
    // whole list. The container's entry is still read.
    if (!streams.is_array() ||
        !std::all_of(streams.begin(), streams.end(), [](auto& s) { return s.is_object(); }))
        streams = Json::array();
    qint64 channels = 0;
    for (const Json& stream : streams) {
        const auto type = value<QString>(stream, "codec_type");
        // Later pictures, such as a cover, do not replace the first stream that names its codec.
        if (type == QLatin1String("video") && !metadata.codec) readVideo(stream, metadata);
        // Channels add up over the streams: four mono streams make 4.
        if (type == QLatin1String("audio")) channels += value<qint64>(stream, "channels").value_or(0);
        if (!metadata.fileTimecode) metadata.fileTimecode = timecodeTag(stream);
    }
    // A sum of 0 stays absent instead of claiming that there are no channels.
    if (channels > 0) metadata.audioChannels = channels;
    if (const auto format = json.find("format"); format != json.end() && format->is_object()) {
        // The duration arrives as text, such as "12.480000", not as a JSON number.
        metadata.durationSeconds = Numbers::real(value<QString>(*format, "duration").value_or(QString()));
        if (!metadata.fileTimecode) metadata.fileTimecode = timecodeTag(*format);
    }
    return metadata;
}
