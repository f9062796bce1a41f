#pragma once

#include <sys/types.h>

#include <functional>

#include "Files/PartialFiles.h"

// A file that gets its name only once it is whole and on the medium. Until then it is a hidden temporary one,
// which goes when it is not finished. After a crash it is swept away like the left-overs of a copy
// (PartialFiles).
//
// Failures are thrown as TMError::io.
class WholeFile {
public:
    // The path is relative to the folder, which has to outlive this object.
    WholeFile(const HeldFolder& folder, const QString& path, mode_t permissions = 0644);
    ~WholeFile();
    WholeFile(const WholeFile&) = delete;
    WholeFile& operator=(const WholeFile&) = delete;

    void write(const QByteArray& piece);
    void flush();
    // Flushes the file and then its folder. An existing file is replaced or fails with EEXIST.
    void putInPlace(bool replace);

    // All of it at once.
    static void save(const HeldFolder& folder, const QString& path, const QByteArray& content,
                     bool replace = true);
    // A copy of another file, of any size. `onBlock` is called again and again: a sign of life.
    static void copy(const QString& source, const HeldFolder& folder, const QString& path, bool replace,
                     const std::function<void()>& onBlock);

private:
    const HeldFolder& folder;
    const QString path;
    PartialFiles::File temporary;
    bool isFlushed = false;
};
