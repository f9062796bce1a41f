/*
 * Answers the requests of phones that look through cards and drives: roots, folder listings, clip
 * details, stills and whole files. A request names a root by its id and a path below it; resolve()
 * turns both into a Found, which the other routes build on. Disk work goes through
 * DriveAccess::ask, with lambdas that hold copies of what they need because they may outlast the
 * request. File content is not loaded by file(): its response carries the file and a byte range
 * instead.
 */
#include "TallowmereRemote/BrowseRoutes.h"

#include <errno.h>

#include "Cards/MediaTypes.h"
#include "Files/HeldFolder.h"
#include "Platform/FolderWalk.h"
#include "Support/NameOrder.h"
#include "Support/Numbers.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"

namespace {

constexpr qint64 maxImageBytes = 100'000'000;

QString extensionOf(const QString& path) {
    const QString name = Paths::name(path);
    const qsizetype dot = name.lastIndexOf(u'.');
    // A dot at the start makes no extension: ".mov" gives an empty one, "A001.MOV" gives "mov".
    return dot > 0 ? name.mid(dot + 1).toLower() : QString();
}

MediaType typeOf(const QString& path) {
    return MediaTypes::of(extensionOf(path));
}

// The phone learns the id, name and kind of a root, but not where it is mounted. It sends the id
// back, and resolve() looks up the path.
RemoteBrowseRootDTO withoutPath(const RemoteBrowseRoot& root) {
    return {root.id, root.name, root.kind};
}

// Folders first, then by name. Throws RemoteError.
QList<RemoteEntry> list(const SafePath::Place& place) {
    QList<RemoteEntry> entries;
    bool isComplete = true;
    try {
        const HeldFolder folder(HeldFolder(place.root), place.relative);
        walkFolder(folder.heldPath(), [&](const FolderEntry& found) {
            // An entry without a path makes the listing incomplete. The whole request is then
            // rejected below, so that a phone does not take a partial folder for a full one.
            if (found.path.isEmpty()) isComplete = false;
            if (found.path.isEmpty() || found.kind == FolderEntry::Kind::link ||
                SafePath::isHidden(found.name))
                return false;
            const bool isDirectory = found.kind == FolderEntry::Kind::folder;
            const bool isFile = found.kind == FolderEntry::Kind::file;
            // A folder gets an empty type, so that one named "A001.mov" is not classed by its
            // extension.
            const MediaType type = isDirectory ? MediaType() : typeOf(found.name);
            // The path is relative to the root, in the form that the phone sends back as "path" to
            // open the entry.
            entries << RemoteEntry{
                .name = found.name,
                .path = place.relative.isEmpty() ? found.name : place.relative + u'/' + found.name,
                .isDirectory = isDirectory,
                .size = isFile ? std::optional(qint64(found.size)) : std::nullopt,
                .modified = isFile || isDirectory ? std::optional(found.modified) : std::nullopt,
                .isClip = type.is(MediaUse::phoneClip),
                .isPlayable = type.is(MediaUse::phonePlays),
            };
            return false;
        });
    } catch (const TMError& error) {
        // A folder that is gone, or is no folder, counts as not found. Other errors leave the
        // listing incomplete and end in the rejection below.
        if (error.errorNumber() == ENOENT || error.errorNumber() == ENOTDIR)
            throw RemoteError::notFound(RL(u"Ordner nicht gefunden."_s, u"Folder not found."_s));
        isComplete = false;
    }
    if (!isComplete)
        throw RemoteError::rejected(RL(u"Ordner kann nicht gelesen werden."_s, u"Folder cannot be read."_s));
    const NameOrder order;
    std::stable_sort(entries.begin(), entries.end(), [&](const RemoteEntry& a, const RemoteEntry& b) {
        return a.isDirectory != b.isDirectory ? a.isDirectory : order.compare(a.name, b.name) < 0;
    });
    return entries;
}

// The type comes from the first bytes, not from a file name: a PNG signature gives image/png, and
// the rest goes out as JPEG.
HTTPResponse image(const QByteArray& bytes) {
    return {200,
            {{u"Content-Type"_s, bytes.startsWith("\x89PNG") ? u"image/png"_s : u"image/jpeg"_s},
             {u"Cache-Control"_s, u"private, max-age=300"_s}},
            bytes};
}

// Quotes would end the name early, and a line break would begin another header.
QString headerName(QString name) {
    return name.removeIf([](QChar c) { return c == u'"' || c.category() == QChar::Other_Control; });
}

}  // namespace

// The extension may be in any case. An unknown one gives application/octet-stream, which browsers
// offer as a download instead of showing it.
QString BrowseRoutes::mimeType(const QString& extension) {
    static const QMap<QString, QString> types{
        {u"mp4"_s, u"video/mp4"_s},
        {u"m4v"_s, u"video/mp4"_s},
        {u"mov"_s, u"video/quicktime"_s},
        {u"jpg"_s, u"image/jpeg"_s},
        {u"jpeg"_s, u"image/jpeg"_s},
        {u"png"_s, u"image/png"_s},
        {u"heic"_s, u"image/heic"_s},
        {u"heif"_s, u"image/heic"_s},
        {u"wav"_s, u"audio/wav"_s},
        {u"bwf"_s, u"audio/wav"_s},
        {u"xml"_s, u"text/xml; charset=utf-8"_s},
        {u"mhl"_s, u"text/xml; charset=utf-8"_s},
        {u"txt"_s, u"text/plain; charset=utf-8"_s},
        {u"log"_s, u"text/plain; charset=utf-8"_s},
        {u"pdf"_s, u"application/pdf"_s},
    };
    return types.value(extension.toLower(), u"application/octet-stream"_s);
}

HTTPResponse BrowseRoutes::roots() const {
    QList<RemoteBrowseRootDTO> roots;
    for (const RemoteBrowseRoot& root : backend->browseRoots()) roots << withoutPath(root);
    return HTTPResponse::json(roots);
}

// The id is looked up among the roots of this moment, so one that was unplugged since the last
// listing gives "not found". A missing "path" becomes an empty string, while a missing "root" is
// an error. The path is resolved on the drive's own probe, since that may have to touch the disk.
BrowseRoutes::Found BrowseRoutes::resolve(const HTTPRequest& request) const {
    const auto id = request.queryItem(u"root"_s);
    if (!id) throw RemoteError::invalid(u"root fehlt."_s);
    const auto roots = backend->browseRoots();
    const auto root =
        std::find_if(roots.begin(), roots.end(), [&](const auto& root) { return root.id == *id; });
    if (root == roots.end())
        throw RemoteError::notFound(RL(u"Karte oder Platte ist nicht mehr angesteckt."_s,
                                       u"Card or drive is no longer connected."_s));
    const QString relative = request.query.value(u"path"_s);
    const auto place =
        drives->ask(root->path, [path = root->path, relative] { return SafePath::resolve(path, relative); });
    if (!place) throw RemoteError::invalid(RL(u"Ungültiger Pfad."_s, u"Invalid path."_s));
    return {*root, *place};
}

HTTPResponse BrowseRoutes::browse(const HTTPRequest& request, qsizetype maxListing) const {
    const Found found = resolve(request);
    QList<RemoteEntry> entries = drives->ask(found.root.path, [place = found.place] { return list(place); });
    // Cut only after sorting, so the phone gets the first entries in order, folders before files.
    // With 2500 entries and a limit of 2000, the last 500 are dropped and truncated is set.
    const bool truncated = entries.size() > maxListing;
    if (truncated) entries.resize(maxListing);
    return HTTPResponse::json(
        RemoteListing{withoutPath(found.root), found.place.relative, std::move(entries), truncated});
}

RemoteFile BrowseRoutes::findFile(const Found& found) const {
    const auto file = drives->ask(found.root.path, [place = found.place] { return RemoteFile::find(place); });
    if (!file) throw RemoteError::notFound(RL(u"Datei nicht gefunden."_s, u"File not found."_s));
    return *file;
}

HTTPResponse BrowseRoutes::clip(const HTTPRequest& request) const {
    const Found found = resolve(request);
    const RemoteFile file = findFile(found);
    const MediaType type = typeOf(file.place.relative);
    // Metadata is asked for under a name of its own, "clips on " and the path, apart from the
    // lookups that use the plain path. The lambda holds its own shared pointer to the backend,
    // which keeps that alive if the work is left behind.
    return HTTPResponse::json(RemoteClipInfo{
        .name = Paths::name(file.place.relative),
        .path = file.place.relative,
        .size = file.size,
        .modified = file.modified,
        .isPlayable = type.is(MediaUse::phonePlays),
        .hasStill = type.is(MediaUse::phoneClip) || type.is(MediaUse::phonePhoto),
        .metadata = drives->ask(
            u"clips on "_s + found.root.path,
            [backend = backend, path = file.place.path()] { return backend->clipMetadata(path); }),
    });
}

// The backend is asked for a still first. If it has none, a photo is sent as the file itself,
// while other types end in "not found".
HTTPResponse BrowseRoutes::still(const HTTPRequest& request) const {
    const Found found = resolve(request);
    const auto size = Numbers::whole(request.query.value(u"size"_s));
    // A size of 20 becomes 64 and one of 5000 becomes 1920. A missing or unreadable number gives
    // 480.
    const int maxPixel = size ? int(std::clamp<qint64>(*size, 64, 1920)) : 480;
    const QString path = found.place.path();
    const RemoteError none = RemoteError::notFound(u"Kein Standbild."_s);
    if (!drives->ask(found.root.path, [place = found.place] { return RemoteFile::find(place); })) throw none;
    const auto still = drives->ask(u"clips on "_s + found.root.path, [backend = backend, path, maxPixel] {
        return backend->still(path, maxPixel);
    });
    if (still) return image(*still);
    if (!typeOf(path).is(MediaUse::phonePhoto)) throw none;
    try {
        // This fallback ignores maxPixel: the file goes out as it is, with maxImageBytes as the
        // limit for reading it.
        return image(drives->ask(found.root.path, [path] { return readFile(path, maxImageBytes); }));
    } catch (const TMError&) {
        throw none;
    }
}

HTTPResponse BrowseRoutes::file(const HTTPRequest& request) const {
    const RemoteFile file = findFile(resolve(request));
    const QString type = mimeType(extensionOf(file.place.relative));
    HTTPResponse response{200,
                          {{u"Content-Type"_s, type},
                           {u"Accept-Ranges"_s, u"bytes"_s},
                           {u"Cache-Control"_s, u"private, max-age=60"_s}},
                          QByteArray()};
    // A browser shows XML as a page, and a script in it could steer the application with the phone's cookie.
    if (type.startsWith("text/xml"_L1))
        response.headers << HTTPResponse::Header{u"Content-Security-Policy"_s, u"sandbox"_s};
    if (request.query.value(u"download"_s) == "1"_L1)
        response.headers << HTTPResponse::Header{
            u"Content-Disposition"_s,
            u"attachment; filename=\"%1\""_s.arg(headerName(Paths::name(file.place.relative)))};
    // Has to come before the range: an empty file has no last byte, and the range would run from 0
    // to -1. It is answered with 200 and an empty body, even if a range was asked for.
    if (file.size == 0) return response;

    ByteRange range{0, file.size - 1};
    if (const auto header = request.header(u"range"_s)) {
        const auto wanted = ByteRange::parse(*header, file.size);
        if (!wanted) return {416, {{u"Content-Range"_s, u"bytes */%1"_s.arg(file.size)}}, QByteArray()};
        range = *wanted;
        response.status = 206;
        // Both ends are included: "bytes=500-" on a file of 1000 bytes gives "bytes 500-999/1000",
        // and a body of 500 bytes.
        response.headers << HTTPResponse::Header{
            u"Content-Range"_s, u"bytes %1-%2/%3"_s.arg(range.lower).arg(range.upper).arg(file.size)};
    }
    response.body = HTTPResponse::FileBody{file, range};
    return response;
}
