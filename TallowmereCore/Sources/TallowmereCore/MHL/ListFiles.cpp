/*
 * Opens, fills and tidies the folders that hash lists lie in. open() gives a held folder, which
 * copyMissing() fills from another place without replacing what is there, and in which setAside()
 * renames lists that no longer count. The chain file is skipped while copying, so the caller has
 * to write it afterwards.
 */
#include "MHL/ListFiles.h"

#include <QDir>

#include "Files/AppLog.h"
#include "Files/SetAside.h"
#include "Files/WholeFile.h"
#include "MHL/MHLChain.h"
#include "MHL/MHLLocation.h"
#include "Platform/FolderWalk.h"
#include "Scan/FileScanner.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"
#include "Support/SimpleXML.h"

HeldFolder ListFiles::open(const QString& folder) {
    const QString path = QDir().absoluteFilePath(folder);
    const QString anchor = MHLLocation::anchor(path);
    const QString relative = QDir(anchor).relativeFilePath(path);
    // The anchor is opened as it is. Only the part below it is made when missing.
    const HeldFolder place(anchor);
    place.makeFolder(relative);
    return HeldFolder(place, relative);
}

QStringList ListFiles::copyMissing(const QString& from, const HeldFolder& to) {
    QStringList leftOut;
    walkFolder(from, [&](const FolderEntry& entry) {
        if (FileScanner::isSystemName(entry.name) || entry.path == MHLChain::fileName) return false;
        if (SetAside::isName(entry.name) || entry.path == Paths::name(SetAside::folder)) return false;
        if (entry.kind == FolderEntry::Kind::unreadable) leftOut << entry.path;
        if (entry.kind == FolderEntry::Kind::folder) to.makeFolder(entry.path);
        if (entry.kind != FolderEntry::Kind::file || to.stat(entry.path)) return true;
        // A list that was set aside here must not come back under its old name.
        if (to.stat(SetAside::nameOf(entry.path))) return true;
        QByteArray content;
        try {
            content = readFile(from + u'/' + entry.path, SimpleXML::hashListLimit);
        } catch (const TMError& error) {
            AppLog::write(u"hash list not copied: "_s + error.description());
            // One list that cannot be read does not stop the others, but the caller learns of it.
            // An error while saving is not caught and ends the copying.
            leftOut << entry.path;
            return true;
        }
        WholeFile::save(to, entry.path, content, false);
        return true;
    });
    return leftOut;
}

void ListFiles::setAside(const HeldFolder& folder, const QStringList& lists) {
    if (lists.isEmpty()) return;
    for (const QString& list : lists) folder.putInPlace(list, SetAside::nameOf(list), true);
    // One sync after the loop covers all the lists moved.
    folder.syncFolder({});
}
