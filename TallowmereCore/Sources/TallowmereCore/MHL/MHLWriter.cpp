/*
 * Turns hashed files and folders into a numbered XML hash list, stores it in the root's list
 * folder and enters it in the chain file. Both ways of adding a list go through save, which has
 * Document build the whole text in memory, picks a free name and gives back a chain entry with the
 * C4 id of that text. Document checks the paths and computes the folder checksums in its
 * constructor, before any text is built. The list is saved before the chain that names it, and the
 * mirroring to other places comes last.
 */
#include "MHL/MHLWriter.h"

#include <QDateTime>
#include <QDir>
#include <cmath>

#include "Files/SetAside.h"
#include "Files/WholeFile.h"
#include "Hashing/C4.h"
#include "MHL/ListFiles.h"
#include "MHL/MHLDirectoryHasher.h"
#include "MHL/MHLLocation.h"
#include "MHL/XMLOut.h"
#include "Support/ISO8601.h"
#include "Support/Paths.h"

namespace {

// Number 7 for a folder A001 gives "0007_A001_", then the UTC date and time and "Z.mhl". Numbers
// above 9999 simply take more digits. Colons and control characters in the folder's name become
// underscores.
QString nameOfList(qint64 sequence, const QString& root, Date date) {
    QString folder = Paths::name(QDir::cleanPath(root));
    for (QChar& c : folder)
        if (c == u':' || c < u' ') c = u'_';
    // With number and date it still has to be a file name.
    folder = Paths::shortened(folder, 200);
    // Rounds down, where the cast alone would round towards zero: half a second before 1970 is -1,
    // not 0.
    const QDateTime utc = QDateTime::fromSecsSinceEpoch(qint64(std::floor(secondsSince1970(date))), Qt::UTC);
    // The three parts are filled in by one call, so a folder name that itself contains "%3" is
    // left as it is.
    return u"%1_%2_%3Z.mhl"_s.arg(u"%1"_s.arg(sequence, 4, 10, QLatin1Char('0')), folder,
                                  utc.toString(u"yyyy-MM-dd_HHmmss"_s));
}

// Builds the text of one list.
class Document {
public:
    // Keeps references to the writer and the files, so both have to outlive this object.
    Document(const MHLWriter& writer, Date now, const QList<MHLWriter::FileInput>& files,
             const QStringList& directories)
        : writer(writer), files(files), now(date(now)) {
        QStringList paths;
        paths.reserve(files.size());
        for (const MHLWriter::FileInput& file : files) {
            // Escaping would put a replacement character into the path, and the list would then
            // name a file that does not exist. So the whole list is refused before anything is
            // written.
            if (!XMLOut::canHold(file.path)) {
                throw TMError::message(
                    ::text("Dateiname mit Zeichen, die eine Prüfliste nicht enthalten kann: %1",
                           "File name with characters that a checksum list cannot hold: %1", file.path));
            }
            paths << file.path;
        }
        // The tree's file entries are indexes into `files`, so `paths` must keep exactly the same
        // order and length.
        tree = mhlTree(paths, directories);
        for (const HashAlgorithm algorithm : allCases<HashAlgorithm>()) {
            // A folder has a checksum only in algorithms that all files have.
            const auto has = [&](const MHLWriter::FileInput& file) {
                return file.hashes.contains(algorithm);
            };
            // The test for an empty list is needed because all_of is true for no files at all.
            if (!inASCMHL(algorithm) || files.isEmpty() || !std::all_of(files.begin(), files.end(), has))
                continue;
            folders[algorithm] = MHLDirectoryHasher::compute(
                tree, [&](qsizetype file) { return files[file].hashes[algorithm]; }, algorithm);
        }
    }

    // Call it once for each object: the XML is appended to a member that is not cleared.
    QByteArray text(const QString& process, const QStringList& ignore,
                    const QMap<QString, Date>& folderDates) {
        // The tag is written between the brackets as given, so attributes can go with it. The
        // matching close names the element alone.
        xml.open("hashlist version=\"2.0\" xmlns=\"urn:ASC:MHL:v2.0\"");
        writeCreator();
        xml.open("processinfo");
        xml.leaf("process", process);
        if (!folders.isEmpty()) {
            xml.open("roothash");
            // The empty path stands for the root itself in the results of the folder hasher.
            writeFolderHashes({});
            xml.close("roothash");
        }
        xml.open("ignore");
        for (const QString& pattern : ignore) xml.leaf("pattern", pattern);
        xml.close("ignore");
        xml.close("processinfo");
        writeEntries(folderDates);
        xml.close("hashlist");
        return xml.text();
    }

private:
    void writeCreator() {
        const MHLCreator& creator = writer.creator;
        xml.open("creatorinfo");
        xml.leaf("creationdate", QString::fromLatin1(now));
        xml.leaf("hostname", creator.hostname);
        // Attributes are written as they are, unlike the value, so the version has to be escaped
        // here.
        xml.leaf("tool", creator.tool, "version=\"" + XMLOut::escape(creator.toolVersion) + '"');
        const auto optional = [&](const char* name, const std::optional<QString>& value) {
            if (value && !value->isEmpty()) xml.leaf(name, *value);
        };
        optional("author", creator.author);
        optional("location", creator.location);
        optional("comment", creator.comment);
        xml.close("creatorinfo");
    }

    // The format has no place for an empty list, nor for a folder without checksums.
    void writeEntries(const QMap<QString, Date>& folderDates) {
        if (files.isEmpty()) return;
        xml.open("hashes");
        for (const MHLTreeEntry& entry : tree) {
            if (!entry.isFolder()) {
                writeFile(files[entry.file]);
            } else if (!folders.isEmpty()) {
                // A folder whose date is not known is still listed, just without the attribute.
                const auto date = folderDates.constFind(entry.path);
                xml.open("directoryhash");
                xml.leaf("path", entry.path,
                         date == folderDates.constEnd()
                             ? QByteArray()
                             : "lastmodificationdate=\"" + this->date(*date) + '"');
                writeFolderHashes(entry.path);
                xml.close("directoryhash");
            }
        }
        xml.close("hashes");
    }

    void writeFile(const MHLWriter::FileInput& file) {
        xml.open("hash");
        xml.leaf("path", file.path,
                 "size=\"" + QByteArray::number(file.size) + '"' +
                     (file.modification ? " lastmodificationdate=\"" + date(*file.modification) + '"'
                                        : QByteArray()));
        // Formats a date only when it differs from that of the file before. The member starts with
        // the text that belongs to its default date, so the first file needs no special case.
        if (file.hashDate != lastDate) {
            lastDate = file.hashDate;
            lastDateText = date(lastDate);
        }
        const QByteArray attributes =
            "action=\"" + rawValue(file.action).toLatin1() + "\" hashdate=\"" + lastDateText + '"';
        // Checksums in algorithms that the format does not know are left out; the rest of the
        // file's entry stays.
        for (auto hash = file.hashes.begin(); hash != file.hashes.end(); ++hash)
            if (inASCMHL(hash.key())) xml.leaf(rawValue(hash.key()).toLatin1(), hash.value(), attributes);
        xml.close("hash");
    }

    // Writes a "content" and a "structure" element, each with one checksum for every algorithm in
    // `folders`. The pointer to member picks which of the two values is taken.
    void writeFolderHashes(const QString& path) {
        const auto write = [&](const char* tag, QString MHLDirectoryHasher::Hashes::*value) {
            xml.open(tag);
            for (auto folder = folders.begin(); folder != folders.end(); ++folder)
                xml.leaf(rawValue(folder.key()).toLatin1(), (*folder)[path].*value,
                         "hashdate=\"" + now + '"');
            xml.close(tag);
        };
        write("content", &MHLDirectoryHasher::Hashes::content);
        write("structure", &MHLDirectoryHasher::Hashes::structure);
    }

    QByteArray date(Date date) const { return ISO8601::string(date, writer.timeZone, false).toLatin1(); }

    // The order of these members matters: `now` and `lastDateText` are made by date(), which needs
    // `writer`, and `lastDateText` also needs `lastDate`.
    const MHLWriter& writer;
    const QList<MHLWriter::FileInput>& files;
    const QByteArray now;
    std::vector<MHLTreeEntry> tree;
    QMap<HashAlgorithm, QMap<QString, MHLDirectoryHasher::Hashes>> folders;  // by path; none when empty
    XMLOut xml;
    Date lastDate;  // nearly all files of a list share one
    QByteArray lastDateText = date(lastDate);
};

}  // namespace

// These patterns stand in every list that save writes, ahead of those of the caller.
const QStringList& MHLWriter::defaultIgnore() {
    static const QStringList patterns{u".DS_Store"_s, u"ascmhl"_s, u"ascmhl/"_s};
    return patterns;
}

// Extends the chain that is there: its old entries are kept, and the new one goes to the end.
QString MHLWriter::writeGeneration(const QString& root, const QList<FileInput>& files,
                                   const QStringList& directories, const QString& process,
                                   const QStringList& extraIgnore,
                                   const QMap<QString, Date>& directoryModDates) const {
    const QString folder = MHLLocation::writeFolder(root);
    const HeldFolder place = ListFiles::open(folder);
    MHLChain chain = MHLChain::load(folder);
    // Counts from the highest number and not from the number of entries: after 1, 2 and 5 comes 6.
    // An empty chain begins with 1.
    qint64 last = 0;
    for (const MHLChain::Entry& entry : chain.entries) last = std::max(last, entry.sequence);
    chain.entries << save(place, root, last + 1,
                          {files, directories, process, extraIgnore, directoryModDates});
    // Only now, when the list is saved, may the chain name it. If saving the list throws, the old
    // chain remains as it was.
    chain.save(folder);
    MHLLocation::mirror(folder, root);
    return folder + u'/' + chain.entries.last().path;
}

// Whenever this ends, the chain names lists that are there: the old ones, or the new one, which has all that
// they had. What is left over then is found by the next copy (MHLJob).
QString MHLWriter::beginHistory(const QString& root, const QList<FileInput>& files,
                                const QStringList& directories, const QString& process,
                                const QStringList& extraIgnore) const {
    const QString folder = MHLLocation::writeFolder(root);
    const HeldFolder place = ListFiles::open(folder);
    // The old chain is not loaded, so the new one has this single entry with number 1.
    const MHLChain chain{{save(place, root, 1, {files, directories, process, extraIgnore, {}})}};
    chain.save(folder);
    QStringList old = MHLChain::looseLists(folder);
    // The new list lies in the same folder by now and must not be set aside with the old ones.
    old.removeOne(chain.entries.first().path);
    ListFiles::setAside(place, old);
    MHLLocation::mirror(folder, root);
    return folder + u'/' + chain.entries.first().path;
}

// Leaves the chain file alone: until the caller saves the returned entry there, the chain does not
// name the new list.
MHLChain::Entry MHLWriter::save(const HeldFolder& place, const QString& root, qint64 sequence,
                                const Content& content) const {
    QStringList ignore = defaultIgnore() + content.extraIgnore;
    // Keeps the first of equal patterns, so a default that the caller repeats stays in its place
    // at the front.
    ignore.removeDuplicates();
    // Read once, so that the creation date, the folder hash dates and the first choice of file
    // name agree.
    const Date now = clock.now();
    const QByteArray text = Document(*this, now, content.files, content.directories)
                                .text(content.process, ignore, content.directoryModDates);
    // Of two histories that begin in the same second, each list has a name of its own.
    QString name = nameOfList(sequence, root, now);
    // Names under which a list was set aside count as taken too. Each round moves the time in the
    // name one second on from the real one; the dates inside the list do not change.
    for (int later = 1; place.stat(name) || place.stat(SetAside::nameOf(name)); ++later)
        name = nameOfList(sequence, root, now + std::chrono::seconds(later));
    WholeFile::save(place, name, text, false);
    // The id is taken from the same bytes that were saved, without reading the file again.
    return {sequence, name, C4::id(text)};
}
