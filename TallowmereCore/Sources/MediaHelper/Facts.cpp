/*
 * Turns what FFmpeg knows of an open file into one JSON object. mediaFacts first decides whether
 * the headers are enough or the file must be analysed, then walks through the streams once. Each
 * stream that passes isTrack becomes an entry by way of trackFacts, which leaves pictures to
 * videoTrack. A value that isn't known is mostly left out, so a reader has to expect missing keys.
 * Timecode comes from the first timecode track, and from text tags only if there is no such track.
 */
#include "Facts.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "TimecodeTrack.h"

extern "C" {
#include <libavutil/base64.h>
#include <libavutil/bswap.h>
#include <libavutil/pixdesc.h>
}

using Json = nlohmann::json;

namespace {

// Whether the costlier analysis can be skipped. One video or sound stream without its basic
// numbers is enough to need it; cover pictures and other kinds of stream don't count.
bool headersSuffice(const AVFormatContext& format) {
    if (format.nb_streams == 0 || format.duration == AV_NOPTS_VALUE) return false;
    return std::all_of(format.streams, format.streams + format.nb_streams, [](const AVStream* stream) {
        const AVCodecParameters& parameters = *stream->codecpar;
        if (isVideo(*stream)) return parameters.width > 0 && parameters.height > 0 && frameRate(*stream) > 0;
        if (parameters.codec_type == AVMEDIA_TYPE_AUDIO)
            return parameters.ch_layout.nb_channels > 0 && parameters.sample_rate > 0;
        return true;
    });
}

// The codec's four characters as QuickTime files write them, the first in the highest byte; 0 when there are
// none.
uint32_t fourCharacters(MediaFile& file, const AVCodecParameters& parameters) {
    // FFmpeg keeps the first character in the lowest byte: avc1 is 0x31637661 there and becomes
    // 0x61766331.
    if (file.isQuickTime() || parameters.codec_id == AV_CODEC_ID_PRORES)
        return av_bswap32(parameters.codec_tag);
    // Elsewhere the tag isn't used, and the codec alone decides. For a codec not listed here, the
    // 0 makes trackFacts leave out the code.
    switch (parameters.codec_id) {
        case AV_CODEC_ID_H264:
            return MKBETAG('a', 'v', 'c', '1');
        case AV_CODEC_ID_HEVC:
            return MKBETAG('h', 'v', 'c', '1');
        case AV_CODEC_ID_AV1:
            return MKBETAG('a', 'v', '0', '1');
        case AV_CODEC_ID_MJPEG:
            return MKBETAG('j', 'p', 'e', 'g');
        default:
            return 0;
    }
}

// The names by which the core knows colours; for the rest, FFmpeg's own.
template <class Value>
struct ColourName {
    Value value;
    const char* name;
};
// Values that share a name can't be told apart afterwards, such as the 10 and 12 bit curves of
// BT.2020.
constexpr ColourName<AVColorTransferCharacteristic> transfers[] = {
    {AVCOL_TRC_BT709, "ITU_R_709_2"},          {AVCOL_TRC_SMPTE170M, "ITU_R_709_2"},
    {AVCOL_TRC_BT2020_10, "ITU_R_2020"},       {AVCOL_TRC_BT2020_12, "ITU_R_2020"},
    {AVCOL_TRC_SMPTE2084, "SMPTE_ST_2084_PQ"}, {AVCOL_TRC_ARIB_STD_B67, "ITU_R_2100_HLG"},
    {AVCOL_TRC_SMPTE240M, "SMPTE_240M_1995"},  {AVCOL_TRC_LINEAR, "Linear"},
    {AVCOL_TRC_IEC61966_2_1, "IEC_sRGB"},
};
constexpr ColourName<AVColorPrimaries> primaries[] = {
    {AVCOL_PRI_BT709, "ITU_R_709_2"}, {AVCOL_PRI_BT2020, "ITU_R_2020"}, {AVCOL_PRI_SMPTE432, "P3_D65"},
    {AVCOL_PRI_SMPTE431, "DCI_P3"},   {AVCOL_PRI_BT470BG, "EBU_3213"},  {AVCOL_PRI_SMPTE170M, "SMPTE_C"},
    {AVCOL_PRI_SMPTE240M, "SMPTE_C"},
};
constexpr ColourName<AVColorSpace> matrices[] = {
    {AVCOL_SPC_BT709, "ITU_R_709_2"},         {AVCOL_SPC_BT2020_NCL, "ITU_R_2020"},
    {AVCOL_SPC_BT470BG, "ITU_R_601_4"},       {AVCOL_SPC_SMPTE170M, "ITU_R_601_4"},
    {AVCOL_SPC_SMPTE240M, "SMPTE_240M_1995"},
};

// Looks in the table first, then takes FFmpeg's name, which is null for a value that FFmpeg
// doesn't know. The table is passed as a reference to an array so that its length is known.
template <class Value, size_t count>
void putColour(Json& track, const char* key, const ColourName<Value> (&names)[count], Value value,
               const char* otherName) {
    const auto known =
        std::find_if(names, names + count, [&](const auto& name) { return name.value == value; });
    const std::string name = known != names + count ? known->name : otherName ? otherName : "";
    // FFmpeg calls an unspecified colour "unknown". The key is left out then, so that it never
    // looks like a real name.
    if (!name.empty() && name != "unknown" && name != "reserved") track[key] = name;
}

// H.264 and HEVC: the record that describes how to decode. Containers without one get a short one that says
// the same of profile, level, chroma and bits.
std::vector<uint8_t> decoderConfiguration(const AVCodecParameters& parameters) {
    const bool hevc = parameters.codec_id == AV_CODEC_ID_HEVC;
    if (!hevc && parameters.codec_id != AV_CODEC_ID_H264) return {};
    const uint8_t* extra = parameters.extradata;
    // A real record begins with its version, 1. A stream with start codes begins with 0 instead
    // and gets the short record below.
    if (parameters.extradata_size > 6 && parameters.extradata_size < 65536 && extra[0] == 1)
        return {extra, extra + parameters.extradata_size};

    const AVPixFmtDescriptor* pixels = av_pix_fmt_desc_get(AVPixelFormat(parameters.format));
    if (!pixels || parameters.profile <= 0 || parameters.level <= 0) return {};
    // Gives the number that both standards use: 4:2:0 is halved both ways, 3 - 1 - 1 = 1; 4:2:2
    // only in width, 3 - 1 - 0 = 2; 4:4:4 is 3, and grey is 0.
    const int chroma = pixels->nb_components < 3 ? 0 : 3 - pixels->log2_chroma_w - pixels->log2_chroma_h;
    const int depth = pixels->comp[0].depth;
    if (!hevc) {
        // 0xff stands for lengths of four bytes, 0xe0 and the 0 behind it for no parameter sets.
        // The set high bits are reserved ones: 4:2:2 with 10 bits gives 0xfe and 0xfa.
        return {1,
                uint8_t(parameters.profile),
                0,
                uint8_t(parameters.level),
                0xff,
                0xe0,
                0,
                uint8_t(0xfc | chroma),
                uint8_t(0xf8 | (depth - 8)),
                0};
    }
    // The fixed part of an HEVC record has 23 bytes. The last one counts the arrays of parameter
    // sets and stays 0.
    std::vector<uint8_t> record(23);
    record[0] = 1;
    record[1] = uint8_t(parameters.profile & 31);
    record[12] = uint8_t(parameters.level);
    record[16] = uint8_t(0xfc | chroma);
    record[17] = uint8_t(0xf8 | (depth - 8));
    return record;
}

// What the whole file's rate leaves for the picture, where the track itself does not tell.
int64_t pictureRate(const AVFormatContext& format, const AVStream& video) {
    // The track's own rate is preferred, because the remainder also contains what the container
    // itself takes.
    if (video.codecpar->bit_rate > 0) return video.codecpar->bit_rate;
    int64_t rate = format.bit_rate;
    for (unsigned i = 0; i < format.nb_streams; ++i) {
        const AVStream& other = *format.streams[i];
        if (&other == &video) continue;
        // With two video tracks nobody can say how the rest is shared.
        if (isVideo(other)) return 0;
        // For example, 50,000,000 less two sound tracks of 1,536,000 each leaves 46,928,000. A
        // track of unknown rate takes off nothing. The result can be negative if the file's rate
        // is unknown; videoTrack drops it then.
        rate -= other.codecpar->bit_rate;
    }
    return rate;
}

Json videoTrack(MediaFile& file, AVStream& stream) {
    const AVCodecParameters& parameters = *stream.codecpar;
    Json track{{"kind", "video"}};
    // The cast cuts off the fraction. The small addition keeps 1919.9999999 from becoming 1919.
    track["width"] = int64_t(parameters.width * file.pixelShape(stream) + 1e-6);
    track["height"] = parameters.height;
    if (frameRate(stream) > 0) track["frameRate"] = frameRate(stream);
    if (const int64_t rate = pictureRate(file.format(), stream); rate > 0) track["bitRate"] = rate;
    if (const AVPixFmtDescriptor* pixels = av_pix_fmt_desc_get(AVPixelFormat(parameters.format)))
        track["bitsPerComponent"] = pixels->comp[0].depth;
    if (parameters.bits_per_coded_sample > 0) track["depth"] = parameters.bits_per_coded_sample;
    putColour(track, "transfer", transfers, parameters.color_trc,
              av_color_transfer_name(parameters.color_trc));
    putColour(track, "primaries", primaries, parameters.color_primaries,
              av_color_primaries_name(parameters.color_primaries));
    putColour(track, "matrix", matrices, parameters.color_space, av_color_space_name(parameters.color_space));
    if (const auto record = decoderConfiguration(parameters); !record.empty()) {
        // The size includes the closing 0: 23 bytes need 33, of which 32 are text. Going through
        // c_str below leaves that 0 out of the JSON.
        std::string text(AV_BASE64_SIZE(record.size()), 0);
        av_base64_encode(text.data(), int(text.size()), record.data(), int(record.size()));
        track["decoderConfiguration"] = text.c_str();
    }
    return track;
}

Json trackFacts(MediaFile& file, AVStream& stream) {
    const AVCodecParameters& parameters = *stream.codecpar;
    Json track{{"kind", "other"}};
    if (isVideo(stream)) {
        track = videoTrack(file, stream);
    } else if (parameters.codec_type == AVMEDIA_TYPE_AUDIO) {
        track = {{"kind", "audio"}};
        track["channels"] = parameters.ch_layout.nb_channels;
        track["sampleRate"] = parameters.sample_rate;
    } else if (isTimecodeTrack(stream)) {
        track = {{"kind", "timecode"}};
    }
    // Has to come after the branches, since each of them replaces the whole object.
    if (const uint32_t code = fourCharacters(file, parameters)) track["code"] = code;
    if (parameters.codec_id != AV_CODEC_ID_NONE) track["codec"] = avcodec_get_name(parameters.codec_id);
    return track;
}

// Random bytes pass for a stream in some formats; but then nothing is known about it.
bool isTrack(const AVStream& stream) {
    const AVCodecParameters& parameters = *stream.codecpar;
    if (stream.disposition & AV_DISPOSITION_ATTACHED_PIC) return false;  // a cover picture
    if (parameters.codec_type == AVMEDIA_TYPE_VIDEO) return parameters.width > 0 && parameters.height > 0;
    if (parameters.codec_type == AVMEDIA_TYPE_AUDIO)
        return parameters.ch_layout.nb_channels > 0 && parameters.sample_rate > 0;
    // For timecode and other data, either a tag or a known codec will do.
    return parameters.codec_tag != 0 || parameters.codec_id != AV_CODEC_ID_NONE;
}

// Takes the first tag that says something. No camera writes long ones; a damaged file can hold any length.
void putTag(Json& facts, const char* key, const AVDictionary* tags,
            std::initializer_list<const char*> names) {
    constexpr size_t longest = 1000;
    for (const char* name : names) {
        const AVDictionaryEntry* tag = av_dict_get(tags, name, nullptr, 0);
        // An empty or overlong value doesn't end the search; the next name gets its turn.
        if (!tag || !*tag->value || std::strlen(tag->value) > longest) continue;
        facts[key] = tag->value;
        return;
    }
}

}  // namespace

bool isVideo(const AVStream& stream) {
    // Cover pictures are no tracks.
    return stream.codecpar->codec_type == AVMEDIA_TYPE_VIDEO &&
           !(stream.disposition & AV_DISPOSITION_ATTACHED_PIC);
}

double frameRate(const AVStream& stream) {
    // The average comes first, and FFmpeg's guess at the base rate only stands in for it. An
    // unknown rate is 0/0 or 0/1, so both parts are checked before dividing. 30000/1001 gives
    // about 29.97.
    for (const AVRational rate : {stream.avg_frame_rate, stream.r_frame_rate})
        if (rate.num > 0 && rate.den > 0) return av_q2d(rate);
    return 0;
}

Json mediaFacts(MediaFile& file, bool inDepth) {
    const AVFormatContext& format = file.format();
    // Comes before everything else, so that the facts below are read after the analysis.
    if (inDepth || !headersSuffice(format)) file.analyse();

    Json facts{{"tracks", Json::array()}};
    // An unknown duration is a negative number and fails this test. FFmpeg counts in microseconds:
    // 2,500,000 becomes 2.5 seconds.
    if (format.duration >= 0) facts["duration"] = double(format.duration) / AV_TIME_BASE;
    putTag(facts, "make", format.metadata, {"com.apple.quicktime.make", "make"});
    putTag(facts, "model", format.metadata, {"com.apple.quicktime.model", "model"});
    putTag(facts, "software", format.metadata, {"com.apple.quicktime.software", "encoder"});

    const AVStream* timecode = nullptr;
    for (unsigned i = 0; i < format.nb_streams; ++i) {
        AVStream& stream = *format.streams[i];
        // Skipped streams leave no gap, so a place in "tracks" need not be FFmpeg's stream index.
        if (!isTrack(stream)) continue;
        facts["tracks"].push_back(trackFacts(file, stream));
        if (!timecode && isTimecodeTrack(stream)) timecode = &stream;
    }
    if (timecode) {
        // If the track can't be read, there is no timecode at all: the text tags are not asked,
        // because the function returns either way.
        if (const auto counter = readTimecodeTrack(file, *timecode)) facts["timecode"] = *counter;
        return facts;
    }
    // Containers without timecode tracks may name the first timecode as a text, for all or for one track.
    putTag(facts, "timecodeText", format.metadata, {"timecode"});
    // Stops at the first stream whose tag was taken, and doesn't start when the file's own tag
    // was.
    for (unsigned i = 0; i < format.nb_streams && !facts.contains("timecodeText"); ++i)
        putTag(facts, "timecodeText", format.streams[i]->metadata, {"timecode"});
    return facts;
}
