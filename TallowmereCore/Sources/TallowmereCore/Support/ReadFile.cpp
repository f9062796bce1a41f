#include "Support/ReadFile.h"

#include <errno.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <QFile>

#include "Support/TMError.h"

QByteArray readFile(const QString& path, qint64 limit) {
    const int fd = open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
    if (fd < 0) throw TMError::io(u"open "_s + path, errno);
    QFile file;
    file.open(fd, QIODevice::ReadOnly | QIODevice::Unbuffered, QFileDevice::AutoCloseHandle);
    struct stat status;
    if (fstat(fd, &status) != 0) throw TMError::io(u"open "_s + path, errno);
    if (!S_ISREG(status.st_mode)) throw TMError::io(u"open "_s + path, EINVAL);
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
