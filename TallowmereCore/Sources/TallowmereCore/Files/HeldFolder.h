#pragma once

#include "Files/RawIO.h"
#include "Platform/FileIO.h"

// A folder on a card or a drive, held open. Everything below it is reached through the held folder and not
// through its path. So nothing lands on another disk when the drive is unmounted in between, and no link
// leads out of it.
//
// Failures are thrown as TMError::io and name the usual full path.
class HeldFolder {
public:
    explicit HeldFolder(const QString& path);
    // A folder below another one.
    HeldFolder(const HeldFolder& parent, const QString& relativePath);
    // A folder of a mounted volume, by its full path. It is made when it is missing, but never outside the
    // volume.
    static HeldFolder makeOn(const QString& volume, const QString& path);

    const QString& path() const { return path_; }
    // A path that leads here, whatever is mounted at the usual one by now. For this process only.
    QString heldPath() const { return FileIO::heldPath(folder.fd()); }

    void makeFolder(const QString& relativePath) const;  // with all missing parents
    int openRead(const QString& relativePath) const;
    int createExclusive(const QString& relativePath) const;
    // The status of the entry itself; none when there is nothing.
    std::optional<struct stat> stat(const QString& relativePath) const;
    // Gives a finished file its final name within its folder. Replaces nothing (EEXIST) unless told to.
    void putInPlace(const QString& temporary, const QString& final, bool replace) const;
    // Flushes a folder, so that the new names in it survive a power cut.
    void syncFolder(const QString& relativePath) const;
    void removeFile(const QString& relativePath) const;  // failures are ignored

    // Whether the folder's path still leads to the held folder.
    bool isInPlace() const;

private:
    QString fullPath(const QString& relativePath) const;
    template <class Work>
    auto reach(const QString& operation, const QString& relativePath, Work work) const;

    QString path_;
    RawIO::File folder;
};
