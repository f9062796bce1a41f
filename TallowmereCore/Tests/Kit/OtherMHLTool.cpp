/*
 * Walks a folder tree and compares it with the lists in its "ascmhl" folders, noting each
 * difference as a line of text. The lists of one folder are merged into a single history, and the
 * walk uses that up: a file that is found takes its entry out, so what is left at the end is
 * missing. A subfolder with lists of its own starts the same check again with its own history.
 * Sealing writes a list that holds nothing but references, which the check then tests for
 * existence.
 */
#include "Kit/OtherMHLTool.h"

#include <fnmatch.h>

#include <QDir>
#include <QDirIterator>
#include <QXmlStreamReader>
#include <stdexcept>

#include "Hashing/Hashing.h"
#include "Kit/TestFiles.h"

namespace {

const QString listFolder = u"ascmhl"_s;

struct History {
    QMap<QString, std::pair<HashAlgorithm, QString>> originals;  // by path
    QStringList ignored{listFolder, u".DS_Store"_s};
    QStringList references;
    QStringList lists;
};

// Gives 1 for "0001_sealed_2026-03-01_200000Z.mhl". A name without a leading number gives 0 and
// sorts first.
int numberOf(const QString& list) {
    return QFileInfo(list).fileName().section(u'_', 0, 0).toInt();
}

// Adds one list to the history. It must be called in the order of the lists, since the first
// original of a path wins.
void read(const QString& list, History& history) {
    const QByteArray content = TestFiles::read(list);
    QXmlStreamReader xml(content);
    QString path;
    bool isFile = false;
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement) continue;
        const QString name = xml.name().toString();
        const auto algorithm = fromRawValue<HashAlgorithm>(name);
        if (name == u"hash" || name == u"directoryhash" || name == u"hashlistreference") {
            // Paths also stand in folder hashes and references, so the enclosing element decides
            // what the path and checksums that follow belong to.
            isFile = name == u"hash";
        } else if (name == u"path") {
            path = xml.readElementText();
            if (path.endsWith(u".mhl") && !isFile) history.references << path;
        } else if (name == u"pattern") {
            history.ignored << xml.readElementText();
        } else if (algorithm && isFile) {
            const bool isOriginal = xml.attributes().value(u"action"_s) == u"original"_s;
            const QString hash = xml.readElementText();
            if (isOriginal && !history.originals.contains(path)) history.originals[path] = {*algorithm, hash};
        }
    }
    // The loop also ends at broken XML, which would otherwise pass for a short list.
    if (xml.hasError()) throw std::runtime_error(qPrintable(list + ": " + xml.errorString()));
}

History historyOf(const QString& root) {
    History history;
    QDirIterator all(root + u'/' + listFolder, {"*.mhl"}, QDir::Files | QDir::Hidden,
                     QDirIterator::Subdirectories);
    while (all.hasNext()) history.lists << all.next();
    std::ranges::sort(history.lists, [](const QString& a, const QString& b) {
        return numberOf(a) != numberOf(b) ? numberOf(a) < numberOf(b) : a < b;
    });
    for (const QString& list : std::as_const(history.lists)) read(list, history);
    return history;
}

bool isIgnored(const QString& name, const History& history) {
    return std::ranges::any_of(history.ignored, [&](const QString& pattern) {
        return fnmatch(qPrintable(pattern), qPrintable(name), 0) == 0;
    });
}

void check(const QString& root, QStringList& problems) {
    History history = historyOf(root);
    if (history.lists.isEmpty()) problems << "no lists " + root;
    for (const QString& list : std::as_const(history.references))
        if (!QFile::exists(root + u'/' + list)) problems << "no such list " + list;

    const std::function<void(const QString&)> look = [&](const QString& folder) {
        for (const QString& name :
             QDir(root + u'/' + folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot)) {
            if (isIgnored(name, history)) continue;
            const QString path = folder + name;
            const QString full = root + u'/' + path;
            if (QFileInfo(full).isDir()) {
                // The files of such a folder are left to its own lists. If the history out here
                // names them too, they stay in it and count as missing.
                if (historyOf(full).lists.isEmpty())
                    look(path + u'/');
                else
                    check(full, problems);
                continue;
            }
            const auto original = history.originals.constFind(path);
            if (original == history.originals.constEnd())
                problems << "unknown " + path;
            else if (Hashing::hash(TestFiles::read(full), original->first) != original->second)
                problems << "differs " + path;
            history.originals.remove(path);
        }
    };
    look({});
    for (const QString& path : history.originals.keys()) problems << "missing " + path;
}

}  // namespace

QStringList OtherMHLTool::problems(const QString& root) {
    QStringList problems;
    check(root, problems);
    return problems;
}

void OtherMHLTool::seal(const QString& root) {
    QByteArray references;
    QDirIterator all(root, {"*.mhl"}, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    // The names are gathered before the new list is written, so it can't refer to itself.
    while (all.hasNext())
        references += "<hashlistreference><path>" + QDir(root).relativeFilePath(all.next()).toUtf8() +
                      "</path><c4>c4</c4></hashlistreference>";
    TestFiles::write(root + u'/' + listFolder + u"/0001_sealed_2026-03-01_200000Z.mhl"_s,
                     "<hashlist version=\"2.0\" xmlns=\"urn:ASC:MHL:v2.0\"><creatorinfo/><processinfo/>"
                     "<references>" +
                         references + "</references></hashlist>");
}
