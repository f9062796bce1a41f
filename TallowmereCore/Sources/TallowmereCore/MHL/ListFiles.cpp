#include "MHL/ListFiles.h"

#include <errno.h>

#include <QDir>
#include <QUuid>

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

void ListFiles::write(const HeldFolder& folder, const QString& path, const QByteArray& content,
                      bool replace) {
    const qsizetype nameStart = path.lastIndexOf(u'/') + 1;
    // Of a long name only the beginning, so that the temporary one is not too long.
    const QString temporary = path.left(nameStart) + u'.' + path.mid(nameStart, 60) + u".tmp-"_s +
                              QUuid::createUuid().toString(QUuid::WithoutBraces).left(8);
    const RawIO::File file(folder.createExclusive(temporary));
    try {
        RawIO::writeFully(file.fd(), content.constData(), size_t(content.size()));
        RawIO::fullSync(file.fd());
        folder.putInPlace(temporary, path, replace);
    } catch (const TMError&) {
        folder.removeFile(temporary);
        throw;
    }
    folder.syncFolder(path.left(std::max<qsizetype>(0, nameStart - 1)));
}

void ListFiles::copyMissing(const QString& from, const HeldFolder& to) {
    walkFolder(from, [&](const FolderEntry& entry) {
        if (FileScanner::isSystemName(entry.name) || entry.path == MHLChain::fileName) return false;
        if (entry.kind == FolderEntry::Kind::unreadable)
            throw TMError::io(u"read "_s + from + u'/' + entry.path, EIO);
        if (entry.kind == FolderEntry::Kind::folder) to.makeFolder(entry.path);
        if (entry.kind == FolderEntry::Kind::file && !to.stat(entry.path))
            write(to, entry.path, readFile(from + u'/' + entry.path, SimpleXML::hashListLimit), false);
        return true;
    });
}
