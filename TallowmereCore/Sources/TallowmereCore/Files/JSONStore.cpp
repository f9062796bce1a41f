#include "Files/JSONStore.h"

#include <errno.h>
#include <stdio.h>
#include <unistd.h>

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <limits>
#include <mutex>

#include "Files/PartialFiles.h"
#include "Files/WholeFile.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"

namespace {

constexpr qint64 noLimit = std::numeric_limits<qint64>::max();

std::mutex keepLock;  // guards what follows
QList<QString> unreadablePaths;
QSet<QString> lostPaths;
QSet<QString> outdatedPaths;  // loaded in an older state than the last one
QSet<QString> replacedPaths;  // those of them that were unreadable themselves
QSet<QString> acceptedPaths;  // the same, when somebody has dealt with it, until they are saved
QMap<QString, bool> healthy;  // whether a file last loaded or saved well, by clean path

QString backupOf(const QString& path) {
    return path + u".bak"_s;
}

QString cleanPath(const QString& path) {
    return QDir::cleanPath(QFileInfo(path).absoluteFilePath());
}

// The user may keep a store elsewhere, with a link in its place.
QString behindLinks(QString path) {
    for (int i = 0; i < 40 && QFileInfo(path).isSymLink(); ++i) path = QFileInfo(path).symLinkTarget();
    return path;
}

void setHealthy(const QString& path, bool good) {
    const std::lock_guard guard(keepLock);
    healthy.insert(cleanPath(path), good);
}

QString unsavedMark(const QString& path) {
    return path + u".unsaved"_s;
}

bool isEssential(const QString& path) {
    return JSONStore::holdsCards(path) || path.endsWith(QLatin1String("/projects.json"));
}

void noteOutdated(const QString& path) {
    const std::lock_guard guard(keepLock);
    outdatedPaths.insert(cleanPath(path));
}

// A file that this process has not read yet is looked at before it may take the place of a backup copy.
bool isHealthy(const QString& path) {
    {
        const std::lock_guard guard(keepLock);
        const auto known = healthy.constFind(cleanPath(path));
        if (known != healthy.constEnd()) return *known;
    }
    try {
        parseJSON(readFile(path, noLimit));
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

void renameOver(const QString& from, const QString& to) {
    if (rename(QFile::encodeName(from).constData(), QFile::encodeName(to).constData()) != 0)
        throw TMError::io(u"rename "_s + to, errno);
}

// Of saves that a crash cut off.
void removeLeftOvers(const QString& path) {
    const QFileInfo file(path);
    const QStringList names =
        file.absoluteDir().entryList({u".*.tmpart"_s}, QDir::Files | QDir::Hidden, QDir::Unsorted);
    for (const QString& name : names) {
        if (name.startsWith(u'.' + file.fileName() + u'.'))
            PartialFiles::removeLeftOver(Paths::sibling(path, name));
    }
}

// The present version becomes the backup copy, and keeps its own name until the new version replaces it. A
// second name for the same content costs nothing; where the file system has no such names it is copied.
void keepPrevious(const QString& path) {
    const QString temporary = backupOf(path) + u".new"_s;
    QFile::remove(temporary);
    if (link(QFile::encodeName(path).constData(), QFile::encodeName(temporary).constData()) != 0)
        WholeFile::save(HeldFolder(Paths::parent(path)), Paths::name(temporary), readFile(path, noLimit));
    renameOver(temporary, backupOf(path));
}

// Set-aside copies of "history.json" are called "history.json.unlesbar-" and the time.
QString asidePrefix(const QString& path) {
    return path + u".unlesbar-"_s;
}

QString unusedAsideName(const QString& path) {
    const auto stamped = [&] {
        return asidePrefix(path) + QDateTime::currentDateTime().toString(u"yyyyMMdd-HHmmss"_s);
    };
    QString name = stamped();
    for (int counter = 2; QFileInfo::exists(name); ++counter)
        name = stamped() + u'-' + QString::number(counter);
    return name;
}

// The set-aside copy that already holds this content.
std::optional<QString> asideCopy(const QString& path, const QByteArray& content) {
    const QFileInfo prefix(asidePrefix(path));
    QStringList names = prefix.absoluteDir().entryList(QDir::Files | QDir::Hidden, QDir::NoSort);
    names.sort();
    for (const QString& name : std::as_const(names)) {
        if (!name.startsWith(prefix.fileName()) || name.endsWith(QLatin1String(".bak"))) continue;
        const QString copy = prefix.absoluteDir().filePath(name);
        try {
            if (QFileInfo(copy).size() == content.size() && readFile(copy, noLimit) == content) return copy;
        } catch (const std::exception&) {
            // Then it is not known to hold it.
        }
    }
    return std::nullopt;
}

// Before a save replaces a file that could not be loaded. Its content may be good, and only its drive or the
// memory failed; where it could not be copied when it was loaded, it gets a second name.
void keepUnloaded(const QString& path) {
    try {
        if (asideCopy(path, readFile(path, noLimit))) return;
    } catch (const std::exception&) {
        // Unreadable still.
    }
    const QByteArray name = QFile::encodeName(path), kept = QFile::encodeName(unusedAsideName(path));
    if (link(name.constData(), kept.constData()) != 0) rename(name.constData(), kept.constData());
}

}  // namespace

void JSONStore::saveText(const QList<QByteArray>& pieces, const QString& store) {
    const QString path = behindLinks(store);
    const QString folder = QFileInfo(path).absolutePath();
    // Behind a link lies perhaps a drive, whose folder is not made while it is away.
    if (path == store && !QDir().mkpath(folder))
        throw TMError::io(u"create "_s + folder, errno ? errno : EIO);
    const HeldFolder place(folder);
    removeLeftOvers(path);
    WholeFile file(place, Paths::name(path), 0600);
    for (const QByteArray& piece : pieces) file.write(piece);
    file.flush();  // the present version is only touched when the new one is on the disk
    if (QFileInfo(path).isFile()) {
        if (isHealthy(path)) {
            try {
                keepPrevious(path);
            } catch (const std::exception&) {
                // The older backup copy stays, and the save goes on.
            }
        } else {
            keepUnloaded(path);
        }
    }
    file.putInPlace(true);
    setHealthy(path, true);
}

void JSONStore::Details::load(const QString& store, const Reader& read) {
    const QString path = behindLinks(store);
    const auto tryFile = [&](const QString& file) { read(readFile(file, noLimit)); };
    if (QFileInfo::exists(unsavedMark(store))) noteOutdated(store);
    try {
        tryFile(path);
        setHealthy(path, true);
        return;
    } catch (const std::exception&) {
        const std::exception_ptr first = std::current_exception();
        const bool existed = QFileInfo::exists(path);
        if (existed) {
            setHealthy(path, false);
            keepAside(path);
        }
        try {
            tryFile(backupOf(path));
            noteOutdated(store);
            const std::lock_guard guard(keepLock);
            replacedPaths.insert(cleanPath(store));
            return;
        } catch (const std::exception&) {
        }
        if (existed || path != store) {
            const std::lock_guard guard(keepLock);
            lostPaths.insert(cleanPath(store));
        }
        std::rethrow_exception(first);
    }
}

void JSONStore::keepAside(const QString& store) {
    const QString path = behindLinks(store);
    QByteArray content;
    try {
        content = readFile(path, noLimit);
    } catch (const std::exception&) {
        return;
    }
    auto kept = asideCopy(path, content);
    if (!kept) {
        kept = unusedAsideName(path);
        QFile::copy(path, *kept);
        if (QFileInfo::exists(backupOf(path))) QFile::copy(backupOf(path), backupOf(*kept));
    }
    const std::lock_guard guard(keepLock);
    if (!unreadablePaths.contains(*kept)) unreadablePaths.append(*kept);
}

QList<QString> JSONStore::unreadable() {
    const std::lock_guard guard(keepLock);
    return unreadablePaths;
}

QSet<QString> JSONStore::lost() {
    const std::lock_guard guard(keepLock);
    return lostPaths;
}

bool JSONStore::essentialDataLost() {
    const std::lock_guard guard(keepLock);
    return std::ranges::any_of(lostPaths, isEssential) || std::ranges::any_of(outdatedPaths, holdsCards);
}

bool JSONStore::onlyUnsavedLost() {
    const std::lock_guard guard(keepLock);
    return std::ranges::any_of(outdatedPaths, holdsCards) &&
           std::ranges::none_of(lostPaths + replacedPaths, isEssential);
}

void JSONStore::acceptLoss() {
    const std::lock_guard guard(keepLock);
    acceptedPaths += std::exchange(outdatedPaths, {});
    replacedPaths.clear();
    lostPaths.clear();
}

bool JSONStore::takeAccepted(const QString& path) {
    const std::lock_guard guard(keepLock);
    return acceptedPaths.remove(cleanPath(path));
}

bool JSONStore::holdsCards(const QString& path) {
    return path.endsWith(QLatin1String("/history.json")) || path.endsWith(QLatin1String("/seen-cards.json"));
}

void JSONStore::noteUnsaved(const QString& path, bool isUnsaved) {
    if (!holdsCards(path)) return;
    QFile mark(unsavedMark(path));
    if (isUnsaved)
        (void)mark.open(QIODevice::WriteOnly);  // an empty file finds its place on a full disk, too
    else
        mark.remove();
}
