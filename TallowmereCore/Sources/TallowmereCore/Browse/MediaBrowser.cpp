/*
 * Turns what walkFolder() comes by into sorted entries, for one folder in list() and for a whole
 * tree in media(). The callback's return value says whether a folder is entered: list() declines
 * each one, media() decides by name and by what it has found so far. What could not be read is
 * collected beside the entries, so that an empty result can be told from an unreadable one.
 */
#include "Browse/MediaBrowser.h"

#include <QFileInfo>

#include "Cards/MediaTypes.h"
#include "Platform/FolderWalk.h"
#include "Support/NameOrder.h"
#include "Support/Paths.h"

namespace {

using Kind = BrowseEntry::Kind;

bool isHidden(const QString& name) {
    return name.startsWith(u'.') || name == QLatin1String("System Volume Information") ||
           name == QLatin1String("$RECYCLE.BIN") || name == QLatin1String("lost+found");
}

// What computers write on each card that they see. Rubbish folders are none of this: they hold what somebody
// has deleted.
bool isSystems(const QString& path) {
    static const QSet<QString> names{".Spotlight-V100", ".fseventsd", ".DS_Store",
                                     "System Volume Information"};
    return names.contains(Paths::name(path));
}

// Folders that their programs, and with them people, treat as one file.
bool isPackage(const QString& name) {
    static const QSet<QString> extensions{"app", "bundle", "fcpbundle", "imovielibrary", "photoslibrary"};
    return extensions.contains(QFileInfo(name).suffix().toLower());
}

BrowseEntry browseEntry(const QString& folder, const FolderEntry& found) {
    BrowseEntry entry;
    entry.path = Paths::child(folder, found.path);
    entry.name = found.name;
    // A pipe or a device is no clip, whatever its name: a player would wait for it for ever.
    if (found.kind != FolderEntry::Kind::other)
        entry.kind = MediaBrowser::kind(found.name, found.kind == FolderEntry::Kind::folder);
    // Size and date keep their defaults here, 0 and none. The kind was judged by the name alone,
    // as for a file.
    if (found.kind == FolderEntry::Kind::unreadable) return entry;
    if (entry.kind != Kind::folder) entry.size = found.size;
    entry.modified = found.modified;
    return entry;
}

int rank(Kind kind) {
    // Raw clips rank with video, so both mix by name. The other kinds follow the order of the
    // FileKind values; reordering those changes what the browser shows.
    return kind == Kind::raw ? int(Kind::video) : int(kind);
}

}  // namespace

BrowseEntry::Kind MediaBrowser::kind(const QString& path, bool isDirectory) {
    return isDirectory ? Kind::folder : MediaTypes::ofFile(path).kind;
}

BrowseListing MediaBrowser::list(const QString& folder, const OnEntry& onEntry) {
    BrowseListing listing;
    walkFolder(folder, [&](const FolderEntry& found) {
        if (onEntry) onEntry();
        // An empty path stands for the listed folder itself. Entries that came before the failure
        // are kept.
        if (found.path.isEmpty())
            listing.unreadable << folder;
        else if (!isHidden(found.name))
            listing.entries << browseEntry(folder, found);
        return false;
    });
    listing.entries = sorted(listing.entries);
    return listing;
}

// Collects clips and pictures as entries and adds up the bytes of all other files that it meets.
// Hidden folders and packages are entered only while there is no entry, and nothing in them
// becomes one: they merely help to tell an empty card from one with other contents.
BrowseListing MediaBrowser::media(const QString& root, qsizetype limit, const OnEntry& onEntry) {
    BrowseListing listing;
    QString lastFolder;            // comes again as unreadable when it cannot be listed
    std::optional<QString> apart;  // a hidden folder or a package that is entered only to see what it holds
    QStringList unreadableApart;
    struct Full {};  // ends the walk: a drive may hold a million frames more
    try {
        walkFolder(root, [&](const FolderEntry& found) {
            if (onEntry) onEntry();
            const QString path = Paths::child(root, found.path);
            const bool isApart = apart && Paths::liesIn(found.path, *apart);
            if (found.kind == FolderEntry::Kind::unreadable) {
                (isApart ? unreadableApart : listing.unreadable) << path;
                // This folder was already handled when it came as a folder. Anything else
                // unreadable goes on below and is judged by its name like a file, so it can even
                // become an entry.
                if (found.path == lastFolder) return false;
            }
            if (found.kind == FolderEntry::Kind::folder) {
                lastFolder = found.path;
                // Ordinary folders are always entered, and so is everything below a folder that is
                // already apart.
                if (isApart || !(isHidden(found.name) || isPackage(found.name))) return true;
                // Once a clip is found, a later ".Trashes" is skipped and its bytes are missing
                // from passedOver. The sum is therefore complete only for a listing without
                // entries.
                if (listing.entries.isEmpty()) apart = found.path;
                return listing.entries.isEmpty();
            }
            BrowseEntry entry = browseEntry(root, found);
            const bool isMedia = entry.isClip() || entry.kind == Kind::image;
            const MediaType type = MediaTypes::ofFile(found.name);
            if (!isMedia || isApart || isHidden(found.name) || type.is(MediaUse::preview)) {
                listing.passedOver += found.size;
                // Inside a folder that is apart, that folder's name decides instead of the file's:
                // a file in ".Spotlight-V100" is the system's, while one in ".Trashes" sets
                // hasOthers unless its type has no content.
                listing.hasOthers = listing.hasOthers || !(type.is(MediaUse::noContent) ||
                                                           isSystems(isApart ? *apart : found.name));
                return false;
            }
            // "A/B/clip.mov" gives "/A/B", and a file directly in the root gives "/".
            entry.group = u'/' + found.path.section(u'/', 0, -2);
            listing.entries << entry;
            // Checked after the entry is added, so even a limit of 0 gives one. The entries are
            // the first that the walk meets, not the first in sorted order.
            if (listing.entries.size() >= limit) throw Full();
            return false;
        });
    } catch (const Full&) {
    }
    // With entries at hand, unreadable places in hidden folders or packages do not matter and are
    // left out.
    if (listing.entries.isEmpty()) listing.unreadable << unreadableApart;
    listing.entries = sorted(listing.entries);
    return listing;
}

bool MediaBrowser::looksLikeCard(const QString& folder) {
    static const QSet<QString> folders{"DCIM",     "PRIVATE", "XDROOT", "CONTENTS",
                                       "CLIPS001", "M4ROOT",  "AVCHD",  "SOUNDDEV"};
    bool found = false;
    walkFolder(folder, [&](const FolderEntry& entry) {
        const QString name = entry.name.toUpper();
        // Compared in capitals, so "private" and "a001.rdm" match as well. Only names count, not
        // whether the entry is a folder, and nothing below is entered.
        found = found || folders.contains(name) || name.endsWith(QLatin1String("_XD")) ||
                name.endsWith(QLatin1String("_M4")) || name.endsWith(QLatin1String(".RDM"));
        return false;
    });
    return found;
}

QList<BrowseEntry> MediaBrowser::sorted(QList<BrowseEntry> entries) {
    const NameOrder names;
    std::stable_sort(entries.begin(), entries.end(), [&](const BrowseEntry& a, const BrowseEntry& b) {
        // An entry without a group counts as one with an empty group, so the results of list() are
        // ordered by kind and name alone. The stable sort leaves entries that compare equal in the
        // order of the walk.
        if (const int order = names.compare(a.group.value_or(QString()), b.group.value_or(QString())))
            return order < 0;
        if (rank(a.kind) != rank(b.kind)) return rank(a.kind) < rank(b.kind);
        return names.compare(a.name, b.name) < 0;
    });
    return entries;
}
