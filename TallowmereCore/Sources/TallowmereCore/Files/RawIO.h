#pragma once

#include <sys/stat.h>

#include <QMap>
#include <functional>
#include <memory>
#include <optional>

#include "Hashing/HashAlgorithm.h"
#include "Support/CancelToken.h"
#include "Support/Date.h"

// File access past the system's file cache, so that what is read comes from the medium. Errors are thrown as
// TMError::io. Descriptors belong to the caller.
//
// Descriptors are opened for direct transfers where the file system can do them. Buffers aligned to
// `alignment` go straight to the medium; anything else (an odd tail, a foreign buffer) still works, through
// the cache, which is emptied again behind it.
namespace RawIO {

constexpr size_t alignment = 16384;

struct FreeAligned {
    void operator()(unsigned char* memory) const;
};
using Buffer = std::unique_ptr<unsigned char[], FreeAligned>;
Buffer alignedBuffer(size_t size);

// A descriptor that closes itself.
class File {
public:
    File() = default;
    explicit File(int fd) : fd_(fd) {}
    File(File&& other) noexcept : fd_(other.release()) {}
    File& operator=(File&& other) noexcept;
    ~File() { close(); }

    int fd() const { return fd_; }
    bool isOpen() const { return fd_ >= 0; }
    int release();
    void close();

private:
    int fd_ = -1;
};

// Regular files only: whatever else has the name fails with EINVAL instead of blocking or being read.
int openRead(const QString& path);
int createExclusive(const QString& path);

// Less than `count` only at the end of the file.
size_t readFully(int fd, void* buffer, size_t count);
void writeFully(int fd, const void* bytes, size_t count);

// Failures are ignored. The creation date cannot be set on every system.
void setDates(int fd, Date modification, std::optional<Date> creation);

// Asks the drive to empty its own cache too.
void fullSync(int fd);

// Flushes a folder, so that a new or renamed entry in it survives a power cut.
void syncFolder(const QString& path);

// Moves a finished file into place without ever replacing an existing one (EEXIST).
void renameExclusive(const QString& from, const QString& to);

// The status of the path itself; a final link is not followed.
std::optional<struct stat> stat(const QString& path);

struct ResidentPages {
    qint64 resident;
    qint64 total;
};
// How much of a file the system holds in memory.
std::optional<ResidentPages> residentPages(const QString& path);

// Hashes a whole file in one pass. `progress` gets the bytes of each block.
QMap<HashAlgorithm, QString> hashFile(const QString& path, const QList<HashAlgorithm>& algorithms,
                                      qint64 blockSize, const CancelToken* cancel = nullptr,
                                      const std::function<void(quint64)>& progress = nullptr);

}  // namespace RawIO
