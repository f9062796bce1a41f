/*
 * Plans and then carries out the removal of what unfinished copies wrote. The planner first
 * gathers the real paths of complete copies, then sorts each file written by a job into those to
 * remove and those to keep, and walks the destination for folders and leftover temporary files. A
 * plan is carried out later in a fixed order: temporary files, then the trash, then the folders,
 * which can only go once they are empty. Because the drive may have changed in between, each file
 * is compared with the plan again before it is moved.
 */
#include "Engine/PartialCopyCleaner.h"

#include <unistd.h>

#include <QFileInfo>

#include "Files/AppLog.h"
#include "Files/PartialFiles.h"
#include "Files/RawIO.h"
#include "Platform/FolderWalk.h"
#include "Platform/Trash.h"
#include "Support/Paths.h"

namespace {

constexpr qint64 blockSize = 8 * 1024 * 1024;

// Links and dots resolved; empty when there is nothing.
QString realPath(const QString& path) {
    return QFileInfo(path).canonicalFilePath();
}

bool isUnchanged(const QString& path, const JobState& job, const QString& relativePath,
                 const DestFileState& state, const CancelToken* cancel) {
    // The recorded checksums are in the job's primary algorithm, so under another one they cannot
    // be compared with the main checksum, and the file is kept.
    if (job.primary() != mainChecksum) return false;
    try {
        const QString hash = RawIO::hashFile(path, {mainChecksum}, blockSize, cancel).value(mainChecksum);
        // Either match will do: the copy as it was verified, or the data read from the source. A
        // missing source checksum compares unequal to every hash, and a file that cannot be read
        // counts as changed.
        return hash == state.verifiedHash || hash == job.sourceHash(relativePath);
    } catch (const TMError&) {
        return false;
    }
}

class Planner {
public:
    Planner(const QList<JobState>& jobs, const QList<QString>& protectedRoots, const CancelToken* cancel)
        : cancel(cancel) {
        // All complete copies must be known before the first add, which tests against this list.
        // Otherwise a file could be planned for removal before a later job shows that its folder
        // is complete.
        for (const QString& root : protectedRoots) protect(root);
        // A later job may have completed what an earlier one began in the same folder.
        for (const JobState& job : jobs)
            for (const DestinationState& destination : job.destinations)
                if (destination.allVerified()) protect(destination.rootPath);
    }

    void add(const JobState& job, const DestinationState& destination) {
        const QString root = realPath(destination.rootPath);
        // A root that is gone has nothing to clean, and one in a complete copy is left alone as a
        // whole, folders included.
        if (root.isEmpty() || isProtected(root)) return;
        for (auto file = destination.files.begin(); file != destination.files.end() && !isCancelled(); ++file)
            if (file->ownWrite.value_or(false)) addFile(job, destination, root, file.key());
        if (!isCancelled()) addFolders(destination.rootPath, root);
    }

    bool isCancelled() const { return cancel && cancel->isCancelled(); }

    PartialCopyCleaner::Plan plan;

private:
    void protect(const QString& root) {
        // Resolved, so that a complete copy is recognised even when another job reaches it through
        // a link.
        const QString real = realPath(root);
        if (!real.isEmpty()) complete << real;
    }

    bool isProtected(const QString& real) const {
        return std::any_of(complete.begin(), complete.end(),
                           [&](const QString& root) { return Paths::liesIn(real, root); });
    }

    void addFile(const JobState& job, const DestinationState& destination, const QString& root,
                 const QString& relativePath) {
        const QString path = destination.rootPath + u'/' + relativePath;
        // Several jobs may name the same file. The first one decides with its checksums, and the
        // file is neither read nor counted twice.
        if (seen.contains(path)) return;
        seen.insert(path);
        const auto status = RawIO::stat(path);
        if (!status) return;  // somebody removed it
        // A link among the parent folders could lead out of the root or into a complete copy. So
        // the folder is resolved, and a file that really lies elsewhere is kept.
        const QString folder = realPath(QFileInfo(path).path());
        const bool isInPlace =
            S_ISREG(status->st_mode) && Paths::liesIn(folder, root) && !isProtected(folder);
        // The cheap tests come first, because isUnchanged reads the whole file.
        if (isInPlace && isUnchanged(path, job, relativePath, destination.files[relativePath], cancel))
            plan.remove << PartialCopyCleaner::Item{path, quint64(status->st_size), status->st_mtim};
        else
            plan.kept << path;
    }

    void addFolders(const QString& path, const QString& root) {
        // Jobs may share a root, which is walked once. It is listed before its contents, because
        // run removes the folders from the end of the list.
        if (plan.folders.contains(path)) return;
        plan.folders << path;
        walkFolder(path, [&](const FolderEntry& entry) {
            const QString entryPath = path + u'/' + entry.path;
            if (entry.kind == FolderEntry::Kind::folder) {
                // Tested with the resolved root, as protected folders are stored resolved, while
                // the plan lists paths as the destination gives them. A protected folder is not
                // listed, so run does not try to remove it.
                if (isProtected(root + u'/' + entry.path)) return false;
                plan.folders << entryPath;
            } else if (entry.kind == FolderEntry::Kind::file && PartialFiles::isLeftOver(entryPath)) {
                plan.temps << entryPath;
            }
            return true;
        });
    }

    const CancelToken* const cancel;
    QList<QString> complete;  // the real paths of folders that hold complete copies
    QSet<QString> seen;
};

// Time has passed since the plan was made.
void moveToTrash(const PartialCopyCleaner::Item& item) {
    // The hash was taken when planning, so the size and the modification time down to the
    // nanosecond stand for the contents now. A file that is gone or differs gives ESTALE, which
    // run reports as failed.
    const auto status = RawIO::stat(item.path);
    if (!status || !S_ISREG(status->st_mode) || quint64(status->st_size) != item.size ||
        status->st_mtim.tv_sec != item.modified.tv_sec || status->st_mtim.tv_nsec != item.modified.tv_nsec)
        throw TMError::io(u"trash "_s + item.path, ESTALE);
    Trash::move(item.path);
}

}  // namespace

quint64 PartialCopyCleaner::Plan::bytes() const {
    quint64 sum = 0;
    for (const Item& item : remove) sum += item.size;
    return sum;
}

PartialCopyCleaner::Plan PartialCopyCleaner::plan(const QList<JobState>& jobs,
                                                  const QList<QString>& protectedRoots,
                                                  const CancelToken* cancel) {
    Planner planner(jobs, protectedRoots, cancel);
    for (const JobState& job : jobs)
        for (const DestinationState& destination : job.destinations)
            if (!planner.isCancelled()) planner.add(job, destination);
    return planner.plan;
}

QList<QString> PartialCopyCleaner::run(const Plan& plan) {
    for (const QString& path : plan.temps) PartialFiles::removeLeftOver(path);
    QList<QString> failed;
    for (const Item& item : plan.remove) {
        // One failure does not stop the others. A file that stays also keeps its parent folders,
        // because rmdir refuses a folder that is not empty.
        try {
            moveToTrash(item);
        } catch (const TMError& error) {
            AppLog::write(error.description());
            failed << item.path;
        }
    }
    // Every folder comes before those that lie in it.
    for (auto folder = plan.folders.rbegin(); folder != plan.folders.rend(); ++folder)
        rmdir(QFile::encodeName(*folder).constData());
    return failed;
}
