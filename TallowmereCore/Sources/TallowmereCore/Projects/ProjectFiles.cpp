/*
 * Reads the logo and the look-up table that a project names, up to 20 and 64 MiB. Both go through
 * read(), which follows links, and a file of the wrong kind ends in failKind().
 */
#include "Projects/ProjectFiles.h"

#include <QFileInfo>

#include "Support/ReadFile.h"
#include "Support/TMError.h"

namespace {

constexpr qint64 mib = 1 << 20;

// The user may have linked the file; what counts is what the link leads to.
QByteArray read(const QString& path, qint64 limit) {
    // The canonical path is empty when nothing exists there; readFile() then gets the path as
    // given.
    const QString target = QFileInfo(path).canonicalFilePath();
    return readFile(target.isEmpty() ? path : target, limit);
}

[[noreturn]] void failKind(const QString& path, const QString& de, const QString& en) {
    const QString name = QFileInfo(path).fileName();
    throw TMError::message(text("„%1“ ist %2.", "“%1” is %2.", name, LText{de, en}));
}

}  // namespace

QByteArray ProjectFiles::logo(const QString& path) {
    const QByteArray image = read(path, 20 * mib);
    // The first bytes decide here, so the file's suffix doesn't matter.
    if (!image.startsWith("\x89PNG\r\n\x1a\n") && !image.startsWith("\xff\xd8\xff"))
        failKind(path, u"kein PNG- oder JPEG-Bild"_s, u"not a PNG or JPEG image"_s);
    return image;
}

QByteArray ProjectFiles::lut(const QString& path) {
    if (!path.endsWith(QLatin1String(".cube"), Qt::CaseInsensitive))
        failKind(path, u"keine .cube-Datei"_s, u"not a .cube file"_s);
    return read(path, 64 * mib);
}
