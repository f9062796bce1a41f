#include "Cards/MediaTypes.h"

#include <algorithm>
#include <cstring>
#include <string_view>

namespace {

using enum FileKind;
using enum MediaUse;

struct Row {
    char extension[8];  // padded with zeros: a single comparison finds it
    FileKind kind;      // in the media browser
    MediaUses uses = {};

    constexpr std::string_view name() const { return extension; }
};

// A cell names its column. MediaUse says what each of them means.
// clang-format off
constexpr Row table[] = {
    {"mov",  video,   cardSign | cardClip | copyClip | found | proxy                           | phonePlays},
    {"mp4",  video,   cardSign | cardClip | copyClip | found | proxy                           | phonePlays},
    {"mxf",  video,   cardSign | cardClip | copyClip | found | proxy                           | phoneClip},
    {"mts",  video,   cardSign | cardClip | copyClip | found                                   | phoneClip},
    {"avi",  video,              cardClip            | found                                   | phoneClip},
    {"m4v",  video,                                                                              phonePlays},
    {"crm",  video,   cardSign | cardClip | copyClip | found                     | undecodable | phoneClip},
    {"insv", video,                                                                              phoneClip},
    {"lrv",  video,                                                                preview     | phoneClip},
    {"m2ts", video},
    {"mkv",  video},
    {"braw", raw,     cardSign | cardClip | copyClip | found                     | undecodable | phoneClip},
    {"r3d",  raw,     cardSign | cardClip | copyClip | found                     | undecodable | phoneClip},
    {"ari",  raw,     cardSign | cardClip | copyClip | found                     | undecodable | phoneClip},
    {"arx",  raw,     cardSign                                                   | undecodable | phoneClip},
    {"dng",  raw,     cardSign                                       | cardPhoto | undecodable},
    {"nev",  raw},
    {"cine", raw},
    {"wav",  audio,   cardSign | cardClip | copyClip | found         | cardSound | waveHeader},
    {"bwf",  audio,              cardClip            | found         | cardSound | waveHeader},
    {"m4a",  audio,                                    found},
    {"mp3",  audio,                                    found},
    {"aif",  audio},
    {"aiff", audio},
    {"flac", audio},
    {"jpg",  image,   cardSign                                       | cardPhoto               | phonePhoto},
    {"jpeg", image,                                                    cardPhoto               | phonePhoto},
    {"heic", image,                                                    cardPhoto               | phonePhoto},
    {"heif", image,                                                    cardPhoto               | phonePhoto},
    {"png",  image,                                                                              phonePhoto},
    {"arw",  image,   cardSign                                       | cardPhoto},
    {"cr3",  image,   cardSign                                       | cardPhoto},
    {"nef",  image,   cardSign                                       | cardPhoto},
    {"cr2",  image,                                                    cardPhoto},
    {"raf",  image,                                                    cardPhoto},
    {"orf",  image,                                                    cardPhoto},
    {"rw2",  image,                                                    cardPhoto},
    {"gpr",  image},
    {"tif",  image},
    {"tiff", image},
    {"xml",  sidecar,                                                  noContent},
    {"txt",  sidecar,                                                  noContent},
    {"thm",  sidecar,                                                  noContent | preview},
    {"xmp",  sidecar},
    {"bim",  sidecar},
    {"smi",  sidecar},
    {"ppn",  sidecar},
    {"rmd",  sidecar},
    {"ale",  sidecar},
    {"mhl",  sidecar},
    {"csv",  sidecar,                                                  noContent},
    {"json", sidecar},
    {"w64",  other,                                                    cardSound},
    {"rf64", other,                                                    cardSound},
    {"hif",  other,                                                    cardPhoto},
    {"bin",  other,                                                    noContent},
    {"ind",  other,                                                    noContent},
    {"db",   other,                                                    noContent},
    {"lrf",  other,                                                    noContent},
    {"scr",  other,                                                    noContent},
    {"rsv",  other,                                                                unfinished},
    {"tmp",  other,                                                                unfinished},
};
// clang-format on

constexpr bool isOnlyOne(const Row& row) {
    return std::ranges::count(table, row.name(), &Row::name) == 1;
}
static_assert(std::ranges::all_of(table, isOnlyOne), "an extension has two rows");

}  // namespace

MediaType MediaTypes::of(QStringView extension) {
    char wanted[sizeof(Row::extension)] = {};
    if (extension.size() >= qsizetype(sizeof(wanted))) return {};
    for (qsizetype i = 0; i < extension.size(); ++i) {
        const char16_t letter = extension[i].toLower().unicode();
        if (letter > 127) return {};
        wanted[i] = char(letter);
    }
    const auto row = std::ranges::find_if(
        table, [&](const Row& row) { return std::memcmp(row.extension, wanted, sizeof(wanted)) == 0; });
    return row == std::end(table) ? MediaType() : MediaType{row->kind, row->uses};
}

MediaType MediaTypes::ofFile(QStringView path) {
    const qsizetype point = path.lastIndexOf(u'.');
    return point < 0 ? MediaType() : of(path.mid(point + 1));
}

bool MediaTypes::isFootage(QStringView path) {
    return ofFile(path).isFootage();
}

QSet<QString> MediaTypes::extensions(MediaUse use) {
    QSet<QString> extensions;
    for (const Row& row : table)
        if (row.uses.testFlag(use)) extensions.insert(QString::fromLatin1(row.extension));
    return extensions;
}
