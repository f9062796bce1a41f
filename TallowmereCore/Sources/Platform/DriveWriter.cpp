/*
 * Keeps the paths being written to in one list for the process, from each writer's construction to
 * its destruction, so that isOn() can tell whether a mount point is in use.
 */
#include "Platform/DriveWriter.h"

#include <QDir>
#include <mutex>

#include "Support/Paths.h"

namespace {

std::mutex writersLock;
QStringList writtenPaths;  // one for each writer; guarded by the lock

}  // namespace

DriveWriter::DriveWriter(const QString& path) : path(QDir::cleanPath(path)) {
    const std::lock_guard guard(writersLock);
    writtenPaths << this->path;
}

DriveWriter::~DriveWriter() {
    const std::lock_guard guard(writersLock);
    // Takes off one entry only: with two writers on the same path, the other still counts.
    writtenPaths.removeOne(path);
}

bool DriveWriter::isOn(const QString& mountPoint) {
    const std::lock_guard guard(writersLock);
    return std::any_of(writtenPaths.begin(), writtenPaths.end(),
                       [&](const QString& path) { return Paths::liesIn(path, mountPoint); });
}
