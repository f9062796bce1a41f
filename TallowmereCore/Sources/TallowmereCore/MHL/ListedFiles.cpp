/*
 * Turns paths named by hash lists into places below a root. Each path is resolved from the root
 * downwards: find() calls look(), which asks folder() for the parent, which calls look() again.
 * Folders are remembered with their answer, so files in the same folder share the work.
 */
#include "MHL/ListedFiles.h"

#include <QDir>

#include "Files/RawIO.h"
#include "Support/Paths.h"
#include "Support/Text.h"

namespace {

// Also bounds the recursion between look() and folder(), which goes one step deeper for each part
// of a path.
constexpr qsizetype longestPath = 4096;

bool isSafe(const QString& name) {
    return !name.isEmpty() && name != QLatin1String(".") && name != QLatin1String("..") &&
           !name.contains(QChar::Null);
}

}  // namespace

ListedFiles::ListedFiles(const QString& root) {
    // The empty path ends the recursion. The root is taken as given and not examined.
    folders.insert({}, root);
}

QString ListedFiles::entry(const QString& folder, const QString& name) {
    const QString path = folder + u'/' + name;
    const bool isASCII = std::all_of(name.begin(), name.end(), [](QChar c) { return c.unicode() < 0x80; });
    // An ASCII name has only one Unicode form, so the folder need not be listed for it.
    if (isASCII || RawIO::stat(path)) return path;
    const auto everything = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    for (const QString& other : QDir(folder).entryList(everything, QDir::Unsorted))
        if (Text::equal(other, name)) return folder + u'/' + other;
    // Nothing matched: the name as given is where a new file would go.
    return path;
}

std::optional<ListedFiles::Found> ListedFiles::look(const QString& path) {
    const QString name = Paths::name(path);
    // "a/../b" fails at its middle part. "/a/b" fails when the climb reaches "/a", whose parent is
    // "/".
    if (!isSafe(name) || Paths::parent(path) == QLatin1String("/")) return std::nullopt;
    const auto parent = folder(Paths::parent(path));
    if (!parent) return std::nullopt;
    const QString place = entry(*parent, name);
    return Found{place, RawIO::stat(place)};
}

std::optional<QString> ListedFiles::folder(const QString& path) {
    const auto known = folders.constFind(path);
    if (known != folders.constEnd()) return *known;
    const auto found = look(path);
    // A missing folder is accepted, so that files below it get a place without a size. Anything
    // there that is not a folder is refused.
    const bool isFolder = found && (!found->status || S_ISDIR(found->status->st_mode));
    // Refusals are remembered too.
    return *folders.insert(path, isFolder ? std::optional(found->path) : std::nullopt);
}

std::optional<ListedFiles::Place> ListedFiles::find(const QString& path) {
    const auto found = path.size() <= longestPath ? look(path) : std::nullopt;
    if (!found) return std::nullopt;
    if (!found->status) return Place{found->path, std::nullopt};
    if (!S_ISREG(found->status->st_mode)) return std::nullopt;
    return Place{found->path, quint64(found->status->st_size)};
}
