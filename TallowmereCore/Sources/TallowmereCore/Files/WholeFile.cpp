/*
 * Writes a file under a temporary name and gives it the final one only when its content is
 * complete and flushed, so that readers of the final name don't meet half a file. save() does this
 * for content in memory, copy() block by block from another file; both end in putInPlace().
 */
#include "Files/WholeFile.h"

#include <errno.h>
#include <unistd.h>

#include "Platform/FailedMounts.h"
#include "Platform/FileIO.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"

WholeFile::WholeFile(const HeldFolder& folder, const QString& path, mode_t permissions)
    : folder(folder), path(path), temporary(PartialFiles::create(folder, path)) {
    fchmod(temporary.file.fd(), permissions);       // not every file system has them
    FileIO::setDirect(temporary.file.fd(), false);  // many small pieces, and one flush at the end
}

// A file that is still open was not put in place, for example because a write threw, so its
// temporary is removed.
WholeFile::~WholeFile() {
    if (temporary.file.isOpen()) folder.removeFile(temporary.path);
}

void WholeFile::write(const QByteArray& piece) {
    isFlushed = false;
    for (qsizetype done = 0; done < piece.size();) {
        const ssize_t written =
            ::write(temporary.file.fd(), piece.constData() + done, size_t(piece.size() - done));
        if (written < 0 && errno != EINTR) {
            const int error = errno;
            FailedMounts::note(temporary.file.fd(), error);
            throw TMError::io(u"write "_s + folder.path() + u'/' + path, error);
        }
        if (written > 0) done += written;
    }
}

void WholeFile::flush() {
    if (!isFlushed) RawIO::fullSync(temporary.file.fd());
    isFlushed = true;
}

// The order matters: the content is flushed before the name points to it, closing after the move
// tells the destructor that nothing is left to remove, and the folder is flushed last to make the
// new entry last.
void WholeFile::putInPlace(bool replace) {
    flush();
    folder.putInPlace(temporary.path, path, replace);
    temporary.file.close();
    folder.syncFolder(Paths::parent(path));
}

void WholeFile::save(const HeldFolder& folder, const QString& path, const QByteArray& content, bool replace) {
    WholeFile file(folder, path);
    file.write(content);
    file.putInPlace(replace);
}

void WholeFile::copy(const QString& source, const HeldFolder& folder, const QString& path, bool replace,
                     const std::function<void()>& onBlock) {
    constexpr qint64 blockSize = 8 << 20;
    constexpr qint64 mostUnflushed = 64 << 20;  // a slow drive would be silent for minutes at the end
    const RawIO::File from(openRegularFile(source));
    WholeFile file(folder, path);
    QByteArray block(blockSize, Qt::Uninitialized);
    qint64 unflushed = 0;
    while (const size_t count = RawIO::readFully(from.fd(), block.data(), size_t(blockSize))) {
        file.write(QByteArray::fromRawData(block.constData(), qsizetype(count)));
        onBlock();
        unflushed += qint64(count);
        // With full blocks of 8 MiB, every eighth one brings a flush. A source of exactly 64 MiB
        // is flushed here, and putInPlace() then finds nothing new to flush.
        if (unflushed < mostUnflushed) continue;
        file.flush();
        onBlock();
        unflushed = 0;
    }
    file.putInPlace(replace);
}
