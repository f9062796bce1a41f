/*
 * Takes an exclusive lock on a ".lock" file in the folder without waiting, and keeps its
 * descriptor in the object, since closing it ends the lock.
 */
#include "Files/SupportLock.h"

#include <fcntl.h>
#include <sys/file.h>

#include <QFile>
#include <cerrno>

#include "Support/TMError.h"

bool SupportLock::take(const QString& folder) {
    RawIO::File candidate(open(QFile::encodeName(folder + u"/.lock"_s).constData(),
                               O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600));
    if (!candidate.isOpen()) throw TMError::io(folder, errno);
    if (flock(candidate.fd(), LOCK_EX | LOCK_NB) != 0) return false;
    file = std::move(candidate);
    return true;
}
