/*
 * Turns the flat file list of a card into clips, and fills clip metadata from camera sidecars.
 * clips() asks groupOf for each file's key, gathers files of equal key into a Group, and has
 * clipOf condense each Group into a ClipRef, with its sidecar looked up in Sidecars and its gaps
 * found by missingNumbers. applySidecar works apart from that: it reads one sidecar and passes its
 * keys and values to SidecarValues, which fills only fields that are still absent. Groups and
 * Sidecars point into the caller's list, so it must stay alive and unchanged while they are in
 * use.
 */
#include "Cards/CinemaFormats.h"

#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>
#include <algorithm>

#include "Cards/SidecarText.h"
#include "Support/JSON.h"
#include "Support/Numbers.h"
#include "Support/ReadFile.h"

namespace {

// Bounds both the span of numbers that missingNumbers accepts and the running total in clips(), so
// that odd names or a damaged card cannot fill the memory with gaps.
constexpr qint64 mostMissing = 999'999;
constexpr qint64 sidecarLimit = 3'999'999;
constexpr qsizetype longestKey = 1000;

// "A001_C001_0101AB_002" is segment 2 of the clip "A001_C001_0101AB".
QString withoutSegment(const QString& stem) {
    // Something must stand before the underscore, so "_002" stays whole, and exactly three digits
    // must follow it, so "DSC_0011" does too.
    static const QRegularExpression segment(u"\\A.+_[0-9]{3}\\z"_s);
    return segment.match(stem).hasMatch() ? stem.chopped(4) : stem;
}

// Finds sidecars by their paths in lower case. The first of several equal ones counts.
class Sidecars {
public:
    explicit Sidecars(const QList<ScannedFile>& files) : files(files) {
        // The index holds positions in the list rather than paths, so that of() can tell which of
        // several candidates came first.
        for (qsizetype i = 0; i < files.size(); ++i) {
            const QString path = files[i].relativePath.toLower();
            if (path.endsWith(u".sidecar") || path.endsWith(u".rmd"))
                if (!places.contains(path)) places.insert(path, i);
        }
    }

    // Tries up to three names in the media file's own folder: for "A001_C001_0101AB_002.R3D" these
    // are the full stem with ".sidecar" or ".rmd", and "A001_C001_0101AB.rmd". The match that
    // stands earliest in the file list wins, whatever the order of the names here; the list's size
    // stands for "not found".
    std::optional<QString> of(const QString& mediaPath) const {
        if (places.isEmpty()) return std::nullopt;
        const QString path = mediaPath.toLower();
        // A file at the card's root has no slash: -1 + 1 gives an empty folder, which fits the
        // relative paths in the index.
        const QString folder = path.left(path.lastIndexOf(u'/') + 1);
        const QString stem = QFileInfo(path).completeBaseName();
        qsizetype first = files.size();
        for (const QString& name : {stem + u".sidecar"_s, stem + u".rmd"_s, withoutSegment(stem) + u".rmd"_s})
            first = std::min(first, places.value(folder + name, files.size()));
        return first < files.size() ? std::optional(files[first].relativePath) : std::nullopt;
    }

private:
    const QList<ScannedFile>& files;
    QHash<QString, qsizetype> places;
};

// Decides how gaps are counted: a lone file has none, redSegments count from 1, and frames count
// from the lowest number present.
enum class Layout { file, redSegments, frames };

struct Group {
    Layout layout;
    QString name;
    // Never empty by the time clipOf sees it, as clips() appends a file right after it creates a
    // group; clipOf relies on this when it takes the first one.
    QList<const ScannedFile*> files;
};

// CinemaDNG: "A001_C002_260301_AB/A001_C002_260301_AB_000001.dng". Any other DNG file is a photo.
bool isFrameOf(const QString& folder, const QString& stem) {
    // Five digits or more make a frame number, so "IMG_0001.dng" remains a photo. The folder only
    // has to begin with the text before the number, so it may carry a longer name.
    static const QRegularExpression frame(u"\\A(.+)_[0-9]{5,}\\z"_s);
    const auto match = frame.match(stem);
    return match.hasMatch() && folder.startsWith(match.captured(1), Qt::CaseInsensitive);
}

// The group that a file belongs to, without its files, and its key; none for a file that is no media.
std::optional<std::pair<QString, Group>> groupOf(const QString& path, const QSet<QString>& mediaExtensions) {
    const QFileInfo file(path);
    // QFileInfo serves only to split text here: the paths are relative to the card, and none of
    // the calls made on it touch the disk.
    const QFileInfo folder(path.section(u'/', 0, -2));
    const QString extension = file.suffix().toLower();
    if (extension == u"r3d") {
        // In an RDC folder all R3D files are one clip that bears the folder's name. Elsewhere the
        // segment number is cut off, so "X_001.R3D" and "X_002.R3D" in one folder meet under "X".
        const bool isClipFolder = folder.suffix().toLower() == u"rdc";
        const QString name =
            isClipFolder ? folder.completeBaseName() : withoutSegment(file.completeBaseName());
        // The folder is part of the key, so that clips of the same name in different folders stay
        // apart.
        return std::pair(u"r3d|"_s + folder.filePath() + u'/' + name, Group{Layout::redSegments, name, {}});
    }
    if (extension == u"ari" || extension == u"arx")
        return std::pair(u"ari|"_s + folder.filePath(), Group{Layout::frames, folder.fileName(), {}});
    if (extension == u"dng" && isFrameOf(folder.fileName(), file.completeBaseName()))
        return std::pair(u"dng|"_s + folder.filePath(), Group{Layout::frames, folder.fileName(), {}});
    // Only here do the caller's extensions count: R3D, ARRIRAW and CinemaDNG frames are taken
    // above whether or not they are listed.
    if (!mediaExtensions.contains(extension)) return std::nullopt;
    return std::pair(u"f|"_s + path, Group{Layout::file, file.completeBaseName(), {}});
}

ClipRef clipOf(const Group& group, const Sidecars& sidecars) {
    ClipRef clip;
    clip.name = group.name;
    clip.modificationDate = group.files.first()->modificationDate;
    QList<QString> paths;
    // The lowest path becomes mediaPath, so the result doesn't depend on the order of the scan.
    // Comparing QStrings would order by UTF-16 units, which differs from UTF-8 for characters
    // beyond the basic plane.
    QByteArray firstBytes;  // in the order of UTF-8 bytes
    for (const ScannedFile* file : group.files) {
        const QByteArray bytes = file->relativePath.toUtf8();
        if (paths.isEmpty() || bytes < firstBytes) {
            firstBytes = bytes;
            clip.mediaPath = file->relativePath;
        }
        clip.size += file->size;
        clip.modificationDate = std::max(clip.modificationDate, file->modificationDate);
        paths.append(file->relativePath);
    }
    clip.sidecarPath = sidecars.of(clip.mediaPath);
    if (paths.size() >= 2) clip.partCount = paths.size();
    if (group.layout != Layout::file) {
        // Runs for a single file as well: a RED clip of which only segment "_003" is left reports
        // 1 and 2 as missing.
        const auto missing = CinemaFormats::missingNumbers(paths, group.layout == Layout::redSegments);
        if (!missing.isEmpty()) clip.missingParts = missing;
    }
    return clip;
}

// Keys are written in lower case and without underscores, the form that offer() gives a sidecar's
// keys before it compares them.
struct SidecarField {
    std::optional<QString> ClipMetadata::*member;
    QList<QLatin1String> keys;  // a key of the sidecar matches when it ends with one of these
    // A key that contains one of these anywhere, its path included, is passed over even though its
    // end matches.
    QList<QLatin1String> excluded;
};

const QList<SidecarField>& sidecarFields() {
    const auto texts = [](auto... texts) { return QList<QLatin1String>{QLatin1String(texts)...}; };
    static const QList<SidecarField> fields{
        {&ClipMetadata::iso, texts("iso", "isovalue", "exposureindex", "ei"), texts("isodate", "list")},
        {&ClipMetadata::whiteBalance,
         texts("whitebalancekelvin", "kelvin", "colortemperature", "whitebalance"),
         {}},
        {&ClipMetadata::shutter, texts("shutterangle", "shutter", "shutterspeed"), {}},
        {&ClipMetadata::lens, texts("lensname", "lensmodel", "lenstype", "lens"),
         texts("lensdistance", "focus", "iris")},
        {&ClipMetadata::model, texts("cameramodel", "cameratype", "cameraname", "model"), {}},
        {&ClipMetadata::serial, texts("cameraserialnumber", "cameraserial", "serialnumber", "serial"), {}},
    };
    return fields;
}

// "5600K" and "5600.0" are 5600; a value without digits, such as "Daylight", stays.
QString kelvin(const QString& value) {
    const auto number = Numbers::leadingReal(value);
    // The bounds keep out numbers that are no colour temperature. Rounding has to come before the
    // digits are joined below, which would turn "5600.0" into "56000".
    if (number && *number >= 1000 && *number < 100'000) return QString::number(qRound(*number));
    QString digits;
    std::ranges::copy_if(value, std::back_inserter(digits), [](QChar c) { return c.isNumber(); });
    return digits.isEmpty() ? value : digits;
}

// Takes the values that a sidecar offers, in their order, for fields that are still absent.
class SidecarValues {
public:
    explicit SidecarValues(ClipMetadata& metadata) : metadata(metadata) {}

    // The first usable value wins, and what metadata held beforehand is never replaced.
    // "Camera_Model" is compared as "cameramodel".
    void offer(const QString& key, const QString& text) {
        const QString normal = key.toLower().remove(u'_');
        for (const SidecarField& field : sidecarFields()) {
            auto& target = metadata.*field.member;
            const auto ends = [&](QLatin1String end) { return normal.endsWith(end); };
            const auto contains = [&](QLatin1String word) { return normal.contains(word); };
            if (target || std::ranges::none_of(field.keys, ends) ||
                std::ranges::any_of(field.excluded, contains))
                continue;
            const QString value = text.trimmed();
            // A blank value leaves the field open for a later key.
            if (value.isEmpty()) continue;
            target = field.member == &ClipMetadata::whiteBalance ? kelvin(value) : value;
            took = true;
        }
    }

    // Joins nested names with points, so {"camera": {"model": "X"}} offers "X" under
    // "camera.model". Arrays and nulls match no branch and are dropped; a key that is too long
    // takes everything beneath it along.
    void offerMembers(const Json& object, const QString& path = {}) {
        for (const auto& [name, value] : object.items()) {
            const QString key = (path.isEmpty() ? path : path + u'.') + QString::fromStdString(name);
            if (key.size() > longestKey) continue;  // no camera's
            if (value.is_object())
                offerMembers(value, key);
            else if (value.is_string())
                offer(key, fromJSON<QString>(value));
            else if (value.is_boolean())
                offer(key, value.get<bool>() ? u"1"_s : u"0"_s);
            else if (value.is_number_float())
                offer(key, QString::number(value.get<double>(), 'g', QLocale::FloatingPointShortest));
            else if (value.is_number())
                offer(key, QString::fromStdString(value.dump()));
        }
    }

    bool tookAny() const { return took; }

private:
    ClipMetadata& metadata;
    bool took = false;
};

// None tells applySidecar to read the content as plain text instead.
std::optional<Json> jsonIn(const QByteArray& content) {
    try {
        return parseJSON(content);
    } catch (const TMError&) {
        return std::nullopt;
    }
}

}  // namespace

QList<ClipRef> CinemaFormats::clips(const QList<ScannedFile>& files, const QSet<QString>& mediaExtensions) {
    QList<Group> groups;  // in the order of their first files
    QHash<QString, qsizetype> places;
    for (const ScannedFile& file : files) {
        if (file.size == 0) continue;
        const auto group = groupOf(file.relativePath, mediaExtensions);
        if (!group) continue;
        const auto& [key, empty] = *group;
        // A key not seen before gets the next free place, which is how the test below recognises a
        // new group.
        const qsizetype place = places.value(key, groups.size());
        if (place == groups.size()) {
            places.insert(key, place);
            groups.append(empty);
        }
        groups[place].files.append(&file);
    }
    const Sidecars sidecars(files);
    QList<ClipRef> clips;
    clips.reserve(groups.size());
    // Counts the numbers listed so far. It is compared before a clip adds its own, so the clip
    // that crosses the limit keeps its full list and only those after it are cut.
    qsizetype missing = 0;
    for (const Group& group : std::as_const(groups)) {
        ClipRef clip = clipOf(group, sidecars);
        if (clip.missingParts) {
            // A damaged card can lack a million frames in each of its folders: later clips name only the
            // first.
            if (missing > mostMissing) clip.missingParts->resize(1);
            missing += clip.missingParts->size();
        }
        clips.append(clip);
    }
    return clips;
}

// The whole name must match, in capitals: "A001_C002_0101AB" gives "A", 1 and 2. Each pattern
// captures letter, first number and second number in this order, and a new one must do the same.
std::optional<ParsedClipName> CinemaFormats::parse(const QString& clipName) {
    static const QRegularExpression patterns[] = {
        // ARRI, RED, Blackmagic RAW, Canon
        QRegularExpression(u"\\A([A-Z])([0-9]{3})C([0-9]{3})_[0-9]{6}_[A-Z0-9]{4}\\z"_s),
        QRegularExpression(u"\\A([A-Z])([0-9]{3})_C([0-9]{3})_[0-9A-Z]{6}\\z"_s),
        QRegularExpression(u"\\A([A-Z])([0-9]{3})_[0-9]{8}_C([0-9]{3})\\z"_s),
        QRegularExpression(u"\\A([A-Z])([0-9]{3})C([0-9]{3})_[0-9]{6}[A-Z0-9]{2}_CANON\\z"_s),
    };
    for (const QRegularExpression& pattern : patterns) {
        const auto match = pattern.match(clipName);
        if (match.hasMatch())
            return ParsedClipName{match.captured(1), match.captured(2).toInt(), match.captured(3).toInt()};
    }
    return std::nullopt;
}

// Indexes the whole list on each call; for many clips, one shared Sidecars as in clips() is
// cheaper.
std::optional<QString> CinemaFormats::sidecar(const QString& mediaPath, const QList<ScannedFile>& files) {
    return Sidecars(files).of(mediaPath);
}

QList<qint64> CinemaFormats::missingNumbers(const QList<QString>& paths, bool startAtOne) {
    std::vector<qint64> numbers;
    for (const QString& path : paths) {
        const QString stem = QFileInfo(path).completeBaseName();
        if (startAtOne && withoutSegment(stem) == stem) continue;  // "DSC_0011.R3D" is no part of anything
        const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
        // Walks back from the end to the last character that is no digit; base() then points at
        // the first digit of the closing number.
        const auto digits = std::find_if_not(stem.rbegin(), stem.rend(), isDigit).base();
        if (const auto number = Numbers::whole(QStringView(digits, stem.end()))) numbers.push_back(*number);
    }
    if (numbers.empty()) return {};
    std::ranges::sort(numbers);
    // Segments count from 1 even if the first ones are gone, but a segment numbered 0 is accepted
    // as the start.
    qint64 expected = startAtOne ? std::min<qint64>(numbers.front(), 1) : numbers.front();
    if (numbers.back() - expected > mostMissing) return {};  // these count something else
    QList<qint64> missing;
    // Frames 3, 5, 5 and 8 give 4, 6 and 7. The numbers must be sorted; a repeated one adds
    // nothing, because expected is already past it.
    for (const qint64 number : numbers) {
        for (; expected < number; ++expected) missing.append(expected);
        expected = number + 1;
    }
    return missing;
}

void CinemaFormats::applySidecar(const QString& path, ClipMetadata& metadata) {
    QByteArray content;
    try {
        content = readFile(path, sidecarLimit);
    } catch (const TMError&) {
        return;
    }
    const bool isBlackmagic = QFileInfo(path).suffix().toLower() == u"sidecar";
    SidecarValues values(metadata);
    // Only a ".sidecar" file is tried as JSON. If that fails it is scanned as text like an RMD
    // file, while valid JSON that is no object yields nothing.
    const auto json = isBlackmagic ? jsonIn(content) : std::nullopt;
    if (!json)
        SidecarText::scan(content,
                          [&](const QString& key, const QString& value) { values.offer(key, value); });
    else if (json->is_object())
        values.offerMembers(*json);
    // A sidecar that filled no field is not named as a source.
    if (values.tookAny()) metadata.sources.append(isBlackmagic ? u"braw-sidecar"_s : u"red-rmd"_s);
}
