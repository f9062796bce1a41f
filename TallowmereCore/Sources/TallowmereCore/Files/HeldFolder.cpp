/*
 * Keeps a folder open and carries out file operations relative to its descriptor. Most of them go
 * through reach(), which opens the parent of the entry below the held folder and gives the work a
 * path through that descriptor. Errors from the work carry just a number; reach() adds the
 * operation and the usual full path. stat() and removeFile() open the parent themselves, because
 * they report no failure to do so.
 */
#include "Files/HeldFolder.h"

#include <errno.h>
#include <fcntl.h>
#include <unistd.h>

#include <QDir>
#include <QFile>

#include "Platform/FailedMounts.h"
#include "Platform/FileIO.h"
#include "Platform/Mounts.h"
#include "Support/Paths.h"
#include "Support/TMError.h"

namespace {

// Shared by openRead() and reach(), which tells by this text that an operation only reads.
const QString reading = u"open"_s;

// A path that the system resolves through an open folder, wherever that is mounted by now.
QString through(int folder, const QString& name) {
    return FileIO::heldPath(folder) + u'/' + name;
}

}  // namespace

HeldFolder::HeldFolder(const QString& path)
    : path_(path), folder(open(QFile::encodeName(path).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    if (!folder.isOpen()) throw TMError::io(u"open "_s + path, errno);
}

HeldFolder::HeldFolder(const HeldFolder& parent, const QString& relativePath)
    : path_(parent.fullPath(relativePath)) {
    const RawIO::File place(FileIO::openBelow(parent.folder.fd(), relativePath));
    if (place.isOpen()) folder = RawIO::File(openat(place.fd(), ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (!folder.isOpen()) throw TMError::io(u"open "_s + path_, errno);
}

HeldFolder HeldFolder::makeOn(const QString& volume, const QString& path) {
    const HeldFolder root(volume);
    // It may have been unmounted a moment ago.
    if (!FileIO::isMounted(root.folder.fd())) throw TMError::io(u"open "_s + volume, ENODEV);
    // For the volume /media/a, the path /media/a/x/../y becomes "y". The volume itself gives ".",
    // which is turned into the empty path, for which makeFolder() has nothing to make.
    const QString below = QDir(volume).relativeFilePath(QDir::cleanPath(path));
    const QString relative = below == QLatin1String(".") ? QString() : below;
    root.makeFolder(relative);
    return HeldFolder(root, relative);
}

QString HeldFolder::fullPath(const QString& relativePath) const {
    return Paths::child(path_, relativePath);
}

template <class Work>
auto HeldFolder::reach(const QString& operation, const QString& relativePath, Work work) const {
    const QString text = operation + u' ' + fullPath(relativePath);
    // Must stay open until the work returns, since the path that the work gets leads through this
    // descriptor.
    const RawIO::File place(FileIO::openBelow(folder.fd(), Paths::parent(relativePath)));
    if (!place.isOpen()) throw TMError::io(text, errno);
    try {
        return work(through(place.fd(), Paths::name(relativePath)));
    } catch (const TMError& error) {
        // Whoever only reads has lost nothing.
        if (operation != reading) FailedMounts::note(place.fd(), error.errorNumber());
        throw TMError::io(text, error.errorNumber());
    }
}

void HeldFolder::makeFolder(const QString& relativePath) const {
    if (relativePath.isEmpty() || RawIO::File(FileIO::openBelow(folder.fd(), relativePath)).isOpen()) return;
    // Goes up to the nearest folder that exists: with only "a" present, "a/b/c" makes "a/b" first
    // and then "a/b/c".
    makeFolder(Paths::parent(relativePath));
    reach(u"create"_s, relativePath, [](const QString& path) {
        // Somebody else may have made the folder since the check above, so EEXIST is no failure
        // yet.
        if (mkdir(QFile::encodeName(path).constData(), 0755) != 0 && errno != EEXIST)
            throw TMError::io({}, errno);
    });
    // What was there already may be a file or a link that leads elsewhere.
    if (!RawIO::File(FileIO::openBelow(folder.fd(), relativePath)).isOpen())
        throw TMError::io(u"create "_s + fullPath(relativePath), errno);
}

int HeldFolder::openRead(const QString& relativePath) const {
    return reach(reading, relativePath, RawIO::openRead);
}

int HeldFolder::createExclusive(const QString& relativePath) const {
    return reach(u"create"_s, relativePath, RawIO::createExclusive);
}

std::optional<struct stat> HeldFolder::stat(const QString& relativePath) const {
    const RawIO::File place(FileIO::openBelow(folder.fd(), Paths::parent(relativePath)));
    // A parent that cannot be opened gives none, just like a missing entry.
    return place.isOpen() ? RawIO::stat(through(place.fd(), Paths::name(relativePath))) : std::nullopt;
}

void HeldFolder::putInPlace(const QString& temporary, const QString& final, bool replace) const {
    reach(u"rename"_s, final, [&](const QString& target) {
        // Only the last part of `temporary` is used, so the temporary file must lie in the same
        // folder as the final one. Both names then go through one descriptor.
        const QString source = Paths::parent(target) + u'/' + Paths::name(temporary);
        if (!replace) return RawIO::renameExclusive(source, target);
        if (rename(QFile::encodeName(source).constData(), QFile::encodeName(target).constData()) != 0)
            throw TMError::io({}, errno);
    });
}

void HeldFolder::syncFolder(const QString& relativePath) const {
    reach(u"fsync"_s, relativePath, RawIO::syncFolder);
}

void HeldFolder::removeFile(const QString& relativePath) const {
    const RawIO::File place(FileIO::openBelow(folder.fd(), Paths::parent(relativePath)));
    if (place.isOpen()) unlinkat(place.fd(), QFile::encodeName(Paths::name(relativePath)).constData(), 0);
}

bool HeldFolder::isInPlace() const {
    struct stat held;
    struct stat found;
    // Device and inode number together identify a folder. If either status cannot be read, the
    // answer is false.
    return fstat(folder.fd(), &held) == 0 && ::stat(QFile::encodeName(path_).constData(), &found) == 0 &&
           held.st_dev == found.st_dev && held.st_ino == found.st_ino;
}
