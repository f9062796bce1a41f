/*
 * Names, creates, recognises and clears away the temporary files in which copies are built. A lock
 * taken with flock() tells a file in use from a left-over: create() keeps it in the returned File,
 * and the clean-up functions try for it without waiting. Because the system drops the lock when
 * the descriptor closes or the process ends, a crashed writer's file needs no other record to be
 * recognised.
 */
#include "Files/PartialFiles.h"

#include <sys/file.h>
#include <unistd.h>

#include <QFile>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <atomic>

#include "Platform/FolderWalk.h"
#include "Support/Paths.h"
#include "Support/TMError.h"

namespace {

constexpr qsizetype longestName = 200;  // in bytes; file systems allow 255 for the whole
constexpr int mostAttempts = 100;
constexpr quint64 blockUnit = 512;  // of st_blocks

QString runID() {
    static std::atomic<quint64> counter = 0;
    const quint32 id = QRandomGenerator::global()->generate() ^ quint32(getpid());
    return QString::number(id, 36) + QString::number(++counter, 36);
}

// Holds the lock of a file that nobody writes any more; not open when it is none.
RawIO::File lockedLeftOver(const QString& path) {
    if (!PartialFiles::isName(Paths::name(path))) return {};
    try {
        RawIO::File file(RawIO::openRead(path));  // plain files only
        if (flock(file.fd(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) return file;
    } catch (const TMError&) {
        // It has gone, or is something else.
    }
    return {};
}

}  // namespace

QString PartialFiles::nameFor(const QString& finalName) {
    return u'.' + Paths::shortened(finalName, longestName) + u'.' + runID() + u".tmpart"_s;
}

// The middle part may hold dots itself: ".clip.mov.1k2.tmpart" matches, while ".clip.tmpart" has
// no id and does not.
bool PartialFiles::isName(const QString& name) {
    static const QRegularExpression form(u"\\A\\..+\\.[0-9a-z]+\\.tmpart\\z"_s,
                                         QRegularExpression::DotMatchesEverythingOption);
    return form.match(name).hasMatch();
}

PartialFiles::File PartialFiles::create(const HeldFolder& folder, const QString& path) {
    for (int attempt = 0;; ++attempt) {
        File partial{Paths::sibling(path, nameFor(Paths::name(path))), {}};
        partial.file = RawIO::File(folder.createExclusive(partial.path));
        // Between creating and locking, a clean-up may lock the new file and delete it. This call
        // then waits, and the lock it gets is on a file without a name; so the path is looked up
        // again, and a fresh name is tried if it has gone.
        flock(partial.file.fd(), LOCK_EX);
        // Somebody who removes left-overs may have locked it first.
        if (folder.stat(partial.path)) return partial;
        if (attempt == mostAttempts) throw TMError::io(u"create "_s + folder.path() + u'/' + path, ENOENT);
    }
}

bool PartialFiles::isLeftOver(const QString& path) {
    return lockedLeftOver(path).isOpen();
}

void PartialFiles::removeLeftOver(const QString& path) {
    // The lock is held until the file is removed, so a create() waiting for it finds the name
    // gone.
    if (const RawIO::File file = lockedLeftOver(path); file.isOpen()) QFile::remove(path);
}

quint64 PartialFiles::bytesOfLeftOvers(const QString& folder, const std::function<bool()>& keepGoing) {
    quint64 bytes = 0;
    walkFolder(folder, [&](const FolderEntry& entry) {
        const QString path = folder + u'/' + entry.path;
        if (entry.kind == FolderEntry::Kind::file && isLeftOver(path))
            if (const auto status = RawIO::stat(path)) bytes += quint64(status->st_blocks) * blockUnit;
        return keepGoing();
    });
    return bytes;
}

void PartialFiles::removeLeftOvers(const QString& folder, const std::function<bool()>& keepGoing) {
    walkFolder(folder, [&](const FolderEntry& entry) {
        const QString path = folder + u'/' + entry.path;
        if (entry.kind == FolderEntry::Kind::file) removeLeftOver(path);
        return keepGoing();
    });
}
