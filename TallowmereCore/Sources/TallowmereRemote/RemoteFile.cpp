/*
 * Describes a file by its place, size and time of change, and later reads pieces of it only while
 * these still match. Each read opens the file anew and closes it at the end.
 */
#include "TallowmereRemote/RemoteFile.h"

#include <errno.h>
#include <unistd.h>

#include "Files/HeldFolder.h"

namespace {

// find and read both convert through here, so an unchanged file gives exactly the same value
// despite the rounding of double.
Date modified(const struct stat& status) {
    return dateFromSeconds(double(status.st_mtim.tv_sec) + double(status.st_mtim.tv_nsec) / 1e9);
}

}  // namespace

std::optional<RemoteFile> RemoteFile::find(const SafePath::Place& place) {
    const auto status = RawIO::stat(place.path());
    if (!status || !S_ISREG(status->st_mode)) return std::nullopt;
    return RemoteFile{place, status->st_size, ::modified(*status)};
}

RemoteFile::Piece RemoteFile::read(qint64 offset, qint64 count) const {
    const RawIO::File file(HeldFolder(place.root).openRead(place.relative));
    // The check asks the open descriptor, not the path, so it concerns the very file that is read
    // below.
    struct stat now {};
    if (fstat(file.fd(), &now) != 0 || now.st_size != size || ::modified(now) != modified)
        throw TMError::io(u"read "_s + place.path(), ESTALE);

    // Whole blocks, so that they come straight from the medium and leave the system's cache to others.
    const qint64 start = offset / qint64(RawIO::alignment) * qint64(RawIO::alignment);
    // If the alignment were 4096, offset 5000 and count 1000 would give start 4096, skip 904 and
    // room 4096.
    const size_t skip = size_t(offset - start);
    const size_t unit = RawIO::alignment;
    const size_t room = (skip + size_t(count) + unit - 1) / unit * unit;
    Piece piece{RawIO::alignedBuffer(room), skip};
    if (lseek(file.fd(), start, SEEK_SET) < 0) throw TMError::io(u"read "_s + place.path(), errno);
    const size_t got = RawIO::readFully(file.fd(), piece.buffer.get(), room);
    // The last block of a file may come up short, but the bytes asked for must all be there; fewer
    // count as an error.
    if (got < skip + size_t(count)) throw TMError::io(u"read "_s + place.path(), EIO);
    piece.size = size_t(count);
    return piece;
}
