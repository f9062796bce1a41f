/*
 * Checks a relative path piece by piece from the root down and builds the clean place as it goes;
 * one refused piece ends the whole path.
 */
#include "TallowmereRemote/SafePath.h"

#include <QFileInfo>

#include "Files/RawIO.h"
#include "Platform/FolderWalk.h"
#include "Scan/FileScanner.h"
#include "Support/Paths.h"

bool SafePath::isHidden(const QString& name) {
    return FileScanner::isSystemName(name) || name == ".DocumentRevisions-V100"_L1;
}

QString SafePath::Place::path() const {
    return Paths::child(root, relative);
}

std::optional<SafePath::Place> SafePath::resolve(const QString& root, const QString& relative) {
    const QString base = QFileInfo(root).canonicalFilePath();
    Place place{base.isEmpty() ? root : base, {}};  // empty when it is gone
    // Skipping empty parts turns "/a//b/" into "a/b".
    const QStringList pieces = relative.split(u'/', Qt::SkipEmptyParts);
    for (const QString& piece : pieces) {
        if (piece == "."_L1 || piece == ".."_L1 || piece.contains(QChar(0)) || isHidden(piece))
            return std::nullopt;
        const QString folder = place.path();
        place.relative += place.relative.isEmpty() ? piece : u'/' + piece;
        const auto status = RawIO::stat(place.path());
        // A piece that does not exist passes. One that does must be listed in its folder under
        // exactly this spelling.
        if (status && (S_ISLNK(status->st_mode) || !listsName(folder, piece))) return std::nullopt;
    }
    return place;
}
