/*
 * Opens outside files and checks their type and size on the open descriptor, not on the path, so
 * that what was checked is also what is read. readFile() builds on openRegularFile(), and failures
 * leave both as TMError::io.
 */
#include "Support/ReadFile.h"

#include <errno.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QFile>

#include "Support/TMError.h"

int openRegularFile(const QString& path) {
    // Without O_NONBLOCK, opening a pipe that somebody named like a clip would wait for ever.
    const int fd = open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
    if (fd < 0) throw TMError::io(u"open "_s + path, errno);
    struct stat status;
    // A folder or a pipe can be opened without an error, so it is given EINVAL here. The number is
    // kept in a variable because close() may change errno.
    const int error = fstat(fd, &status) != 0 ? errno : S_ISREG(status.st_mode) ? 0 : EINVAL;
    if (error == 0) return fd;
    close(fd);
    throw TMError::io(u"open "_s + path, error);
}

QByteArray readFile(const QString& path, qint64 limit) {
    const int fd = openRegularFile(path);
    QFile file;
    // From here on the QFile closes the descriptor, also when a line below throws.
    file.open(fd, QIODevice::ReadOnly | QIODevice::Unbuffered, QFileDevice::AutoCloseHandle);
    struct stat status;
    if (fstat(fd, &status) != 0) throw TMError::io(u"open "_s + path, errno);
    if (status.st_size > limit) throw TMError::io(u"read "_s + path, EFBIG);

    QByteArray content(status.st_size, Qt::Uninitialized);
    qint64 done = 0;
    while (done < content.size()) {
        const qint64 got = file.read(content.data() + done, content.size() - done);
        if (got < 0) throw TMError::io(u"read "_s + path, errno ? errno : EIO);
        if (got == 0) break;  // it became shorter
        done += got;
    }
    content.truncate(done);
    return content;
}
