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
bool dropDeviceCache(const QString& path);

// Renames without replacing: 0 or the error number.
int renameNoReplace(const QString& from, const QString& to);

}  // namespace FileIO
