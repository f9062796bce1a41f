/*
 * Reads the XML that Sony cameras write about a clip into a SonyClipMeta. `parse` and `parseFile`
 * differ only in where the XML comes from; both hand the tree to `read`, which picks out element
 * by element, and both turn a TMError into no value. Elements may be missing, because the small
 * accessors accept a null node. The most work goes into the timecode table, whose values
 * decodeLtcValue unpacks.
 */
#include "Metadata/SonyXML.h"

#include <cmath>

#include "Hashing/Hashing.h"
#include "Metadata/SerialNumber.h"
#include "Support/ISO8601.h"
#include "Support/Numbers.h"
#include "Support/SimpleXML.h"
#include "Support/Text.h"

namespace {

using Node = std::shared_ptr<XMLNode>;

std::optional<QString> attribute(const Node& node, const char* name) {
    return node ? node->attr(QLatin1String(name)) : std::nullopt;
}

// A blank attribute counts as an absent one.
std::optional<QString> textOf(const Node& node, const char* name) {
    const QString text = Text::trimmed(attribute(node, name).value_or(QString()));
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

std::optional<qint64> numberOf(const Node& node, const char* name) {
    return Numbers::whole(attribute(node, name).value_or(QString()));
}

void readCreationDate(const Node& node, SonyClipMeta& meta) {
    const auto value = attribute(node, "value");
    if (!value) return;
    meta.creationDate = ISO8601::parse(*value);
    // Of "2024-05-01T14:30:00+02:00" the first 19 characters are the time that the camera's clock
    // showed; the offset is kept apart as 7200 seconds.
    meta.creationWallClock = value->left(19);
    meta.creationOffsetSeconds = SonyXML::parseOffset(*value);
}

void readTimecode(const Node& table, SonyClipMeta& meta) {
    if (!table) return;
    meta.tcFps = Numbers::real(attribute(table, "tcFps").value_or(QString()));
    std::optional<double> pairsPerSecond;
    // With halfStep the table counts pairs of frames: a tcFps of 25 becomes 50, and 25 is kept as
    // the pairs per second. It must be copied before the doubling.
    if (attribute(table, "halfStep") == u"true"_s && meta.tcFps) {
        pairsPerSecond = meta.tcFps;
        *meta.tcFps *= 2;
    }
    const QList<Node> changes = table->childrenNamed(u"LtcChange"_s);
    if (changes.isEmpty()) return;

    // The change at frame 0 is the start of the clip wherever it stands in the list; the first
    // entry serves if there is none.
    Node start = changes.first();
    for (const Node& change : changes) {
        if (attribute(change, "frameCount") != u"0"_s) continue;
        start = change;
        break;
    }
    if (const auto value = attribute(start, "value")) {
        const SonyXML::LtcValue ltc = SonyXML::decodeLtcValue(*value, pairsPerSecond);
        meta.startTimecode = ltc.text;
        meta.dropFrame = ltc.timecode.dropFrame;
    }

    // Without a rate, timecodes can't be counted in frames and compared.
    if (!meta.tcFps) return;
    // After a count of 1000, 999 is accepted and 998 sets the flag, which is not cleared again.
    // Changes without a value are passed over, so the next one is compared with the last that had
    // one.
    std::optional<qint64> previous;
    for (const Node& change : changes) {
        const auto value = attribute(change, "value");
        if (!value) continue;
        const qint64 count = SonyXML::decodeLtcValue(*value, pairsPerSecond).timecode.frames(*meta.tcFps);
        // One frame back is how cameras round.
        if (previous && count < *previous - 1) meta.timecodeRunsBackwards = true;
        previous = count;
    }
}

void readItem(const Node& item, SonyClipMeta& meta) {
    const auto name = attribute(item, "name");
    const auto value = attribute(item, "value");
    // An empty value must not take the place of a later one in the fields where the first item
    // counts.
    if (!name || !value || value->isEmpty()) return;
    const auto isOneOf = [&](auto... names) { return ((*name == QLatin1String(names)) || ...); };
    // Gamma and primaries are overwritten, so the last item wins here.
    if (isOneOf("CaptureGammaEquation")) meta.gamma = value;
    if (isOneOf("CaptureColorPrimaries")) meta.primaries = value;
    // For these the first item counts.
    if (!meta.iso && isOneOf("ISOSensitivity", "ISO", "ExposureIndexOfPhotoMeter")) meta.iso = value;
    if (!meta.whiteBalance && isOneOf("WhiteBalance", "ColorTemperature")) meta.whiteBalance = value;
    if (!meta.shutter && isOneOf("ShutterSpeedTime", "ShutterSpeedAngle", "ShutterSpeed"))
        meta.shutter = value;
}

std::optional<SonyClipMeta> read(const Node& root) {
    // Turns away well-formed XML of another kind.
    if (root->name != u"NonRealTimeMeta"_s) return std::nullopt;
    const auto first = [&](const char* name) { return root->first(QLatin1String(name)); };
    SonyClipMeta meta;
    meta.lastUpdate = attribute(root, "lastUpdate");

    const Node device = first("Device");
    meta.manufacturer = textOf(device, "manufacturer");
    meta.modelName = textOf(device, "modelName");
    meta.serial = SerialNumber::normalize(attribute(device, "serialNo"));

    readCreationDate(first("CreationDate"), meta);
    meta.durationFrames = numberOf(first("Duration"), "value");
    readTimecode(first("LtcChangeTable"), meta);

    const Node frame = first("VideoFrame");
    meta.videoCodec = textOf(frame, "videoCodec");
    meta.captureFps = textOf(frame, "captureFps");
    meta.formatFps = textOf(frame, "formatFps");

    const Node layout = first("VideoLayout");
    meta.width = numberOf(layout, "pixel");
    meta.height = numberOf(layout, "numOfVerticalLine");

    meta.audioChannels = numberOf(first("AudioFormat"), "numOfChannel");
    meta.lens = textOf(first("Lens"), "modelName");
    for (const Node& item : root->all(u"Item"_s)) readItem(item, meta);
    return meta;
}

}  // namespace

std::optional<SonyClipMeta> SonyXML::parse(const QByteArray& data) {
    try {
        return read(SimpleXML::parse(data));
    } catch (const TMError&) {
        return std::nullopt;
    }
}

std::optional<SonyClipMeta> SonyXML::parseFile(const QString& path) {
    try {
        return read(SimpleXML::parseFile(path));
    } catch (const TMError&) {
        return std::nullopt;
    }
}

// The four bytes hold frames, seconds, minutes and hours, each as two decimal digits: "12345601"
// is hour 1, minute 56, second 34, frame 12. The masks cut off flag bits that share the tens
// digit, and 0x40 in the first byte means drop frame. Anything but four bytes comes back as its
// own text with an empty timecode.
SonyXML::LtcValue SonyXML::decodeLtcValue(const QString& value, std::optional<double> pairsPerSecond) {
    const QByteArray bytes = Hashing::hexToBytes(value);
    if (bytes.size() != 4) return {value, {}};
    const auto digits = [&](int index, int tensMask) {
        const int byte = quint8(bytes[index]);
        return (byte >> 4 & tensMask) * 10 + (byte & 15);
    };
    Timecode timecode{digits(3, 3), digits(2, 7), digits(1, 7), digits(0, 3), (bytes[0] & 0x40) != 0};
    if (pairsPerSecond) {
        // The mark for the second frame of a pair sits in the hours byte at 25 pairs per second,
        // else in the seconds byte. Pair 12 becomes frame 24 without it and 25 with it.
        const bool isSecond = bytes[std::round(*pairsPerSecond) == 25 ? 3 : 1] & 0x80;
        timecode.ff = 2 * timecode.ff + (isSecond ? 1 : 0);
    }
    return {timecode.description(), timecode};
}

std::optional<qint64> SonyXML::parseOffset(const QString& date) {
    if (date.endsWith(u'Z')) return 0;
    // Taking the last six characters needs at least that many.
    if (date.size() < 6) return std::nullopt;
    const QStringView offset = QStringView(date).last(6);
    const auto hours = Numbers::whole(offset.mid(1, 2));
    const auto minutes = Numbers::whole(offset.last(2));
    // A date without an offset ends in something like ":30:00", which has no sign in front and
    // gives no value.
    if ((offset[0] != u'+' && offset[0] != u'-') || !hours || !minutes) return std::nullopt;
    const qint64 seconds = *hours * 3600 + *minutes * 60;
    // The sign covers hours and minutes together: "-05:30" is -19800.
    return offset[0] == u'-' ? -seconds : seconds;
}
