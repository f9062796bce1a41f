/*
 * Wraps Linux calls that work on descriptors and paths: direct transfers, dropping caches,
 * renaming in one step, reserving room and opening folders within bounds. Failures come back as
 * false, an error number or -1 with errno; where a call is a mere hint, they are ignored. Emptying
 * a device's cache takes the most steps, since it has to find the mount behind a path and may
 * report a failed flush to FailedMounts.
 */
#include "Platform/FileIO.h"

#include <errno.h>
#include <fcntl.h>
#include <linux/fs.h>
#include <linux/magic.h>
#include <linux/openat2.h>
#include <stdio.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <QFile>

#include "Platform/FailedMounts.h"
#include "Platform/Mounts.h"

// F_SETFL replaces all status flags, so the present ones are read first and only O_DIRECT is
// changed.
bool FileIO::setDirect(int fd, bool on) {
    const int flags = fcntl(fd, F_GETFL);
    return flags >= 0 && fcntl(fd, F_SETFL, on ? flags | O_DIRECT : flags & ~O_DIRECT) == 0;
}

bool FileIO::isDirect(int fd) {
    const int flags = fcntl(fd, F_GETFL);
    return flags >= 0 && (flags & O_DIRECT);
}

void FileIO::dropCache(int fd, qint64 offset, qint64 length) {
    // A length of 0 reaches to the end of the file, so the defaults cover all of it.
    posix_fadvise(fd, offset, length, POSIX_FADV_DONTNEED);
}

bool FileIO::dropDeviceCache(const QString& path, bool isWritten) {
    const QByteArray name = QFile::encodeName(path);
    struct statfs info;
    if (statfs(name.constData(), &info) != 0) return false;
    if (info.f_type != FUSE_SUPER_MAGIC)
        return true;  // the kernel's own file systems honour direct transfers
    const auto mount = Mounts::holding(path);
    if (!mount || !mount->source.startsWith(QLatin1String("/dev/"))) return true;  // a network share

    // Only clean pages can be dropped: first the program's own buffers, then the device's.
    const int folder = open(name.constData(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (folder >= 0) {
        // The descriptor must still be open here, since FailedMounts finds the drive through it.
        if (fsync(folder) != 0 && isWritten) FailedMounts::note(folder, errno);
        close(folder);
    }
    const int device = open(QFile::encodeName(mount->source).constData(), O_RDONLY | O_CLOEXEC);
    if (device < 0) return false;
    fsync(device);
    // BLKFLSBUF needs administrator rights. The advice does not, but leaves pages that are still
    // dirty, hence the fsync before it.
    const bool dropped =
        ioctl(device, BLKFLSBUF, 0) == 0 || posix_fadvise(device, 0, 0, POSIX_FADV_DONTNEED) == 0;
    close(device);
    return dropped;
}

// Both must exist and lie on the same file system, else the error is ENOENT or EXDEV.
int FileIO::exchange(const QString& one, const QString& other) {
    const QByteArray first = QFile::encodeName(one), second = QFile::encodeName(other);
    return renameat2(AT_FDCWD, first.constData(), AT_FDCWD, second.constData(), RENAME_EXCHANGE) == 0 ? 0
                                                                                                      : errno;
}

int FileIO::renameNoReplace(const QString& from, const QString& to) {
    const QByteArray source = QFile::encodeName(from), target = QFile::encodeName(to);
    if (renameat2(AT_FDCWD, source.constData(), AT_FDCWD, target.constData(), RENAME_NOREPLACE) == 0)
        return 0;
    // These errors mean that the flag is not supported. Any other, such as EEXIST, is the answer
    // itself.
    if (errno != ENOTSUP && errno != EINVAL && errno != ENOSYS) return errno;
    // The file system cannot do it in one step: look first.
    struct stat status;
    // lstat does not follow links, so even a link to nowhere counts as a name that is taken.
    if (lstat(target.constData(), &status) == 0) return EEXIST;
    // Only ENOENT shows that the name is free; after any other error nothing is renamed.
    if (errno != ENOENT) return errno;
    return rename(source.constData(), target.constData()) == 0 ? 0 : errno;
}

void FileIO::preallocate(int fd, quint64 size) {
    // Without changing the file's size: FAT would fill all of it with zeros first.
    if (size > 0) fallocate(fd, FALLOC_FL_KEEP_SIZE, 0, off_t(size));
}

bool FileIO::isMounted(int folder) {
    struct statx status;
    if (statx(folder, "", AT_EMPTY_PATH, STATX_BASIC_STATS, &status) != 0) return false;
    // Where the kernel does not report this attribute, its bit is missing from the mask, and the
    // folder counts as mounted.
    return !(status.stx_attributes_mask & STATX_ATTR_MOUNT_ROOT) ||
           (status.stx_attributes & STATX_ATTR_MOUNT_ROOT);
}

QString FileIO::heldPath(int fd) {
    return u"/proc/self/fd/%1"_s.arg(fd);
}

int FileIO::openBelow(int folder, const QString& relativePath) {
    // Must start as zeros: the kernel refuses a mode when no file is created.
    open_how how{};
    how.flags = O_PATH | O_DIRECTORY | O_CLOEXEC;
    how.resolve = RESOLVE_BENEATH | RESOLVE_NO_XDEV | RESOLVE_NO_MAGICLINKS;
    // An empty path would fail with ENOENT; "." opens the folder itself once more.
    const QByteArray path = relativePath.isEmpty() ? QByteArray(".") : QFile::encodeName(relativePath);
    return int(syscall(SYS_openat2, folder, path.constData(), &how, sizeof how));
}
