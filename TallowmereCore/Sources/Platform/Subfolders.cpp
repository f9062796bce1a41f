/*
 * Lists one folder, without what lies deeper: the names of its subfolders are sorted and kept,
 * other entries go to onFile, and both are counted. Names that begin with a dot are left out.
 * After a failure, `error` holds the errno beside whatever was found.
 */
#include "Platform/Subfolders.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <QFile>
#include <algorithm>
#include <cerrno>
#include <memory>
#include <set>

Subfolders::Subfolders(const QString& folder, const std::function<void(const QString&)>& onFile) {
    const std::unique_ptr<DIR, int (*)(DIR*)> stream(opendir(QFile::encodeName(folder).constData()),
                                                     closedir);
    if (!stream) {
        error = errno;
        return;
    }
    std::set<QByteArray> sorted;
    int unknown = 0;
    for (;;) {
        // readdir() returns null both at the end and on failure; errno tells them apart only if it
        // was cleared before.
        errno = 0;
        const dirent* entry = readdir(stream.get());
        if (!entry) break;
        if (entry->d_name[0] == '.') continue;
        ++entries;
        bool isFolder = entry->d_type == DT_DIR;
        // Some file systems don't tell the type. Links are not followed, so one to a folder counts
        // as a file.
        if (entry->d_type == DT_UNKNOWN) {
            struct stat status;
            if (fstatat(dirfd(stream.get()), entry->d_name, &status, AT_SYMLINK_NOFOLLOW) == 0)
                isFolder = S_ISDIR(status.st_mode);
            else if (errno != ENOENT)
                unknown = errno;  // it may be a folder
        }
        if (isFolder)
            sorted.insert(entry->d_name);
        else if (onFile)
            onFile(QFile::decodeName(entry->d_name));
    }
    error = errno ? errno : unknown;
    for (const QByteArray& name : sorted) names << QFile::decodeName(name);
}

bool Subfolders::isSystems(const QString& folder, const QString& volume) {
    constexpr const char* names[] = {"lost+found", "System Volume Information", "$RECYCLE.BIN", "RECYCLER"};
    return std::ranges::any_of(names, [&](const char* name) {
        // Matches only directly below the volume, which comes without a slash at its end: for
        // "/mnt/a", "/mnt/a/recycler" matches and "/mnt/a/b/RECYCLER" does not.
        return folder.compare(volume + u'/' + QLatin1String(name), Qt::CaseInsensitive) == 0;
    });
}
