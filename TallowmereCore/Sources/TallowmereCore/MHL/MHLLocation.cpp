/*
 * Works out where the hash lists of a data folder lie: in its own ascmhl folder, or in a side
 * folder below a report folder further up, which repeats the path from there to the data.
 * candidates() climbs towards the drive to find report folders, side() turns one into a path, and
 * the other look-ups build on both. dataRoot() and anchor() go the opposite way from the path
 * alone, and mirror() brings the remaining places up to the state of one.
 */
#include "MHL/MHLLocation.h"

#include <QDir>

#include "Files/AppLog.h"
#include "Files/SetAside.h"
#include "Files/WholeFile.h"
#include "MHL/ListFiles.h"
#include "MHL/ListedFiles.h"
#include "MHL/MHLChain.h"
#include "Platform/Mounts.h"
#include "Projects/Project.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"
#include "Support/SimpleXML.h"
#include "Support/Text.h"

namespace {

const QString ownFolder = u"ascmhl"_s;

// Where "Prüfsummen" stands in the path of a side folder: REPORTS/Prüfsummen/…
std::optional<qsizetype> checksumPart(const QStringList& parts) {
    // The last such name decides. In "/V/REPORTS/Prüfsummen/A/ascmhl" it is part 3, and part 2
    // must be a report folder.
    for (qsizetype i = parts.size() - 1; i >= 0; --i) {
        if (Text::composed(parts[i]) != Text::composed(MHLLocation::checksumFolder)) continue;
        // parts[0] is the empty text before the first "/".
        return i >= 2 && MHLLocation::isReportFolder(parts[i - 1]) ? std::optional(i) : std::nullopt;
    }
    return std::nullopt;
}

QString joined(const QStringList& parts) {
    const QString path = parts.join(u'/');
    return path.isEmpty() ? u"/"_s : path;
}

}  // namespace

const QString MHLLocation::checksumFolder = u"Prüfsummen"_s;

// An empty folder does not count: there must be a chain file or at least one list.
bool MHLLocation::hasMHL(const QString& folder) {
    const auto status = RawIO::stat(folder);
    if (!status || !S_ISDIR(status->st_mode)) return false;
    if (RawIO::stat(folder + u'/' + MHLChain::fileName)) return true;
    return !MHLChain::looseLists(folder).isEmpty();
}

bool MHLLocation::isReportFolder(const QString& name) {
    return FolderTemplates::reportFolderNames().contains(Text::composed(name));
}

QList<MHLLocation::Candidate> MHLLocation::candidates(const QString& root, int levels) {
    QString current = QDir::cleanPath(root);
    const auto mount = Mounts::holding(current);
    const QString drive = mount ? mount->mountPoint : u"/"_s;
    QStringList rel;
    QList<Candidate> found;
    // For "/V/P/A/B" on a drive at "/V", the loop looks in "/V/P/A", "/V/P" and "/V", if `levels`
    // allows it. A report folder in "/V/P" gets A and B as `rel`. The nearest come first, which
    // the callers rely on.
    for (int level = 0; level < levels && current != drive; ++level) {
        rel.prepend(Paths::name(current));
        current = Paths::parent(current);
        if (current == QLatin1String("/")) break;
        QStringList names = QDir(current).entryList(
            QDir::Dirs | QDir::Hidden | QDir::NoSymLinks | QDir::NoDotAndDotDot, QDir::Unsorted);
        std::sort(names.begin(), names.end(), std::greater<>());
        for (const QString& name : names)
            if (isReportFolder(name)) found << Candidate{current + u'/' + name, rel};
    }
    return found;
}

QString MHLLocation::side(const Candidate& candidate) {
    QString path = ListedFiles::entry(candidate.report, checksumFolder);
    for (const QString& name : candidate.rel) path = ListedFiles::entry(path, name);
    return path + u'/' + ownFolder;
}

// Gives the own folder even when it holds no lists, so a caller that needs some has to ask
// hasMHL(), as writeFolder() does.
QString MHLLocation::folder(const QString& root) {
    const QString own = QDir::cleanPath(root) + u'/' + ownFolder;
    if (hasMHL(own)) return own;
    for (const Candidate& candidate : candidates(root)) {
        const QString folder = side(candidate);
        if (hasMHL(folder)) return folder;
    }
    return own;
}

// Present lists are continued where they lie. New ones go to the side folder when there is a
// report folder, otherwise to the own one.
QString MHLLocation::writeFolder(const QString& root) {
    const QString present = folder(root);
    return hasMHL(present) ? present : allFolders(root).last();
}

// The own folder comes first; writeFolder() relies on this when it takes the last.
QStringList MHLLocation::allFolders(const QString& root) {
    QStringList folders{QDir::cleanPath(root) + u'/' + ownFolder};
    const auto above = candidates(root);
    if (!above.isEmpty()) folders << side(above.first());
    return folders;
}

std::optional<QString> MHLLocation::sumListFolder(const QString& root) {
    const auto above = candidates(root);
    if (above.isEmpty()) return std::nullopt;
    // A report folder that already has lists goes before a nearer one without.
    const auto withLists =
        std::find_if(above.begin(), above.end(), [](const Candidate& c) { return hasMHL(side(c)); });
    return Paths::parent(side(withLists == above.end() ? above.first() : *withLists));
}

std::optional<QString> MHLLocation::sumList(const QString& root) {
    const auto folder = sumListFolder(root);
    if (!folder) return std::nullopt;
    QString name = Paths::name(QDir::cleanPath(root)) + u"_BLAKE3.txt"_s;
    return *folder + u'/' + name.replace(u':', u'_');
}

QString MHLLocation::dataRoot(const QString& mhlFolder) {
    const QString clean = QDir::cleanPath(mhlFolder);
    QStringList parts = clean.split(u'/');
    const auto checksums = checksumPart(parts);
    // With nothing between the checksum folder and the list folder, there is no path to restore.
    // Otherwise "/V/REPORTS/Prüfsummen/A/ascmhl" becomes "/V/A".
    if (!checksums || *checksums + 1 >= parts.size() - 1) return Paths::parent(clean);
    parts.removeLast();
    parts.remove(*checksums - 1, 2);
    return joined(parts);
}

QString MHLLocation::anchor(const QString& listFolder) {
    const QString clean = QDir::cleanPath(listFolder);
    const QStringList parts = clean.split(u'/');
    const auto checksums = checksumPart(parts);
    // For that same path, this gives the report folder, "/V/REPORTS".
    return checksums ? joined(parts.first(*checksums)) : Paths::parent(clean);
}

QStringList MHLLocation::mirror(const QString& from, const QString& root) {
    // A list is old when `from` has it only under its set-aside name; such lists are not counted
    // below.
    const auto isOld = [&](const QString& list) {
        return !RawIO::stat(from + u'/' + list) && RawIO::stat(from + u'/' + SetAside::nameOf(list));
    };
    const auto entriesIn = [&](const QString& folder) -> qsizetype {
        try {
            const MHLChain chain = MHLChain::load(folder);
            return std::ranges::count_if(chain.entries, [&](const auto& list) { return !isOld(list.path); });
        } catch (const TMError&) {
            // A chain that cannot be read counts as empty: at a target it does not stop the copy,
            // but in `from` it makes a target with current entries seem newer.
            return 0;
        }
    };
    const qsizetype count = entriesIn(from);
    QStringList behind;
    for (const QString& folder : allFolders(root)) {
        if (Text::composed(QDir::cleanPath(folder)) == Text::composed(QDir::cleanPath(from))) continue;
        try {
            if (entriesIn(folder) > count) throw TMError::io(u"replace newer lists"_s, EEXIST);
            const HeldFolder place = ListFiles::open(folder);
            // The chain may only be replaced once all lists are there; a list that cannot be
            // copied ends the work on this folder before that.
            if (const QStringList leftOut = ListFiles::copyMissing(from, place); !leftOut.isEmpty())
                throw TMError::io(u"read "_s + from + u'/' + leftOut.first(), EIO);
            const QString chain = from + u'/' + MHLChain::fileName;
            if (RawIO::stat(chain))
                WholeFile::save(place, MHLChain::fileName, readFile(chain, SimpleXML::sidecarLimit), true);
            // Only lists that `from` has set aside too are moved; others that lie here stay.
            QStringList old = MHLChain::looseLists(folder);
            old.removeIf([&](const QString& list) { return !isOld(list); });
            ListFiles::setAside(place, old);
        } catch (const TMError& error) {
            AppLog::write(u"hash lists not copied to "_s + folder + u": "_s + error.description());
            behind << folder;
        }
    }
    return behind;
}
