/*
 * Recognises a card and lists its clips from the paths and sizes of a scan. Sony's clip folders
 * decide first; without them, the signs of other cameras are tried, and then the share of sounds
 * or photos. The constructor fills the members step by step, and the later steps rely on the
 * earlier ones: readOtherClips() leaves out the clips that readSonyClips() has found and calls the
 * rest guests beside them. clipsOf() sends the files of a stored record through the same
 * recognition.
 */
#include "Planning/CardListing.h"

#include <QFileInfo>
#include <QRegularExpression>

#include "Cards/CinemaFormats.h"
#include "Cards/MediaTypes.h"
#include "Support/IssueCode.h"
#include "Support/Paths.h"
#include "Support/Text.h"

namespace {

// The sidecar has the name of its clip with this at the end: "C0001M01.XML" belongs to
// "C0001.MXF".
const QString sidecarEnd = u"M01.XML"_s;

QString extension(const ScannedFile& file) {
    return QFileInfo(file.relativePath).suffix().toLower();
}

// Only the last suffix goes: "A001C001.0000100.arx" becomes "A001C001.0000100".
QString baseName(const ScannedFile& file) {
    return QFileInfo(file.relativePath).completeBaseName();
}

bool hasFile(const ScanResult& scan, const std::function<bool(const ScannedFile&)>& test) {
    return std::ranges::any_of(scan.files, test);
}

// The test gets the path in lower case, so what it compares with must be in lower case too.
bool hasFolder(const ScanResult& scan, const std::function<bool(const QString&)>& test) {
    return std::ranges::any_of(scan.directories, [&](const QString& path) { return test(path.toLower()); });
}

// "XDROOT/Clip" or "A001C001_XD/Clip" for "xd". A card has several when its camera changed the format, or
// when two cameras have used it.
QStringList clipFolders(const ScanResult& scan, const QString& system) {
    // Compared in lower case but returned as they are on the card.
    QStringList folders;
    for (const QString& folder : scan.directories) {
        const QString path = folder.toLower();
        if (path.endsWith(system + u"root/clip"_s) || path.endsWith(u'_' + system + u"/clip"_s))
            folders << folder;
    }
    return folders;
}

// Where Sony's cameras put the small doubles of the clips in these folders.
bool holdsSonyDoubles(const QString& folder, const QStringList& clipFolders) {
    const QString path = folder.toLower();
    // "Sub" is a name that anybody may give, so it counts only right beside one of the clip
    // folders, as "XDROOT/Sub" is beside "XDROOT/Clip". The folder below PXROOT needs no such
    // neighbour.
    if (Paths::name(path) == u"sub")
        return std::ranges::any_of(clipFolders, [&](const QString& clips) {
            return Paths::parent(clips).toLower() == Paths::parent(path);
        });
    return path == u"pxroot/clip" || path.endsWith(u"/pxroot/clip");
}

// Blackmagic's cameras put them into a folder beside the clips, with the same names. One whose clip is gone
// is all that is left of it.
QSet<QString> doublesBesideClips(const ScanResult& scan) {
    const auto isProxyFolder = [](const QString& folder) {
        return Paths::name(folder).toLower() == u"proxy";
    };
    // Without the extension, since a double may have another one. "Clips/A001.braw" and
    // "Clips/Proxy/A001.mp4" both become "clips/a001", the latter because its folder is taken one
    // level higher.
    const auto nameIn = [](const QString& folder, const ScannedFile& file) {
        return (folder + u'/' + baseName(file)).toLower();
    };
    QSet<QString> doubles, clips;
    if (std::ranges::none_of(scan.directories, isProxyFolder)) return doubles;
    // Empty clips are left out here, so the double of an empty clip is not set aside but listed as
    // a clip of its own.
    for (const ScannedFile& file : scan.files)
        if (file.size > 0 && MediaTypes::ofFile(file.relativePath).is(MediaUse::cardClip))
            clips << nameIn(Paths::parent(file.relativePath), file);
    for (const ScannedFile& file : scan.files) {
        const QString folder = Paths::parent(file.relativePath);
        if (isProxyFolder(folder) && clips.contains(nameIn(Paths::parent(folder), file)))
            doubles << file.relativePath;
    }
    return doubles;
}

// "A001C001.0000100.arx" without its number.
std::optional<QStringView> nameOfFrames(const QString& path) {
    const auto isFrame = [&](const QString& type) { return path.endsWith(type, Qt::CaseInsensitive); };
    if (!isFrame(u".ari"_s) && !isFrame(u".arx"_s) && !isFrame(u".dng"_s)) return std::nullopt;
    // Four characters are the dot and the type; then the digits go, which leaves "A001C001." in
    // the example. The result points into the path and is valid only as long as that is.
    QStringView name = QStringView(path).chopped(4);
    while (!name.isEmpty() && name.back().isDigit()) name.chop(1);
    return name;
}

// The match has to start at the beginning of a folder's name but may end inside one: "dcim" fits
// "dcim/100media" and "x/dcim", not "mydcim".
bool beginsOrHolds(const QString& path, const QString& folder) {
    return path.startsWith(folder) || path.contains(u'/' + folder);
}

}  // namespace

CardListing::CardListing(const ScanResult& scan) {
    const QStringList xdcam = clipFolders(scan, u"xd"_s), xavc = clipFolders(scan, u"m4"_s);
    if (!xdcam.isEmpty() || !xavc.isEmpty()) {
        // A card with both kinds of folders counts as XDCAM, though the clips of both are read.
        family = xdcam.isEmpty() ? CardFamily::sonyXAVCS : CardFamily::sonyXDCAM;
        isFromCamera = true;
        for (const QString& folder : xdcam) readSonyClips(scan, folder, u"mxf"_s);
        for (const QString& folder : xavc) readSonyClips(scan, folder, u"mp4"_s);
        // Empty folders alone prove little. Without a clip, the card's index file has to be there,
        // otherwise the family is only a guess.
        confident = !clips.isEmpty() || hasFile(scan, [](const ScannedFile& file) {
            return file.relativePath.endsWith(u"MEDIAPRO.XML"_s, Qt::CaseInsensitive);
        });
        readSonyFolders(scan);
    } else {
        recogniseCamera(scan);
        // Has to be kept before recogniseContent() runs, which sets `confident` anew for cards
        // that only hold many sounds or photos.
        isFromCamera = confident;
        if (!isFromCamera) recogniseContent(scan);
    }
    // Has to come after Sony's folders were read, because it leaves out the clips that are already
    // known.
    readOtherClips(scan, xdcam + xavc);

    // Sorts by the bytes of the paths in UTF-8. QString compares UTF-16 units, which puts some
    // rare characters in another place. The second number leads back to the clip, so the clips
    // themselves are not moved while sorting.
    QList<std::pair<QByteArray, qsizetype>> order;
    for (const ClipRef& clip : std::as_const(clips)) order.append({clip.mediaPath.toUtf8(), order.size()});
    std::ranges::sort(order);
    QList<ClipRef> sorted;
    for (const auto& [path, place] : std::as_const(order)) sorted << clips[place];
    clips = sorted;
}

QStringList CardListing::clipsOf(const CardRecord& record) {
    QStringList clips;
    for (const ClipTestResult& test : record.clipTests) clips << test.path;
    // When the tests cover as many clips as were counted, they are the list. Otherwise the clips
    // are worked out again from the files, and both lists are joined.
    if (!clips.isEmpty() && clips.size() >= record.clipCount) return clips;
    ScanResult card;
    QSet<QString> folders;
    // Points into the keys of the record, which stay unchanged throughout the loop.
    QStringView series;
    // Relies on the frames of a clip following each other. Of "A001C001.0000100.arx" and its
    // successor, the first sets the series to "A001C001." and the second is skipped for having the
    // same. An empty frame is passed over before that, so the first one with content stands for
    // the clip.
    for (auto file = record.files.begin(); file != record.files.end(); ++file) {
        // Of a clip's many thousand frames, the first tells enough.
        if (const auto name = nameOfFrames(file.key()))
            if (*file == 0 || std::exchange(series, *name) == *name) continue;
        card.files << ScannedFile{.relativePath = file.key(), .size = *file};
        // The record names only files, but recognition also looks at folders, so they are taken
        // from the paths.
        folders << Paths::parent(file.key());
    }
    card.directories = folders.values();
    QSet<QString> all(clips.begin(), clips.end());
    const CardListing listing(card);
    for (const ClipRef& clip : listing.clips) all << clip.mediaPath;
    clips = all.values();
    // A set has no order of its own.
    std::ranges::sort(clips, Text::precedes);
    return clips;
}

// Matches clips and sidecars of one folder in both directions. The first pass collects the
// sidecars, the second makes the clips and reports those without one, and the third reports
// sidecars whose clip is missing. Names are compared in lower case, while the paths that are kept
// stay as they are on the card.
void CardListing::readSonyClips(const ScanResult& scan, const QString& clipFolder, const QString& extension) {
    const QString folder = clipFolder.toLower();
    QList<const ScannedFile*> files;
    QHash<QString, QString> sidecars;  // paths as they are by their lower-case forms
    for (const ScannedFile& file : scan.files) {
        if (Paths::parent(file.relativePath).toLower() != folder) continue;
        files << &file;
        const QString path = file.relativePath.toLower();
        // Where two names differ only in upper and lower case, the first one found is kept.
        if (path.endsWith(sidecarEnd.toLower()) && !sidecars.contains(path))
            sidecars.insert(path, file.relativePath);
    }
    QSet<QString> names;
    for (const ScannedFile* file : std::as_const(files)) {
        // The colons are needed because the parameter of the same name hides the function.
        if (::extension(*file) != extension) continue;
        ClipRef clip{.name = baseName(*file),
                     .mediaPath = file->relativePath,
                     .size = file->size,
                     .modificationDate = file->modificationDate};
        names.insert(clip.name.toLower());
        const auto sidecar = sidecars.constFind((folder + u'/' + clip.name + sidecarEnd).toLower());
        if (sidecar != sidecars.constEnd())
            clip.sidecarPath = *sidecar;
        else
            issues << Issue(Severity::warning, "clip-no-sidecar",
                            text(u"Clip %1 hat keine XML-Datei. Möglicherweise unvollständig aufgenommen."_s,
                                 u"Clip %1 has no XML sidecar. It may be incomplete."_s, clip.name),
                            clip.mediaPath, true);
        clips << clip;
    }
    for (const ScannedFile* file : std::as_const(files)) {
        if (!file->relativePath.endsWith(sidecarEnd, Qt::CaseInsensitive)) continue;
        // "C0001M01" without its last three characters is the clip's name, "C0001".
        const QString clip = baseName(*file).chopped(3);
        if (!names.contains(clip.toLower()))
            issues << Issue(Severity::warning, "sidecar-no-clip",
                            text(u"Zu %1 gibt es Metadaten, aber keine Videodatei."_s,
                                 u"Metadata for %1 exists but no video file."_s, clip),
                            file->relativePath, true);
    }
}

void CardListing::readSonyFolders(const ScanResult& scan) {
    // "A001C4BX_XD" gives the letter "A" and the roll "A001". The first folder of this form
    // decides; clip names may replace both later.
    static const QRegularExpression cardFolder(u"\\A([A-Z])([0-9]{3})C[A-Z0-9]{3}_(?:XD|M4)\\z"_s);
    for (const QString& folder : scan.directories) {
        const auto match = cardFolder.match(Paths::name(folder));
        if (!match.hasMatch()) continue;
        letter = match.captured(1);
        roll = match.captured(1) + match.captured(2);
        return;
    }
}

void CardListing::recogniseCamera(const ScanResult& scan) {
    static const QRegularExpression arriFile(
        u"\\A[A-Z][0-9]{3}C[0-9]{3}_[0-9]{6}_[A-Z0-9]{4}\\.(?:mov|mxf)\\z"_s,
        QRegularExpression::CaseInsensitiveOption);
    QSet<QString> extensions;
    bool hasArriName = false, hasGoProName = false, hasDJIName = false;
    for (const ScannedFile& file : scan.files) {
        const QString type = extension(file);
        const QString name = Paths::name(file.relativePath);
        const auto begins = [&](const QString& start) { return name.startsWith(start, Qt::CaseInsensitive); };
        extensions.insert(type);
        // The type has been noted by now, so raw files still count below. Only the patterns for
        // names are limited to these three.
        if (type != u"mov" && type != u"mxf" && type != u"mp4") continue;
        hasArriName = hasArriName || arriFile.match(name).hasMatch();
        hasGoProName = hasGoProName || (type == u"mp4" && (begins(u"GX"_s) || begins(u"GH"_s)));
        hasDJIName = hasDJIName || (type != u"mxf" && begins(u"DJI_"_s));
    }
    const auto isCanon = [](const QString& path) { return beginsOrHolds(path, u"contents/clips"_s); };
    const auto isGoPro = [](const QString& path) {
        return path.endsWith(u"gopro") && path.contains(u"dcim");
    };

    // The first sign that fits decides, so the order is a ranking: a card with R3D files stays RED
    // even if a clip named "DJI_0001.MP4" lies on it.
    if (extensions.contains(u"r3d"_s)) {
        family = CardFamily::red;
    } else if (extensions.contains(u"braw"_s)) {
        family = CardFamily::braw;
    } else if (extensions.contains(u"ari"_s) || extensions.contains(u"arx"_s) || hasArriName) {
        family = CardFamily::arri;
    } else if (hasFolder(scan, isCanon) || extensions.contains(u"crm"_s)) {
        family = CardFamily::canon;
    } else if (hasFolder(scan, isGoPro) || hasGoProName) {
        family = CardFamily::gopro;
        device = u"GoPro"_s;
    } else if (hasDJIName) {
        family = CardFamily::dji;
        device = u"DJI"_s;
    }
    confident = family != CardFamily::unknown;
}

void CardListing::recogniseContent(const ScanResult& scan) {
    qsizetype all = 0, sounds = 0, photos = 0;
    for (const ScannedFile& file : scan.files) {
        const MediaType type = MediaTypes::ofFile(file.relativePath);
        // Empty files and those without content don't count in the total either, so they cannot
        // push the share of sounds or photos below the limit.
        if (file.size == 0 || type.is(MediaUse::noContent)) continue;
        ++all;
        sounds += type.is(MediaUse::cardSound);
        photos += type.is(MediaUse::cardPhoto);
    }
    // Of ten files, six are enough and five are not. The test for more than zero is needed for an
    // empty card, where 0 >= 0 would hold.
    const auto isMost = [&](qsizetype count) { return count > 0 && double(count) >= double(all) * 0.6; };
    // Many photos alone make no photo card: without a DCIM folder, the family stays unknown.
    if (isMost(sounds))
        family = CardFamily::sound;
    else if (isMost(photos) &&
             hasFolder(scan, [](const QString& path) { return beginsOrHolds(path, u"dcim"_s); }))
        family = CardFamily::photo;
    confident = family != CardFamily::unknown;
}

// All clips that Sony's folders do not hold: also those of a drone, or in a folder that somebody has made.
void CardListing::readOtherClips(const ScanResult& scan, const QStringList& sonyFolders) {
    static const QSet<QString> media = MediaTypes::extensions(MediaUse::cardClip);
    QSet<QString> known;
    for (const ClipRef& clip : std::as_const(clips)) known << clip.mediaPath;
    doubles = doublesBesideClips(scan);
    // Only when Sony's clips were found. Otherwise the small doubles may be all that is left, and
    // they are listed as clips.
    if (!known.isEmpty())
        for (const ScannedFile& file : scan.files)
            if (holdsSonyDoubles(Paths::parent(file.relativePath), sonyFolders)) doubles << file.relativePath;
    QList<ScannedFile> others = scan.files;
    // Removed before the search, so that no clip is listed twice and no double passes for a
    // recording.
    if (!known.isEmpty() || !doubles.isEmpty())
        others.removeIf([&](const ScannedFile& file) {
            return known.contains(file.relativePath) || doubles.contains(file.relativePath);
        });
    const QList<ClipRef> found = CinemaFormats::clips(others, media);
    clips += found;
    for (const ClipRef& clip : found) {
        // Beside Sony's clips, anything else came from elsewhere. On a card without them, these
        // clips are the card's own.
        if (!known.isEmpty()) guests << clip.mediaPath;
        if (!clip.missingParts || clip.missingParts->isEmpty()) continue;
        constexpr qsizetype mostNamed = 8;
        QStringList parts;
        // At most eight parts are named: with ten missing, eight numbers and "…" follow. The
        // smaller of the two counts keeps first() within the list.
        for (const qint64 part : clip.missingParts->first(std::min(clip.missingParts->size(), mostNamed)))
            parts << QString::number(part);
        const QString list =
            parts.join(u", "_s) + (clip.missingParts->size() > mostNamed ? u" …"_s : QString());
        issues << Issue(
            Severity::warning, "clip-parts-missing",
            text(
                u"Clip %1 ist unvollständig: Teile %2 fehlen oder sind leer. Auf der Kamera prüfen, bevor die Karte formatiert wird."_s,
                u"Clip %1 is incomplete: parts %2 are missing or empty. Check in the camera before the card is formatted."_s,
                clip.name, list),
            clip.mediaPath, true);
    }
}
