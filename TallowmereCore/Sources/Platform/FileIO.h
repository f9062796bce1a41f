#pragma once

#include <QString>

// What only the operating system can do with open files.
namespace FileIO {

// Switches direct transfers on or off for a descriptor; false where the file system cannot do them.
bool setDirect(int fd, bool on);
bool isDirect(int fd);

// Drops a descriptor's clean pages from the system's cache.
void dropCache(int fd, qint64 offset = 0, qint64 length = 0);

// File systems that run as a program read their device through the device's own cache, which direct transfers
// do not bypass. Empties it for the device that holds a path, so that the next read comes from the medium.
// True when nothing is left to drop; false when that is not allowed, which the caller notes in the log.
// Everything is flushed first, and an error is told once: on a drive that is written to, it counts
// (FailedMounts). A card is only read, and shall be copied as long as it can be.
bool dropDeviceCache(const QString& path, bool isWritten);

// Renames without replacing: 0 or the error number.
int renameNoReplace(const QString& from, const QString& to);

// Lets two files or folders change places in one step: 0 or the error number. Not every file system can.
int exchange(const QString& one, const QString& other);

// Asks for the room of a whole file at once, so that it lies in one piece. Not every file system can.
void preallocate(int fd, quint64 size);

// Whether an open folder is where a file system is mounted, and not the empty folder below.
bool isMounted(int folder);

// A path by which this process reaches an open file or folder, whatever is mounted at its usual path by now.
QString heldPath(int fd);

// Opens a folder below an open one, as a mere place to reach files from. It never leaves the file system nor
// the open folder, neither by ".." nor by a link. -1 and errno when it fails.
int openBelow(int folder, const QString& relativePath);

}  // namespace FileIO
