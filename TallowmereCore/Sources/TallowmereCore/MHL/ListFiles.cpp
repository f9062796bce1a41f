#include "MHL/ListFiles.h"

#include <errno.h>

#include <QDir>

#include "Files/WholeFile.h"
#include "MHL/MHLChain.h"
#include "MHL/MHLLocation.h"
#include "Platform/FolderWalk.h"
#include "Scan/FileScanner.h"
#include "Support/ReadFile.h"
#include "Support/SimpleXML.h"

HeldFolder ListFiles::open(const QString& folder) {
    const QString path = QDir().absoluteFilePath(folder);
    const QString anchor = MHLLocation::anchor(path);
    const QString relative = QDir(anchor).relativeFilePath(path);
    const HeldFolder place(anchor);
    place.makeFolder(relative);
    return HeldFolder(place, relative);
}

void ListFiles::copyMissing(const QString& from, const HeldFolder& to) {
    walkFolder(from, [&](const FolderEntry& entry) {
        if (FileScanner::isSystemName(entry.name) || entry.path == MHLChain::fileName) return false;
        if (entry.kind == FolderEntry::Kind::unreadable)
            throw TMError::io(u"read "_s + from + u'/' + entry.path, EIO);
        if (entry.kind == FolderEntry::Kind::folder) to.makeFolder(entry.path);
        if (entry.kind == FolderEntry::Kind::file && !to.stat(entry.path))
            WholeFile::save(to, entry.path, readFile(from + u'/' + entry.path, SimpleXML::hashListLimit),
                            false);
        return true;
    });
}
