/*
 * Answers what a file is, and what it is used for, from its extension alone, without opening it.
 * One constant table holds a row for each known extension; of() finds the row, ofFile() cuts the
 * extension from a path and passes it on, and extensions() reads the table the other way, from a
 * use to its extensions. areOfEmptyCard() builds on ofFile() to judge a whole card. A new format
 * therefore needs just a new row.
 */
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
    // Stays empty for a format that is only shown by its kind, such as "tif".
    MediaUses uses = {};

    // The view ends at the first zero. There is one in each row, because C++ refuses a literal
    // that leaves no room for its closing zero, so an extension can have seven letters at most.
    constexpr std::string_view name() const { return extension; }
};

// What cameras and recorders write. These columns belong together: a format that lacks one of them is a clip
// that is missing from a list.
constexpr MediaUses collected = cardClip | copyClip | found;  // also somebody's films and music on a drive
// Rows with plain "collected", such as "avi" and "mp3", differ from these in lacking cardSign.
constexpr MediaUses clip = cardSign | collected;

// A cell names its column. MediaUse says what each of them means.
// clang-format off
constexpr Row table[] = {
    {"mov",  video,   clip | proxy                           | phonePlays},
    {"mp4",  video,   clip | proxy                           | phonePlays},
    {"mxf",  video,   clip | proxy                           | phoneClip},
    {"mts",  video,   clip                                   | phoneClip},
    {"m2ts", video,   clip                                   | phoneClip},
    {"m2t",  video,   clip                                   | phoneClip},
    {"tod",  video,   clip                                   | phoneClip},
    {"avi",  video,   collected                              | phoneClip},
    {"m4v",  video,   collected                              | phonePlays},
    {"3gp",  video,   collected                              | phoneClip},
    {"mkv",  video,   collected                              | phoneClip},
    {"mpg",  video,   collected                | undecodable | phoneClip},
    {"dv",   video,   collected                | undecodable | phoneClip},
    {"insv", video,   clip                                   | phoneClip},
    {"360",  video,   clip                                   | phoneClip},
    {"lrv",  video,                                  preview | phoneClip},
    {"crm",  video,   clip                     | undecodable | phoneClip},
    {"braw", raw,     clip                     | undecodable | phoneClip},
    {"r3d",  raw,     clip                     | undecodable | phoneClip},
    {"ari",  raw,     clip                     | undecodable | phoneClip},
    {"arx",  raw,     clip                     | undecodable | phoneClip},
    {"nev",  raw,     clip                     | undecodable | phoneClip},
    {"cine", raw,     clip                                   | phoneClip},
    {"rmf",  raw,     clip                     | undecodable | phoneClip},
    {"krw",  raw,     clip                     | undecodable | phoneClip},
    {"dng",  raw,     cardSign | cardPhoto     | undecodable},
    {"wav",  audio,   clip | cardSound | waveHeader},
    {"bwf",  audio,   clip | cardSound | waveHeader},
    {"rf64", audio,   clip | cardSound | waveHeader},
    {"w64",  audio,   clip | cardSound},
    {"aif",  audio,   collected | cardSound},
    {"aiff", audio,   collected | cardSound},
    {"flac", audio,   collected | cardSound},
    {"m4a",  audio,   collected | cardSound},
    {"mp3",  audio,   collected | cardSound},
    {"jpg",  image,   cardSign | cardPhoto                   | phonePhoto},
    {"jpeg", image,              cardPhoto                   | phonePhoto},
    {"heic", image,              cardPhoto                   | phonePhoto},
    {"heif", image,              cardPhoto                   | phonePhoto},
    {"hif",  image,              cardPhoto},
    {"insp", image,              cardPhoto},
    {"arw",  image,   cardSign | cardPhoto},
    {"cr2",  image,              cardPhoto},
    {"cr3",  image,   cardSign | cardPhoto},
    {"crw",  image,              cardPhoto},
    {"nef",  image,   cardSign | cardPhoto},
    {"nrw",  image,              cardPhoto},
    {"raf",  image,              cardPhoto},
    {"orf",  image,              cardPhoto},
    {"rw2",  image,              cardPhoto},
    {"rwl",  image,              cardPhoto},
    {"pef",  image,              cardPhoto},
    {"srw",  image,              cardPhoto},
    {"x3f",  image,              cardPhoto},
    {"3fr",  image,              cardPhoto},
    {"fff",  image,              cardPhoto},
    {"iiq",  image,              cardPhoto},
    {"gpr",  image,              cardPhoto},
    {"png",  image,                                            phonePhoto},
    {"tif",  image},
    {"tiff", image},
    {"xml",  sidecar, noContent},
    {"txt",  sidecar, noContent},
    {"thm",  sidecar, noContent | preview},
    {"xmp",  sidecar},
    {"bim",  sidecar},
    {"smi",  sidecar},
    {"ppn",  sidecar},
    {"rmd",  sidecar},
    {"ale",  sidecar},
    {"mhl",  sidecar},
    {"csv",  sidecar, noContent},
    {"json", sidecar},
    {"bin",  other,   noContent},
    {"ind",  other,   noContent},
    {"db",   other,   noContent},
    {"lrf",  other,   noContent},
    {"scr",  other,   noContent},
    {"idx",  other,   noContent},
    {"ctg",  other,   noContent},
    {"dsc",  other,   noContent},
    {"bnp",  other,   noContent},
    {"inp",  other,   noContent},
    {"int",  other,   noContent},
    {"mif",  other,   noContent},
    {"gis",  other,   noContent},
    {"sav",  other,   noContent},
    {"url",  other,   noContent},
    {"rsv",  other,   unfinished},
    {"tmp",  other,   unfinished},
};
// clang-format on

constexpr bool isOnlyOne(const Row& row) {
    // The row counts itself, so 1 means that no other row has its extension.
    return std::ranges::count(table, row.name(), &Row::name) == 1;
}
// The search in of() stops at the first match, so a second row for an extension would be ignored
// without a word; this stops the build instead.
static_assert(std::ranges::all_of(table, isOnlyOne), "an extension has two rows");

}  // namespace

// Takes the extension without its point, in upper or lower case. One that is too long, not ASCII
// or not in the table gives a default MediaType.
MediaType MediaTypes::of(QStringView extension) {
    char wanted[sizeof(Row::extension)] = {};
    // Keeps the loop within the array and leaves at least one closing zero, as in the rows.
    if (extension.size() >= qsizetype(sizeof(wanted))) return {};
    for (qsizetype i = 0; i < extension.size(); ++i) {
        const char16_t letter = extension[i].toLower().unicode();
        // Checked before the cast to char, which would cut a wider letter down to a wrong one.
        if (letter > 127) return {};
        wanted[i] = char(letter);
    }
    // All eight bytes are compared, the zeros included, so "mp" doesn't find "mp4", and an empty
    // extension finds no row.
    const auto row = std::ranges::find_if(
        table, [&](const Row& row) { return std::memcmp(row.extension, wanted, sizeof(wanted)) == 0; });
    return row == std::end(table) ? MediaType() : MediaType{row->kind, row->uses};
}

MediaType MediaTypes::ofFile(QStringView path) {
    // The last point of the whole path counts, even one in a folder's name: "a.b/c" asks for
    // "b/c", which finds nothing because no row contains a slash.
    const qsizetype point = path.lastIndexOf(u'.');
    return point < 0 ? MediaType() : of(path.mid(point + 1));
}

bool MediaTypes::isFootage(QStringView path) {
    return ofFile(path).isFootage();
}

// The result is in lower case as in the table, the form that CinemaFormats::clips expects. The set
// is built anew on each call, so keep it when asking about many files.
QSet<QString> MediaTypes::extensions(MediaUse use) {
    QSet<QString> extensions;
    for (const Row& row : table)
        if (row.uses.testFlag(use)) extensions.insert(QString::fromLatin1(row.extension));
    return extensions;
}

// True only while each file is of a type without content and their sizes together stay below
// mostSystemFiles; a card without files passes too. A single "jpg" or "mov" is enough to make it
// false.
bool MediaTypes::areOfEmptyCard(const QMap<QString, quint64>& files) {
    quint64 bytes = 0;
    for (auto file = files.begin(); file != files.end(); ++file) {
        // Files in this folder count neither by type nor by size. The name is matched from the
        // start of the path, so only the folder at the root is meant.
        if (file.key().startsWith(u"System Volume Information/"_s)) continue;  // Windows has looked at it
        bytes += *file;
        // The total is tested after each file, so a long list ends at the first file that settles
        // the answer.
        if (!ofFile(file.key()).is(MediaUse::noContent) || bytes >= mostSystemFiles) return false;
    }
    return true;
}
