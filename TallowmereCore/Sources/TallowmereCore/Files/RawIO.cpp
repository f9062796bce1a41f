#include "Files/RawIO.h"

#include <errno.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <QFile>
#include <cmath>
#include <cstdlib>
#include <new>

#include "Hashing/MultiHasher.h"
#include "Platform/FailedMounts.h"
#include "Platform/FileIO.h"
#include "Support/ReadFile.h"

namespace {

// What every drive in use accepts as the unit of a direct transfer.
constexpr size_t directUnit = 4096;

constexpr size_t largePage = 2 * 1024 * 1024;

[[noreturn]] void fail(const QString& operation, int error = errno) {
    throw TMError::io(operation, error);
}

// What a drive could not write is told once.
[[noreturn]] void failToWrite(int fd, const QString& operation) {
    const int error = errno;
    FailedMounts::note(fd, error);
    fail(operation, error);
}

timespec timeOf(Date date) {
    const double seconds = std::floor(secondsSince1970(date));
    const long nanoseconds = long(std::llround((secondsSince1970(date) - seconds) * 1e9));
    return nanoseconds < 1'000'000'000 ? timespec{time_t(seconds), nanoseconds}
                                       : timespec{time_t(seconds) + 1, 0};
}

}  // namespace

void RawIO::FreeAligned::operator()(unsigned char* memory) const {
    std::free(memory);
}

RawIO::Buffer RawIO::alignedBuffer(size_t size) {
    // Large buffers of large pages: the system then has 512 times less to do for each transfer.
    const size_t unit = size >= largePage ? largePage : alignment;
    const size_t rounded = std::max(unit, (size + unit - 1) / unit * unit);
    auto* memory = static_cast<unsigned char*>(std::aligned_alloc(unit, rounded));
    if (!memory) throw std::bad_alloc();
    if (unit == largePage) madvise(memory, rounded, MADV_HUGEPAGE);
    return Buffer(memory);
}

RawIO::File& RawIO::File::operator=(File&& other) noexcept {
    if (this != &other) {
        close();
        fd_ = other.release();
    }
    return *this;
}

int RawIO::File::release() {
    return std::exchange(fd_, -1);
}

void RawIO::File::close() {
    if (fd_ >= 0) ::close(release());
}

int RawIO::openRead(const QString& path) {
    File file(openRegularFile(path));
    // Some file systems have no direct transfers, or quietly do without: what they remember must not be read.
    FileIO::setDirect(file.fd(), true);
    FileIO::dropCache(file.fd());
    return file.release();
}

int RawIO::createExclusive(const QString& path) {
    const int fd = open(QFile::encodeName(path).constData(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0644);
    if (fd < 0) fail(u"create "_s + path);
    FileIO::setDirect(fd, true);
    return fd;
}

size_t RawIO::readFully(int fd, void* buffer, size_t count) {
    auto* at = static_cast<unsigned char*>(buffer);
    size_t done = 0;
    while (done < count) {
        const ssize_t got = read(fd, at + done, count - done);
        if (got > 0) {
            done += size_t(got);
        } else if (got == 0) {
            break;
        } else if (errno == EINVAL && FileIO::isDirect(fd)) {
            FileIO::setDirect(fd, false);  // an odd count, position or buffer
        } else if (errno != EINTR) {
            fail(u"read"_s);
        }
    }
    if (done > 0 && !FileIO::isDirect(fd)) FileIO::dropCache(fd);
    return done;
}

void RawIO::writeFully(int fd, const void* bytes, size_t count) {
    const auto* at = static_cast<const unsigned char*>(bytes);
    size_t left = count;
    bool direct = FileIO::isDirect(fd);
    while (left > 0) {
        if (direct && left < directUnit) direct = !FileIO::setDirect(fd, false);
        const ssize_t written = write(fd, at, direct ? left / directUnit * directUnit : left);
        if (written >= 0) {
            at += written;
            left -= size_t(written);
        } else if (errno == EINVAL && direct) {
            direct = !FileIO::setDirect(fd, false);
        } else if (errno != EINTR) {
            failToWrite(fd, u"write"_s);
        }
    }
    if (!direct && count >= directUnit) {
        // Block by block, so that no flush at the end has to write minutes of data at once. The system tells
        // an error once: what fails here would not fail the flush at the end again.
        constexpr unsigned all =
            SYNC_FILE_RANGE_WAIT_BEFORE | SYNC_FILE_RANGE_WRITE | SYNC_FILE_RANGE_WAIT_AFTER;
        if (sync_file_range(fd, 0, 0, all) != 0 && errno != EINVAL && errno != ENOSYS && errno != ESPIPE)
            failToWrite(fd, u"write"_s);
        FileIO::dropCache(fd);
    }
}

void RawIO::setDates(int fd, Date modification, std::optional<Date>) {
    // The system has no call that sets a creation date.
    const timespec times[2] = {timeOf(modification), timeOf(modification)};
    futimens(fd, times);
}

void RawIO::fullSync(int fd) {
    // The system's flush reaches the medium, through the drive's own cache.
    if (fsync(fd) != 0) failToWrite(fd, u"fsync"_s);
}

void RawIO::syncFolder(const QString& path) {
    const File folder(open(QFile::encodeName(path).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (!folder.isOpen()) fail(u"open "_s + path);
    // Some file systems cannot flush a folder; theirs are written with the file.
    if (fsync(folder.fd()) != 0 && errno != EINVAL && errno != ENOTSUP && errno != ENOSYS)
        failToWrite(folder.fd(), u"fsync"_s);
}

void RawIO::renameExclusive(const QString& from, const QString& to) {
    const int error = FileIO::renameNoReplace(from, to);
    if (error != 0) fail(u"rename "_s + to, error);
}

std::optional<struct stat> RawIO::stat(const QString& path) {
    struct stat status;
    if (lstat(QFile::encodeName(path).constData(), &status) != 0) return std::nullopt;
    return status;
}

std::optional<RawIO::ResidentPages> RawIO::residentPages(const QString& path) {
    const File file(open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    struct stat status;
    if (!file.isOpen() || fstat(file.fd(), &status) != 0 || status.st_size < 1) return std::nullopt;
    const size_t size = size_t(status.st_size);
    void* memory = mmap(nullptr, size, PROT_READ, MAP_SHARED, file.fd(), 0);
    if (memory == MAP_FAILED) return std::nullopt;
    const size_t pageSize = size_t(sysconf(_SC_PAGESIZE));
    std::vector<unsigned char> pages((size + pageSize - 1) / pageSize);
    const bool known = mincore(memory, size, pages.data()) == 0;
    munmap(memory, size);
    if (!known) return std::nullopt;
    const auto resident =
        std::count_if(pages.begin(), pages.end(), [](unsigned char page) { return page & 1; });
    return ResidentPages{resident, qint64(pages.size())};
}

QMap<HashAlgorithm, QString> RawIO::hashFile(const QString& path, const QList<HashAlgorithm>& algorithms,
                                             qint64 blockSize, const CancelToken* cancel,
                                             const std::function<void(quint64)>& progress) {
    // Reading nothing would give the checksum of an empty file.
    if (blockSize < 1) fail(u"read"_s, EINVAL);
    const File file(openRead(path));
    const Buffer buffer = alignedBuffer(size_t(blockSize));
    MultiHasher hasher(algorithms);
    for (;;) {
        if (cancel) cancel->throwIfCancelled();
        const size_t count = readFully(file.fd(), buffer.get(), size_t(blockSize));
        if (count == 0) break;
        hasher.update(buffer.get(), count);
        if (progress) progress(count);
        if (count < size_t(blockSize)) break;
    }
    return hasher.finalize();
}
