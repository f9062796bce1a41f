/*
 * Sorts what a single walk over a folder finds into the lists of a ScanResult. Each entry is
 * judged by its name first and by its kind after that, and the answer given back to walkFolder
 * tells whether the walk goes into a folder. Nothing is thrown away silently except the excluded
 * directories.
 */
#include "Scan/FileScanner.h"

#include <QDir>

#include "Platform/FolderWalk.h"

namespace {

// The rubbish folder that a Linux desktop makes on a drive: ".Trash-" and the user's number.
bool isTrashFolder(const QString& name) {
    const QLatin1String prefix(".Trash-");
    // The size is compared because all_of is true for an empty rest: ".Trash-1000" matches,
    // ".Trash-" and ".Trash-old" do not.
    return name.startsWith(prefix) && name.size() > prefix.size() &&
           std::all_of(name.begin() + prefix.size(), name.end(),
                       [](QChar c) { return c >= u'0' && c <= u'9'; });
}

}  // namespace

const QSet<QString>& FileScanner::systemNames() {
    static const QSet<QString> names{
        u".DS_Store"_s, u".Spotlight-V100"_s, u".fseventsd"_s,
        u".Trashes"_s,  u".TemporaryItems"_s, u"lost+found"_s,
    };
    return names;
}

bool FileScanner::isSystemName(const QString& name) {
    return systemNames().contains(name) || name.startsWith(QLatin1String("._")) ||
           name.endsWith(QLatin1String(".tmpart")) || isTrashFolder(name);
}

ScanResult FileScanner::scan(const QString& folder, const std::function<void()>& onEntry) const {
    ScanResult result;
    // An empty name stays empty. Made absolute, it would become the current directory, and that
    // would be listed instead.
    result.root = folder.isEmpty() ? folder : QDir::cleanPath(QDir::current().absoluteFilePath(folder));
    walkFolder(result.root, [&](const FolderEntry& entry) {
        if (onEntry) onEntry();
        if (isSystemName(entry.name) || extraIgnoredNames.contains(entry.name)) {
            result.skipped << entry.path;
            return false;
        }
        switch (entry.kind) {
            case FolderEntry::Kind::file:
                result.files << ScannedFile{entry.path, entry.size, entry.modified, entry.created,
                                            entry.inode};
                break;
            case FolderEntry::Kind::folder:
                // Only folders are excluded by these names; a file called "ascmhl" is listed like
                // the others.
                if (excludedDirectoryNames.contains(entry.name)) return false;
                result.directories << entry.path;
                break;
            case FolderEntry::Kind::link:
                result.symlinks << entry.path;
                break;
            case FolderEntry::Kind::other:
                result.skipped << entry.path;
                break;
            case FolderEntry::Kind::unreadable:
                result.unreadable << (entry.path.isEmpty() ? u"."_s : entry.path);
                break;
        }
        return true;
    });
    return result;
}
