/*
 * Walks a folder tree by recursion: each folder is read to its end and sorted, then its entries
 * are given a status and shown to the visitor one by one. Subfolders are opened through the
 * descriptor of their parent and not by path, so renaming a folder above does not lead the walk
 * elsewhere. An entry starts as unreadable and becomes something else only when its status has
 * been read. The name lookup at the end stands apart and compares raw bytes.
 */
#include "Platform/FolderWalk.h"

#include <dirent.h>
#include <fcntl.h>
#include <limits.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QFile>

namespace {

// Every level keeps its folder open. Cards have less than ten.
constexpr int maximumDepth = 128;

using Kind = FolderEntry::Kind;

struct Close {
    void operator()(DIR* stream) const { closedir(stream); }
};
using Stream = std::unique_ptr<DIR, Close>;

Date date(const statx_timestamp& time) {
    return dateFromSeconds(double(time.tv_sec) + time.tv_nsec / 1e9);
}

Kind kindOf(mode_t mode) {
    if (S_ISREG(mode)) return Kind::file;
    if (S_ISDIR(mode)) return Kind::folder;
    return S_ISLNK(mode) ? Kind::link : Kind::other;
}

// On failure the entry stays untouched, and therefore unreadable. A link is described itself, not
// its target.
void readStatus(int folder, const QByteArray& name, FolderEntry& entry) {
    struct statx status {};
    if (statx(folder, name, AT_SYMLINK_NOFOLLOW, STATX_BASIC_STATS | STATX_BTIME, &status) != 0) return;
    entry.kind = kindOf(status.stx_mode);
    entry.size = status.stx_size;
    entry.modified = date(status.stx_mtime);
    if (status.stx_mask & STATX_BTIME) entry.created = date(status.stx_btime);
    entry.inode = status.stx_ino;
}

struct Listing {
    std::vector<QByteArray> names;
    bool complete;
};

// readdir returns null both at the end and on an error. Only errno tells them apart, so it is
// cleared before each call.
Listing list(DIR* stream) {
    std::vector<QByteArray> names;
    errno = 0;
    while (const dirent* entry = readdir(stream)) {
        const QByteArray name(entry->d_name);
        if (name != "." && name != "..") names.push_back(name);
        errno = 0;
    }
    const bool complete = errno == 0;
    // Sorting also puts equal names side by side, where enter() detects them.
    std::sort(names.begin(), names.end());
    return {std::move(names), complete};
}

class Walk {
public:
    // PATH_MAX is 4096 and counts the closing zero; one more byte goes to the slash after the
    // root. A root of 20 bytes leaves 4096 - 2 - 20 = 4074.
    Walk(const QString& root, const std::function<bool(const FolderEntry&)>& visit)
        : visit(visit), longestPath(PATH_MAX - 2 - QFile::encodeName(root).size()) {}

    // Takes the descriptor over; -1 stands for a folder that could not be opened.
    void enter(int fd, const QString& path, const QString& name, int depth) const {
        const Stream stream(fd < 0 ? nullptr : fdopendir(fd));
        if (!stream) {
            // fdopendir takes the descriptor over only when it succeeds.
            if (fd >= 0) close(fd);
            visit({Kind::unreadable, path, name});
            return;
        }
        const auto [names, complete] = list(stream.get());
        // The names read before the error are still visited below.
        if (!complete) visit({Kind::unreadable, path, name});
        const QString prefix = path.isEmpty() ? path : path + u'/';
        for (size_t i = 0; i < names.size(); ++i) {
            FolderEntry entry;
            entry.name = QFile::decodeName(names[i]);
            entry.path = prefix + entry.name;
            // Bytes that are not valid text do not survive decoding and encoding, so such a name
            // could not be opened again by its string.
            const bool isText = QFile::encodeName(entry.name) == names[i];
            // The first of two equal names is visited as usual; the second stays unreadable, so
            // one folder is not walked twice.
            const bool isTwice = i > 0 && names[i] == names[i - 1];
            // The root has depth 0. A folder at depth 128 is still listed, but its entries stay
            // unreadable.
            const bool canBeOpened = depth < maximumDepth && entry.path.toUtf8().size() <= longestPath;
            if (isText && !isTwice && canBeOpened) readStatus(dirfd(stream.get()), names[i], entry);
            if (!visit(entry) || entry.kind != Kind::folder) continue;
            // If a link has taken the folder's place since its status was read, this fails, and
            // enter() reports the folder as unreadable.
            const int child =
                openat(dirfd(stream.get()), names[i], O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
            enter(child, entry.path, entry.name, depth + 1);
        }
    }

private:
    const std::function<bool(const FolderEntry&)>& visit;
    const qsizetype longestPath;  // of a relative one, in bytes
};

}  // namespace

void walkFolder(const QString& folder, const std::function<bool(const FolderEntry&)>& visit) {
    // Unlike the folders below, the root itself may be reached through a link.
    const int fd = open(QFile::encodeName(folder), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    Walk(folder, visit).enter(fd, {}, {}, 0);
}

bool listsName(const QString& folder, const QString& name) {
    const Stream stream(opendir(QFile::encodeName(folder).constData()));
    if (!stream) return false;
    const QByteArray wanted = QFile::encodeName(name);
    // Asking the file system for the name would also succeed for other spellings; only the listing
    // shows the stored one. A read error ends the search like a missing name.
    while (const dirent* entry = readdir(stream.get()))
        if (wanted == entry->d_name) return true;
    return false;
}
