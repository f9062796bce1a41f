/*
 * Walks a volume and picks out what a camera has recorded, for two purposes: one gathers the clips
 * themselves within a budget of entries, the other writes short lines about the top folders and
 * their clips, which nameAtTop() can take apart again. Both first list the top through topOf() and
 * then decide folder by folder whether to go deeper. Which names count as clips is handed in as a
 * function, since that depends on the kind of drive. Both run through a probe that is kept between
 * calls and asked by volume, with a limit on the wait.
 */
#include "Planning/CameraClips.h"

#include <QFileInfo>
#include <QRegularExpression>

#include "Cards/CinemaFormats.h"
#include "Cards/MediaTypes.h"
#include "MHL/MHLLocation.h"
#include "MHL/OwnCopies.h"
#include "Planning/ClipNames.h"
#include "Planning/QuickCardCheck.h"
#include "Platform/FolderWalk.h"
#include "Platform/Subfolders.h"
#include "Support/TimedProbe.h"

namespace {

using Kind = FolderEntry::Kind;

constexpr int mostEntries = 400;  // below the top, besides our copies

// Cinema cameras name a folder at the top for the reel: "A001R1AB", "A001_0301AB.RDM", "A001C4BX_XD".
bool isReel(const QString& folder) {
    // Bound to both ends and to capitals: "A001R1AB copy" and "a001r1ab" are no reels.
    static const QRegularExpression reel(
        u"\\A[A-Z][0-9]{3}(?:R[A-Z0-9]{3}|_[0-9]{4}[A-Z0-9]{2}\\.RDM|C[A-Z0-9]{3}_(?:XD|M4))\\z"_s);
    return reel.match(folder).hasMatch();
}

// What Avid's programs keep for themselves has the form of a camera's files.
bool isSkipped(const QString& folder, const QString& volume) {
    return Subfolders::isSystems(folder, volume) || folder == volume + u"/Avid MediaFiles"_s ||
           OwnCopies::isHandover(folder);
}

// The walker gives paths below the folder it was started in. The prefix makes them relative to the
// volume, so it has to be empty or end in a slash.
ScannedFile fileOf(const FolderEntry& entry, const QString& folder) {
    return {folder + entry.path, entry.size, entry.modified, entry.created, entry.inode};
}

struct Top {
    QList<ScannedFile> clips;
    QStringList folders;
};

using IsClip = bool (*)(const QString& path);

// What a simple recorder may have recorded has the form of somebody's music.
bool isAnyClip(const QString& path) {
    return MediaTypes::ofFile(path).is(MediaUse::cardClip);
}

// Returning false for each entry keeps the walk at the top. An entry without a path makes the
// whole result absent, so that a volume that could not be read is not taken for an empty one.
std::optional<Top> topOf(const QString& volume, IsClip isClip) {
    Top top;
    bool isRead = true;
    walkFolder(volume, [&](const FolderEntry& entry) {
        isRead &= !entry.path.isEmpty();
        if (entry.name.startsWith(u'.')) return false;
        if (entry.kind == Kind::folder) top.folders << entry.name;
        if (entry.kind == Kind::file && isClip(entry.name)) top.clips << fileOf(entry, {});
        return false;
    });
    return isRead ? std::optional(top) : std::nullopt;
}

// Where copies of ours lie, cameras don't record.
bool holdsCopies(const QString& folder) {
    return OwnCopies::isListed(MHLLocation::folder(folder)) || OwnCopies::areOn(folder);
}

std::optional<QList<ScannedFile>> search(const QString& volume, const QSet<QString>& own, IsClip isClip) {
    auto top = topOf(volume, isClip);
    if (!top) return std::nullopt;
    // Puts the folders that look like a camera's first, so that the budget is spent on them before
    // anything else. Within both groups, the order stays as it was.
    std::ranges::stable_partition(top->folders,
                                  [](const QString& name) { return isCardMarker(name) || isReel(name); });
    QList<ScannedFile> clips = top->clips;
    int left = mostEntries;
    for (const QString& name : std::as_const(top->folders)) {
        const QString folder = volume + u'/' + name;
        if (left <= 0) break;
        if (own.contains(name) || isSkipped(folder, volume)) continue;
        QList<ScannedFile> found;
        int seen = 0;
        walkFolder(folder, [&](const FolderEntry& entry) {
            // Hidden entries cost nothing. Once the budget is used up, entries are still counted
            // but no longer looked at or entered. With 250 left, a folder that shows 1000 entries
            // leaves -750, which ends the loop above.
            if (entry.name.startsWith(u'.') || ++seen > left) return false;
            if (entry.kind == Kind::file && isClip(name + u'/' + entry.path))
                found << fileOf(entry, name + u'/');
            return entry.kind == Kind::folder && !OwnCopies::isHandover(folder + u'/' + entry.path);
        });
        // Asked only once clips were found. A folder with our copies gives no clips and takes
        // nothing from the budget.
        if (!found.isEmpty() && holdsCopies(folder)) continue;
        clips << found;
        left -= seen;
    }
    return clips;
}

}  // namespace

// Goes by the name alone, so the file need not exist. A photo's name is handed to CinemaFormats as
// a list of one file with a made-up size, and counts if a clip comes of it.
bool CameraClips::isOne(const QString& path) {
    const QFileInfo file(path);
    const MediaType type = MediaTypes::of(file.suffix());
    // Photos are none, but the frames of a clip are.
    if (type.is(MediaUse::cardPhoto))
        return !CinemaFormats::clips({{.relativePath = path, .size = 1}}, {}).isEmpty();
    // These two count whatever they are called; other clips need a camera's number in their names.
    if (type.kind == FileKind::raw || file.suffix().toLower() == u"mxf") return true;
    return type.is(MediaUse::cardSign) && ClipNames::isNumbered(file.completeBaseName());
}

// Exported films end in a date, a size or a version, which look like a camera's numbers.
bool CameraClips::isOnlyFromCameras(const QString& path) {
    // Raw files pass without a look at the name. MXF files do not, since editing programs write
    // them too.
    return isOne(path) && (MediaTypes::ofFile(path).kind == FileKind::raw ||
                           ClipNames::isCameras(QFileInfo(path).completeBaseName()));
}

std::optional<QList<ScannedFile>> CameraClips::find(const QString& volume, const QSet<QString>& own,
                                                    std::chrono::duration<double> limit, bool isInReader) {
    static TimedProbe<QList<ScannedFile>> probe(memoryOfSilence);
    // The search gets copies of its arguments, so it does not depend on the caller's variables
    // when the wait ends before it does.
    return probe.ask(volumeKey(volume), limit,
                     [=] { return search(volume, own, isInReader ? isAnyClip : isOne); });
}

std::optional<QStringList> CameraClips::atTop(const QString& volume, const QSet<QString>& own,
                                              std::chrono::duration<double> limit, bool takesBackups) {
    static TimedProbe<QStringList> probe(memoryOfSilence);
    return probe.ask(volumeKey(volume), limit, [=]() -> std::optional<QStringList> {
        const auto top = topOf(volume, takesBackups ? isOnlyFromCameras : isOne);
        if (!top) return std::nullopt;
        QStringList lines;
        QList<ScannedFile> files = top->clips;
        for (const QString& name : top->folders) {
            const QString folder = volume + u'/' + name;
            // A marker folder is listed in any case. A reel's name also survives on a copy, so a
            // reel is first checked for copies of ours.
            if (own.contains(name) || !(isCardMarker(name) || (isReel(name) && !holdsCopies(folder))))
                continue;
            lines << name;
            // Elsewhere the folder's name is enough, which saves the walk through its contents.
            if (!takesBackups) continue;
            walkFolder(folder, [&](const FolderEntry& entry) {
                if (entry.name.startsWith(u'.')) return false;
                // Takes files of every type, because CinemaFormats sorts out below which of them
                // make up clips.
                if (entry.kind == Kind::file) files << fileOf(entry, name + u'/');
                return entry.kind == Kind::folder;
            });
        }
        // One line for each clip, and not for its hundred thousand frames. People keep films of their own in
        // such folders, and whoever rates a photo changes its size.
        static const QSet<QString> footage =
            MediaTypes::extensions(MediaUse::cardClip) + MediaTypes::extensions(MediaUse::cardPhoto);
        for (const ClipRef& clip : CinemaFormats::clips(files, footage)) {
            const bool isClip = isOne(clip.mediaPath);
            const bool isPhoto = !isClip && MediaTypes::ofFile(clip.mediaPath).is(MediaUse::cardPhoto);
            // A photo is written with 0 in place of its size, so its line stays the same when the
            // size changes. Films and photos without a number are left out.
            if (isClip || (isPhoto && ClipNames::isNumbered(clip.name)))
                lines << u"%1 %2"_s.arg(QString::number(isClip ? clip.size : 0), clip.mediaPath);
        }
        return lines;
    });
}

QString CameraClips::nameAtTop(const QString& line) {
    // "4100 DCIM/100MEDIA/DJI_0001.MP4" has its space at 4, so the text from 5 on is cut at the
    // first slash and gives "DCIM". A line that is only a folder has no space: indexOf() gives -1,
    // and the whole line is used from 0.
    return line.mid(line.indexOf(u' ') + 1).section(u'/', 0, 0);  // no camera's folder has a space
}
