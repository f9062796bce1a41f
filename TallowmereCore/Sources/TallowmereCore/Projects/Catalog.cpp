/*
 * Holds the fixed lists of makers, cameras, codecs, colour profiles, frame rates and resolutions
 * to choose from, and answers questions about them. A choice has a label to show, a value to keep
 * and keys by which a clip's metadata is recognized. codecKeys and colorKeys lead from a value
 * back to its keys through keysOf, and TargetCheck searches the clips for them. Values and keys
 * must therefore fit how they are compared there.
 */
#include "Projects/Catalog.h"

namespace {

using Catalog::Choice;
using Catalog::Maker;

// These names all stand for one codec, as metadata may give the standard's name or a
// four-character code. Keys must be in lower case, because only the clip's text is converted
// before the search.
const QStringList avc{"avc", "h.264", "h264", "avc1"};
const QStringList hevc{"hevc", "h.265", "h265", "hvc1", "hev1"};

// For choices whose value is not given apart from the label; an empty one is handed over in its
// place.
Choice choice(const QString& label, const QStringList& match) {
    return Choice(label, {}, match);
}

// "422 HQ" with "apch" gives the label "ProRes 422 HQ" and the keys "prores 422 hq" and "apch", so
// a clip is recognized by either the name or the code.
Choice prores(const QString& name, const QString& fourCC) {
    return choice("ProRes " + name, {"prores " + name.toLower(), fourCC});
}

// Choices that several makers offer are built once at the top, so Rec.709 has the same keys
// wherever it appears. That matters because keysOf does not ask for the maker: it takes the first
// choice with the value. Equal values under two makers should have equal keys, as "H.264" has for
// Sony and Nikon.
QList<Maker> makeMakers() {
    const Choice h264 = choice("H.264", avc);
    const Choice h265 = choice("H.265", hevc);
    const Choice rec709 = choice("Rec.709", {"rec.709", "rec709", "bt.709", "itu_r_709"});
    const Choice hlg = choice("HLG", {"hlg", "arib-std-b67"});
    const Choice proRes422HQ = prores("422 HQ", "apch");
    const QList<Choice> proRes{
        prores("4444 XQ", "ap4x"), prores("4444", "ap4h"),   proRes422HQ,
        prores("422", "apcn"),     prores("422 LT", "apcs"), prores("422 Proxy", "apco")};
    // Plain ProRes RAW also takes the code of the HQ variant, so HQ clips meet that target. The HQ
    // choice does not take "aprn".
    const QList<Choice> proResRAW{choice("ProRes RAW HQ", {"prores raw hq", "aprh"}),
                                  choice("ProRes RAW", {"prores raw", "aprn", "aprh"})};
    using Choices = QList<Choice>;

    // Each entry gives the name, the cameras, the codecs and the colour profiles, in this order.
    // Choices may share keys: both S-Log3 entries look for "s-log3" alone, so the gamut plays no
    // part in the match. A maker without codecs, as the last two are, is one of sound recorders
    // and is dropped by videoMakers.
    return {
        {"Sony",
         {"Venice 2", "Venice", "Burano", "FX9",   "FX6",      "FX3",     "FX30",
          "FX2",      "FX5",    "FR7",    "A1 II", "A1",       "A7S III", "A7 IV",
          "A7 V",     "A7C II", "A7R V",  "ZV-E1", "PXW-Z200", "PXW-Z280"},
         Choices{choice("X-OCN", {"x-ocn", "xocn"}),
                 {"XAVC (Intra, MXF)", "XAVC", avc + QStringList{"xavc"}},
                 {"XAVC S (H.264)", "H.264", avc},
                 {"XAVC HS (H.265)", "H.265", hevc},
                 {"XAVC S-I (Intra)", "XAVC S-I", avc + QStringList{"intra"}}} +
             proRes + proResRAW,
         {choice("S-Log3 / S-Gamut3.Cine", {"s-log3"}),
          choice("S-Log3 / S-Gamut3", {"s-log3"}),
          {"S-Cinetone"},
          {"S-Log2"},
          rec709,
          hlg}},
        {"Canon",
         {"C700 FF", "C500 Mark II", "C400", "C300 Mark III", "C80", "C70", "R5 C", "R5 Mark II",
          "R6 Mark II", "R3", "XF605"},
         Choices{choice("Cinema RAW Light", {"crm", "cinema raw"}),
                 choice("XF-AVC", avc + QStringList{"xf-avc"}),
                 choice("XF-HEVC S", hevc + QStringList{"xf-hevc"}), choice("XF-AVC S", avc)} +
             proRes,
         {choice("Canon Log 2", {"canon log 2", "clog2"}),
          choice("Canon Log 3", {"canon log 3", "clog3"}),
          {"Cinema Gamut"},
          rec709,
          hlg,
          choice("PQ", {"pq", "smpte-st-2084"})}},
        {"ARRI",
         {"ALEXA 35", "ALEXA 35 Xtreme", "ALEXA Mini LF", "ALEXA Mini", "ALEXA LF", "ALEXA 65", "AMIRA"},
         Choices{choice("ARRIRAW", {"arriraw", "ari", "arx"}), {"ARRICORE"}} + proRes,
         {choice("LogC4 / AWG4", {"logc4"}), choice("LogC3 / AWG3", {"logc3", "logc"}), rec709}},
        {"RED",
         {"V-RAPTOR [X] 8K VV", "V-RAPTOR 8K VV", "V-RAPTOR XL", "KOMODO-X", "KOMODO 6K", "MONSTRO 8K VV",
          "GEMINI 5K S35", "HELIUM 8K S35"},
         Choices{{"REDCODE RAW (R3D)", "REDCODE", {"r3d", "redcode"}}} + proRes,
         {choice("Log3G10 / REDWideGamutRGB", {"log3g10"}), rec709}},
        {"Blackmagic",
         {"URSA Cine 12K LF", "URSA Cine 17K 65", "URSA Mini Pro 12K", "Pocket 6K Pro", "Pocket 6K G2",
          "Pocket 4K", "Cinema Camera 6K", "PYXIS 6K"},
         Choices{choice("Blackmagic RAW", {"braw", "blackmagic raw"})} + proRes + Choices{h265},
         {choice("Blackmagic Film Gen 5", {"blackmagic design film", "film gen 5", "bmd film"}),
          {"Extended Video"},
          rec709}},
        {"Panasonic",
         {"VariCam LT", "VariCam 35", "EVA1", "BS1H", "S1H", "S5 II", "S5 IIX", "GH7", "GH6", "AU-EVA1"},
         Choices{choice("ALL-Intra H.264", avc + QStringList{"intra"}), choice("LongGOP H.264", avc),
                 choice("LongGOP H.265", hevc)} +
             proRes + proResRAW,
         {choice("V-Log / V-Gamut", {"v-log", "vlog"}), rec709, hlg}},
        {"Nikon",
         {"Z9", "Z8", "Z6 III", "Z f", "ZR"},
         Choices{choice("N-RAW", {"n-raw", "nev"}), h265, h264} + proResRAW + Choices{proRes422HQ},
         {choice("N-Log", {"n-log", "nlog"}), rec709, hlg}},
        {"Fujifilm",
         {"X-H2S", "X-H2", "GFX100 II", "X-T5", "GFX Eterna"},
         Choices{h265, h264} + proRes + proResRAW,
         {{"F-Log2"}, {"F-Log"}, {"Eterna"}, rec709, hlg}},
        {"DJI",
         {"Ronin 4D 8K", "Ronin 4D 6K", "Inspire 3", "Mavic 3 Pro", "Mavic 3 Cine", "Air 3S", "Mini 4 Pro",
          "Osmo Pocket 3", "Osmo Action 5 Pro"},
         Choices{h264, h265} + proRes + proResRAW,
         {choice("D-Log", {"d-log", "dlog"}), choice("D-Log M", {"d-log m", "dlog-m"}), rec709, hlg}},
        {"GoPro",
         {"HERO13 Black", "HERO12 Black", "HERO11 Black", "MAX2"},
         {h265, h264},
         {choice("GP-Log", {"gp-log", "log"}), rec709}},
        {"Sound Devices", {"MixPre-3 II", "MixPre-6 II", "MixPre-10 II", "833", "888", "Scorpio"}, {}, {}},
        {"Zoom", {"F8n Pro", "F6", "F3", "F2"}, {}, {}}};
}

// The pointer to member picks the list to search, so codecs and colours share one lookup. "XAVC"
// gives the H.264 names and "xavc". A value that no maker lists, such as one typed by hand,
// becomes its own key in lower case, so it can still be found in a clip's text.
QStringList keysOf(const QString& value, QList<Choice> Maker::*choices) {
    for (const Maker& maker : Catalog::makers())
        for (const Choice& choice : maker.*choices)
            if (choice.value == value) return choice.match;
    return {value.toLower()};
}

}  // namespace

const QList<Maker>& Catalog::makers() {
    // Built at the first call and kept until the program ends, so references into it stay valid.
    // Its order decides which maker wins in keysOf and makerOfCamera.
    static const QList<Maker> list = makeMakers();
    return list;
}

QList<Maker> Catalog::videoMakers() {
    // This is a copy, so the removal below leaves the shared list whole.
    QList<Maker> list = makers();
    list.removeIf([](const Maker& maker) { return maker.codecs.isEmpty(); });
    return list;
}

const QStringList& Catalog::frameRates() {
    // TargetCheck compares these as text, and its exception for rounded rates asks for exactly
    // "23.976". Another spelling here would switch that exception off.
    static const QStringList rates{"23.976", "24",    "25", "29.97", "30",     "48",
                                   "50",     "59.94", "60", "100",   "119.88", "120"};
    return rates;
}

const QList<Choice>& Catalog::resolutions() {
    // The second text is the value, and TargetCheck compares it whole with width, a plain "x" and
    // height. A "×" as in the labels would match no clip.
    static const QList<Choice> list{{"HD Ready 1280 × 720", "1280x720"},
                                    {"Full HD 1920 × 1080", "1920x1080"},
                                    {"2K DCI 2048 × 1080", "2048x1080"},
                                    {"UHD 3840 × 2160", "3840x2160"},
                                    {"4K DCI 4096 × 2160", "4096x2160"},
                                    {"4.6K 4608 × 2592", "4608x2592"},
                                    {"ALEXA 35 4.6K 4608 × 3164", "4608x3164"},
                                    {"5.7K 5760 × 3240", "5760x3240"},
                                    {"6K 6048 × 3402", "6048x3402"},
                                    {"6K 16:9 6144 × 3456", "6144x3456"},
                                    {"6K DCI 6144 × 3240", "6144x3240"},
                                    {"8.6K 8640 × 5760", "8640x5760"},
                                    {"8K UHD 7680 × 4320", "7680x4320"},
                                    {"8K DCI 8192 × 4320", "8192x4320"}};
    return list;
}

// The name must be equal to a listed one, including case: "FX6" leads to Sony, "ILME-FX6V" to
// nothing.
std::optional<QString> Catalog::makerOfCamera(const QString& camera) {
    for (const Maker& maker : makers())
        if (maker.cameras.contains(camera)) return maker.name;
    return std::nullopt;
}

QStringList Catalog::codecKeys(const QString& value) {
    return keysOf(value, &Maker::codecs);
}

QStringList Catalog::colorKeys(const QString& value) {
    return keysOf(value, &Maker::colors);
}

// "1920x1080" gives "Full HD 1920 × 1080". A size that is not in the list comes back as it is, so
// there is still something to show.
QString Catalog::resolutionLabel(const QString& value) {
    for (const Choice& resolution : resolutions())
        if (resolution.value == value) return resolution.label;
    return value;
}
