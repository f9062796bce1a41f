/*
 * Reads, checks and writes the chain file, which names the hash lists of a folder with their
 * sequence numbers and c4 checksums. load() keeps the entries in the order of the file, and save()
 * writes them sorted by number. verify() compares the entries with the lists on the drive, while
 * looseLists() goes by the folder alone and ignores the chain.
 */
#include "MHL/MHLChain.h"

#include <errno.h>

#include <QDir>

#include "Files/RawIO.h"
#include "Files/WholeFile.h"
#include "MHL/ListFiles.h"
#include "MHL/XMLOut.h"
#include "Scan/FileScanner.h"
#include "Support/Numbers.h"
#include "Support/SimpleXML.h"

namespace {

// A list that is missing, too large, no regular file or unreadable gives no id in each case, and
// verify() reports all of these as missing.
std::optional<QString> idOf(const QString& folder, const QString& name) {
    const auto path = MHLChain::file(folder, name);
    if (!path) return std::nullopt;
    try {
        return RawIO::hashFile(*path, {HashAlgorithm::c4}, 8 * 1024 * 1024).value(HashAlgorithm::c4);
    } catch (const TMError&) {
        return std::nullopt;
    }
}

}  // namespace

const QString MHLChain::fileName = u"ascmhl_chain.xml"_s;

MHLChain MHLChain::load(const QString& folder) {
    std::shared_ptr<XMLNode> document;
    try {
        document = SimpleXML::parseFile(folder + u'/' + fileName);
    } catch (const TMError& error) {
        // No chain file means an empty chain. Other errors are passed on, so that a chain that
        // cannot be read is not mistaken for none.
        if (error.errorNumber() == ENOENT) return {};
        throw;
    }
    const auto text = [](const XMLNode& node, const QString& name) {
        const auto child = node.child(name);
        return child ? child->text : QString();
    };
    MHLChain chain;
    for (const auto& node : document->all(u"hashlist"_s)) {
        const auto number = Numbers::whole(node->attributes.value(u"sequencenr"_s));
        // A list has to be able to follow the last one.
        constexpr qint64 most = std::numeric_limits<qint32>::max();
        // The bounds themselves are excluded: 2147483647 becomes 0, while 2147483646 is kept and
        // its successor still fits into 32 bits.
        const bool isSensible = number && *number > -most && *number < most;
        // An entry without a sensible number is kept with 0 and not dropped, so verify() still
        // checks its list.
        chain.entries << Entry{isSensible ? *number : 0, text(*node, u"path"_s), text(*node, u"c4"_s)};
    }
    return chain;
}

QList<MHLChain::Entry> MHLChain::inOrder() const {
    QList<Entry> sorted = entries;
    // Stable, so that entries with the same number, such as several with 0, keep their order from
    // the file.
    std::stable_sort(sorted.begin(), sorted.end(),
                     [](const Entry& a, const Entry& b) { return a.sequence < b.sequence; });
    return sorted;
}

void MHLChain::save(const QString& folder) const {
    XMLOut xml;
    xml.open("ascmhldirectory xmlns=\"urn:ASC:MHL:DIRECTORY:v2.0\"");
    for (const Entry& entry : inOrder()) {
        xml.open("hashlist sequencenr=\"" + QByteArray::number(entry.sequence) + '"');
        xml.leaf("path", entry.path);
        xml.leaf("c4", entry.c4);
        xml.close("hashlist");
    }
    xml.close("ascmhldirectory");
    // Opening the folder this way makes it when it is missing.
    WholeFile::save(ListFiles::open(folder), fileName, xml.text(), true);
}

std::optional<QString> MHLChain::file(const QString& folder, const QString& name) {
    // "." and ".." are no regular files.
    if (name.isEmpty() || name.contains(u'/') || name.contains(QChar::Null)) return std::nullopt;
    const QString path = folder + u'/' + name;
    const auto status = RawIO::stat(path);
    const bool isList = status && S_ISREG(status->st_mode) && status->st_size <= SimpleXML::hashListLimit;
    return isList ? std::optional(path) : std::nullopt;
}

QList<QString> MHLChain::verify(const QString& folder) const {
    QList<QString> problems;
    // Goes by the entries alone: a list in the folder that the chain does not name is no problem
    // here.
    for (const Entry& entry : entries) {
        const auto id = idOf(folder, entry.path);
        if (!id)
            problems << u"missing "_s + entry.path;
        else if (*id != entry.c4)
            problems << u"c4 mismatch "_s + entry.path;
    }
    return problems;
}

QStringList MHLChain::looseLists(const QString& folder) {
    QStringList names = QDir(folder).entryList(QDir::Files | QDir::Hidden | QDir::System, QDir::Unsorted);
    // "._0001_A001.mhl" is what a Mac leaves beside a list.
    names.removeIf([](const QString& name) {
        return !name.endsWith(QLatin1String(".mhl")) || FileScanner::isSystemName(name);
    });
    // The folder is listed unsorted, so this gives the same order each time. Numbers sort rightly
    // only with leading zeros: "0002" comes before "0010", but "10" before "2".
    std::sort(names.begin(), names.end());
    return names;
}
