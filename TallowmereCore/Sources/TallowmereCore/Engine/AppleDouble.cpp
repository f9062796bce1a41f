/*
 * Removes needless companion files below given folders and beside the folders on the way up to the
 * mount point. Each way first asks whether the file system needs it, then tests every candidate by
 * its content and deletes it only if nothing but the provenance mark is found. In doubt the answer
 * is to keep the file, because a companion can hold attributes that exist nowhere else.
 */
#include "Engine/AppleDouble.h"

#include <QDir>
#include <QFileInfo>
#include <QtEndian>

#include "Platform/FolderWalk.h"
#include "Platform/Mounts.h"
#include "Support/ReadFile.h"
#include "Support/TMError.h"

namespace {

constexpr int deepestFolder = 64;
constexpr qint64 largestCompanion = 4096;

bool removeIfNeedless(const QString& companion) {
    return AppleDouble::isProvenanceOnly(companion) && QFile::remove(companion);
}

// The file system below a path; none when there is nothing at the path, as after a drive was pulled.
std::optional<Mount> mountOf(const QString& path) {
    return QFileInfo::exists(path) ? Mounts::holding(path) : std::nullopt;
}

}  // namespace

void AppleDouble::tidy(const QStringList& folders, const std::function<void()>& onEntry) {
    for (const QString& folder : folders) {
        sweep(folder, true, onEntry);
        // A folder's own companion lies beside it, where the sweep of its content does not come.
        sweepAncestors(folder);
    }
}

int AppleDouble::sweep(const QString& folder, bool recursive, const std::function<void()>& onEntry) {
    if (!needsSweep(folder)) return 0;
    const QString root = QDir::cleanPath(folder);
    int removed = 0;
    walkFolder(root, [&](const FolderEntry& entry) {
        if (onEntry) onEntry();
        if (entry.name.startsWith(QLatin1String("._"))) {
            if (removeIfNeedless(root + u'/' + entry.path)) ++removed;
            // Nothing whose name begins with "._" is entered, even if it is a folder.
            return false;
        }
        return recursive && entry.path.count(u'/') < deepestFolder;
    });
    return removed;
}

int AppleDouble::sweepAncestors(const QString& path) {
    if (!needsSweep(path)) return 0;
    const auto mount = mountOf(path);
    if (!mount) return 0;
    int removed = 0;
    QString current = QDir::cleanPath(path);
    // For /Volumes/A/Day/clip.mov this tries /Volumes/A/Day/._clip.mov, then /Volumes/A/._Day, and
    // ends at /Volumes/A. The added slash keeps /Volumes/AB from counting as part of /Volumes/A.
    while (current.startsWith(mount->mountPoint + u'/')) {
        const QFileInfo item(current);
        current = item.path();
        if (removeIfNeedless(current + u"/._"_s + item.fileName())) ++removed;
    }
    return removed;
}

bool AppleDouble::needsSweep(const QString& path) {
    const auto mount = mountOf(path);
    return mount && mount->fileSystem != QLatin1String("apfs") && mount->fileSystem != QLatin1String("hfs");
}

bool AppleDouble::isProvenanceOnly(const QString& companion) {
    const QFileInfo file(companion);
    const QString name = file.fileName();
    if (!name.startsWith(QLatin1String("._")) || name.size() < 3) return false;
    // A companion whose file is missing stays.
    if (!QFileInfo::exists(file.path() + u'/' + name.mid(2))) return false;
    QByteArray content;
    try {
        content = readFile(companion, largestCompanion);
    } catch (const TMError&) {
        return false;
    }
    // The length is given because the mark begins with a zero byte, which would end a C string.
    // The name com.apple.provenance must account for the only "com.apple." in the content; a
    // second one keeps the file.
    return content.startsWith(QByteArrayView("\x00\x05\x16\x07", 4)) && finderInfoIsEmpty(content) &&
           content.count("com.apple.") == 1 && content.contains("com.apple.provenance");
}

bool AppleDouble::finderInfoIsEmpty(const QByteArray& companion) {
    // Numbers are big-endian. Byte 24 begins the number of entries, and 12 bytes for each follow: its kind,
    // where it lies and how long it is.
    constexpr qsizetype firstEntry = 26, entrySize = 12, finderInfoSize = 32;
    constexpr quint32 finderInfo = 9;
    // Too short to list an entry, so there is no Finder info that could be lost.
    if (companion.size() < firstEntry) return true;
    const char* bytes = companion.constData();
    const int entries = qFromBigEndian<quint16>(bytes + 24);
    for (int i = 0; i < entries; ++i) {
        // The entries begin at bytes 26, 38, 50 and so on.
        const qsizetype at = firstEntry + i * entrySize;
        if (at + entrySize > companion.size()) break;
        if (qFromBigEndian<quint32>(bytes + at) != finderInfo) continue;
        const qsizetype start = qFromBigEndian<quint32>(bytes + at + 4);
        // Finder info that lies beyond the end cannot be judged, so it counts as present and the
        // file is kept.
        if (start + finderInfoSize > companion.size()) return false;
        return companion.mid(start, finderInfoSize).count('\0') == finderInfoSize;
    }
    return true;
}
