/*
 * Builds one ClipMetadata from several sources, asked in a fixed order: the Sony sidecar, the
 * facts from MediaHelper, FFprobe if the codec is still unknown, and at last the file system.
 * Later steps depend on earlier ones, because many fields are filled only while they are empty and
 * others are overwritten on purpose. `details` refines the record with the decoder configuration,
 * which parseAVC and parseHEVC read byte by byte. The name tables at the end turn codes into words
 * for people and hand back what they don't know.
 */
#include "Metadata/MediaInspector.h"

#include <QFileInfo>
#include <QHash>

#include "Files/RawIO.h"
#include "Metadata/ClipMetadataReader.h"
#include "Metadata/FFprobe.h"
#include "Metadata/MediaHelper.h"
#include "Metadata/MediaProbe.h"
#include "Metadata/SonyXML.h"
#include "Platform/FolderWalk.h"

namespace {

using Names = QHash<QString, QString>;

// What a ProRes four-character code implies about the picture, for files that don't state it
// themselves.
struct Flavour {
    QString name;
    int bitDepth;
    QString chroma;
};

const QHash<QString, Flavour>& proResFlavours() {
    static const QHash<QString, Flavour> flavours{
        {"apco", {"ProRes 422 Proxy", 10, "4:2:2"}}, {"apcs", {"ProRes 422 LT", 10, "4:2:2"}},
        {"apcn", {"ProRes 422", 10, "4:2:2"}},       {"apch", {"ProRes 422 HQ", 10, "4:2:2"}},
        {"ap4h", {"ProRes 4444", 12, "4:4:4"}},      {"ap4x", {"ProRes 4444 XQ", 12, "4:4:4"}},
        {"aprn", {"ProRes RAW", 12, "RAW"}},         {"aprh", {"ProRes RAW HQ", 12, "RAW"}},
    };
    return flavours;
}

// By the number that H.264 and HEVC use.
QString chromaName(int format) {
    constexpr const char* names[] = {"4:0:0", "4:2:0", "4:2:2", "4:4:4"};
    return QString::fromLatin1(names[format & 3]);
}

// "4.0"
QString levelText(double level) {
    const QString text = QString::number(level, 'f', QLocale::FloatingPointShortest);
    return text.contains(u'.') ? text : text + u".0"_s;
}

// Steps over parameter sets, each behind its length in two bytes. False when the record ends before a length.
bool skipParameterSets(const QByteArray& record, int count, qsizetype& position) {
    for (; count > 0; --count) {
        if (position + 2 > record.size()) return false;
        position += 2 + (quint8(record[position]) << 8 | quint8(record[position + 1]));
    }
    return true;
}

void addFileStatus(const QString& path, ClipMetadata& metadata) {
    const auto status = RawIO::stat(path);
    // Cleared first, so that a path that is missing or no regular file shows no size from another
    // source.
    metadata.fileSize.reset();
    if (!status || !S_ISREG(status->st_mode)) return;
    metadata.fileSize = quint64(status->st_size);
    // A date from the sidecar or the media file is better than what the file system knows.
    if (metadata.creationDate) return;
    // A copy is created later than what it holds was recorded.
    const QFileInfo file(path);
    // If a clip was written on Monday and copied on Wednesday with its modification time kept, the
    // copy's birth is Wednesday and Monday is taken. An invalid birth time, as on file systems
    // that keep none, also leads to the modification time.
    const QDateTime created = file.birthTime(), written = file.lastModified();
    const QDateTime& recorded = created.isValid() && created < written ? created : written;
    metadata.creationDate = dateFromSeconds(double(recorded.toMSecsSinceEpoch()) / 1000);
}

}  // namespace

ClipMetadata MediaInspector::read(const QString& path, const CancelToken* cancel) {
    ClipMetadata metadata(QFileInfo(path).completeBaseName(), path);
    if (const auto sidecar = sonySidecar(path)) {
        if (const auto sony = SonyXML::parseFile(*sidecar)) {
            ClipMetadataReader::apply(*sony, metadata);
            // Set before `details` runs, which takes the maker from the file's tags only when the
            // sidecar named none.
            metadata.manufacturer = sony->manufacturer;
        }
    }

    // A damaged picture may end the closer look, while the headers alone can be read.
    auto facts = MediaHelper::details(path, cancel);
    if (!facts) facts = MediaHelper::facts(path, cancel);
    const ClipMetadata probed = MediaProbe::describe(path, facts);
    ClipMetadataReader::merge(probed, metadata);
    // Has to come before `details`, which replaces this general name with the exact ProRes
    // flavour.
    if (probed.codec) metadata.codecName = codecName(*probed.codec);
    if (facts) details(*facts, metadata);
    if (!metadata.codec) {
        if (const auto found = FFprobe::probe(path, cancel)) ClipMetadataReader::merge(*found, metadata);
    }
    // Reached with a codec but no name when the codec came from the sidecar or FFprobe instead of
    // the helper.
    if (!metadata.codecName && metadata.codec) metadata.codecName = codecName(*metadata.codec);
    // The transfer is final only now, after all sources had their turn.
    if (!metadata.colorProfile) metadata.colorProfile = metadata.transfer;
    ClipMetadataReader::finishTimecode(metadata);
    // Late in the order, because it fills in a creation date only if no other source had one.
    addFileStatus(path, metadata);
    metadata.container = containerName(QFileInfo(path).suffix());
    return metadata;
}

// Maker, model and primaries keep a value that is already there; software, bit rate, transfer and
// matrix are overwritten when the facts have them. Without a video track only the tags are used.
void MediaInspector::details(const MediaFacts& facts, ClipMetadata& metadata) {
    if (!metadata.manufacturer) metadata.manufacturer = facts.make;
    if (!metadata.model) metadata.model = facts.model;
    if (facts.software) metadata.software = facts.software;
    const MediaTrack* video = facts.first(TrackKind::video);
    if (!video) return;

    if (video->bitRate) metadata.bitrateMbps = double(*video->bitRate) / 1e6;
    if (video->bitsPerComponent) metadata.bitDepth = video->bitsPerComponent;
    if (video->transfer) metadata.transfer = colorName(*video->transfer);
    if (video->primaries && !metadata.primaries) metadata.primaries = colorName(*video->primaries);
    if (video->matrix) metadata.matrix = colorName(*video->matrix);
    // Comes after bitsPerComponent, so that the depth in the record replaces it. `codec` is the
    // common name here, not the four characters.
    if (video->decoderConfiguration) {
        if (video->codec == QLatin1String("hevc"))
            parseHEVC(*video->decoderConfiguration, metadata);
        else
            parseAVC(*video->decoderConfiguration, metadata);
    }
    const QString code = MediaProbe::codec(*video).value_or(QString());
    if (const auto flavour = proResFlavours().constFind(code); flavour != proResFlavours().constEnd()) {
        metadata.codecName = flavour->name;
        // Replaces the codec only while it is still the bare code: "apch" becomes "ProRes 422 HQ",
        // but a codec that another source worded differently stays.
        if (metadata.codec == code) metadata.codec = flavour->name;
        if (!metadata.bitDepth) metadata.bitDepth = flavour->bitDepth;
        if (!metadata.chromaSubsampling) metadata.chromaSubsampling = flavour->chroma;
    }
    // 24 bits a pixel are 8 for each of three colours.
    if (!metadata.bitDepth && video->depth == 24) metadata.bitDepth = 8;
}

void MediaInspector::parseAVC(const QByteArray& record, ClipMetadata& metadata) {
    // Bytes 1, 3 and 5 are read below without further checks.
    if (record.size() <= 6) return;
    static const QHash<int, QString> profiles{{66, "Baseline"},   {77, "Main"},     {88, "Extended"},
                                              {100, "High"},      {110, "High 10"}, {122, "High 4:2:2"},
                                              {244, "High 4:4:4"}};
    const int profile = quint8(record[1]);
    // An unknown profile leaves the field empty instead of keeping one from another source.
    metadata.codecProfile.reset();
    // The level is stored tenfold: profile 100 with level byte 40 gives "High @ L4.0".
    if (profiles.contains(profile))
        metadata.codecProfile = profiles[profile] + u" @ L"_s + levelText(quint8(record[3]) / 10.0);

    // The sequence parameter sets begin here, their count in the low five bits of byte 5. One byte
    // with the count of picture parameter sets follows them. If the record ends too early, chroma
    // and depth stay as they were.
    qsizetype position = 6;
    if (!skipParameterSets(record, record[5] & 31, position) || position >= record.size()) return;
    const int pictureSets = quint8(record[position++]);
    if (!skipParameterSets(record, pictureSets, position)) return;

    const bool isHigh = profile == 100 || profile == 110 || profile == 122 || profile == 244;
    // Only the high profiles have further bytes behind the sets: chroma format, then luma depth
    // less 8. FD and FA give 1 and 2, thus 4:2:0 with 10 bits.
    if (isHigh && position + 3 <= record.size()) {
        metadata.chromaSubsampling = chromaName(record[position] & 3);
        metadata.bitDepth = 8 + (record[position + 1] & 7);
    } else if (profile == 244) {
        // This profile allows several depths, so the bit depth is left alone.
        metadata.chromaSubsampling = chromaName(3);
    } else if (profile == 122 || profile == 110) {
        metadata.chromaSubsampling = chromaName(profile == 122 ? 2 : 1);
        metadata.bitDepth = 10;
    } else {
        // Baseline, Main and the like are 4:2:0 with 8 bits, but that is only assumed where
        // nothing better is known.
        if (!metadata.chromaSubsampling) metadata.chromaSubsampling = chromaName(1);
        if (!metadata.bitDepth) metadata.bitDepth = 8;
    }
}

// Unlike in the AVC record, everything needed stands at fixed places, so no parameter sets have to
// be skipped. The size check covers the highest index used, 17.
void MediaInspector::parseHEVC(const QByteArray& record, ClipMetadata& metadata) {
    if (record.size() <= 18) return;
    const QString chroma = chromaName(record[16] & 3);
    const int bitDepth = 8 + (record[17] & 7);
    metadata.chromaSubsampling = chroma;
    metadata.bitDepth = bitDepth;

    // The upper three bits hold profile space and tier, which are not shown.
    const int profile = record[1] & 31;
    QString name;
    switch (profile) {
        case 1:
            name = u"Main"_s;
            break;
        case 2:
            name = u"Main 10"_s;
            break;
        case 3:
            name = u"Main Still"_s;
            break;
        case 4:
            // This number covers many formats, so chroma and depth make the name, as in "Main
            // 4:2:2 10".
            name = u"Main %1 %2"_s.arg(chroma).arg(bitDepth);
            break;  // the range extensions
        default:
            name = u"Profil %1"_s.arg(profile);
            break;
    }
    // HEVC stores the level thirtyfold: 153 gives 5.1.
    metadata.codecProfile = name + u" @ L"_s + levelText(quint8(record[12]) / 30.0);
}

// For C0001.MP4 both C0001M01.XML and C0001.XML fit, in any case of letters. The first one met
// wins, and its own spelling goes into the path, which matters where the file system tells cases
// apart.
std::optional<QString> MediaInspector::sonySidecar(const QString& path) {
    const QFileInfo clip(path);
    const QString stem = clip.completeBaseName().toUpper();
    std::optional<QString> sidecar;
    walkFolder(clip.path(), [&](const FolderEntry& entry) {
        const QString name = entry.name.toUpper();
        if (!sidecar && (name == stem + QLatin1String("M01.XML") || name == stem + QLatin1String(".XML")))
            sidecar = clip.path() + u'/' + entry.name;
        return false;
    });
    return sidecar;
}

// The keys mix four-character codes with common names, since MediaProbe::codec can return either.
// Upper and lower case count.
QString MediaInspector::codecName(const QString& codec) {
    static const Names names{
        {"avc1", "H.264 (AVC)"},  {"avc3", "H.264 (AVC)"},    {"h264", "H.264 (AVC)"},
        {"hvc1", "H.265 (HEVC)"}, {"hev1", "H.265 (HEVC)"},   {"hevc", "H.265 (HEVC)"},
        {"AVdh", "Avid DNxHR"},   {"AVdn", "Avid DNxHD"},     {"mx5p", "MPEG-2 (XDCAM)"},
        {"xd5e", "XDCAM HD422"},  {"jpeg", "Motion JPEG"},    {"braw", "Blackmagic RAW"},
        {"mpeg2video", "MPEG-2"}, {"dnxhd", "Avid DNxHD/HR"}, {"prores", "Apple ProRes"},
        {"av01", "AV1"},
    };
    return names.value(codec, codec);
}

QString MediaInspector::colorName(const QString& color) {
    static const Names names{
        {"ITU_R_709_2", "Rec. 709"}, {"ITU_R_2020", "Rec. 2020"},
        {"ITU_R_2100_HLG", "HLG"},   {"SMPTE_ST_2084_PQ", "PQ (HDR10)"},
        {"P3_D65", "Display P3"},    {"DCI_P3", "DCI-P3"},
        {"EBU_3213", "EBU 3213"},    {"SMPTE_C", "SMPTE-C"},
        {"ITU_R_601_4", "Rec. 601"}, {"Linear", "Linear"},
        {"IEC_sRGB", "sRGB"},        {"SMPTE_240M_1995", "SMPTE 240M"},
    };
    return names.value(color, color);
}

// Judged by the extension alone, in any case: "MP4" gives "MPEG-4", and an unlisted "mkv" gives
// "MKV".
QString MediaInspector::containerName(const QString& extension) {
    static const Names names{
        {"mp4", "MPEG-4"},      {"mov", "QuickTime"}, {"mxf", "MXF"},     {"braw", "Blackmagic RAW"},
        {"r3d", "REDCODE RAW"}, {"mts", "AVCHD"},     {"wav", "WAV/BWF"}, {"crm", "Canon RAW (CRM)"},
    };
    return names.value(extension.toLower(), extension.toUpper());
}
