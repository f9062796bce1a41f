/*
 * Copies reports below one folder, from a cleaned relative path to a finished file. Without a root
 * override folder() and destination() give nothing, and save() ends with iCloudDriveOff before it
 * touches the disk. Otherwise save() makes the folder, and copy() writes into it through a held
 * folder and a WholeFile.
 */
#include "Account/ICloudDrive.h"

#include <errno.h>

#include <QDir>

#include "Account/AccountError.h"
#include "Files/WholeFile.h"
#include "Support/Paths.h"

namespace {

std::optional<QString> rootOverride;

// Drops empty pieces and those that begin with a dot, which covers "." and ".." too:
// "../a/.b/c.pdf" becomes "a/c.pdf". A path of nothing else becomes empty, and destination() then
// gives none.
QString safePath(const QString& path) {
    QStringList pieces = path.split(u'/', Qt::SkipEmptyParts);
    pieces.removeIf([](const QString& piece) { return piece.startsWith(u'.'); });
    return pieces.join(u'/');
}

void copy(const QString& file, const HeldFolder& folder, const QString& path) {
    const RawIO::File source(RawIO::openRead(file));
    if (path.contains(u'/')) folder.makeFolder(Paths::parent(path));
    WholeFile target(folder, path);
    constexpr size_t blockSize = 1024 * 1024;
    const auto buffer = RawIO::alignedBuffer(blockSize);
    // The array borrows the buffer without a copy, and the next round overwrites it.
    while (const size_t got = RawIO::readFully(source.fd(), buffer.get(), blockSize))
        target.write(QByteArray::fromRawData(reinterpret_cast<const char*>(buffer.get()), qsizetype(got)));
    target.putInPlace(true);
}

}  // namespace

void ICloudDrive::setRootOverride(const std::optional<QString>& root) {
    rootOverride = root;
}

std::optional<QString> ICloudDrive::folder() {
    return rootOverride ? std::optional(*rootOverride + u"/Vasterline"_s) : std::nullopt;
}

std::optional<QString> ICloudDrive::destination(const QString& path) {
    const auto root = folder();
    const QString safe = safePath(path);
    return root && !safe.isEmpty() ? std::optional(*root + u'/' + safe) : std::nullopt;
}

void ICloudDrive::save(const QString& file, const QString& path) {
    if (!destination(path)) throw AccountError(AccountError::Reason::iCloudDriveOff);
    try {
        // mkpath() only tells whether it worked. Cleared first, errno can't hold the number of an
        // earlier failure; where none was set, EIO stands in.
        errno = 0;
        if (!QDir().mkpath(*folder())) throw TMError::io(u"create "_s + *folder(), errno ? errno : EIO);
        copy(file, HeldFolder(*folder()), safePath(path));
    } catch (const TMError& error) {
        if (error.errorNumber() == EACCES || error.errorNumber() == EPERM)
            throw AccountError(AccountError::Reason::iCloudDriveNoAccess);
        throw;
    }
}
