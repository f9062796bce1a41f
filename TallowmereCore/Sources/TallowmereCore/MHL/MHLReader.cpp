/*
 * Turns ASC MHL lists into generations and boils these down to one entry per file. `fullHistory`
 * walks the lists in chain order and has `read` parse each; there ListReader takes the entries one
 * at a time during parsing, and the remaining elements are picked from the document afterwards.
 * `latestHashes` and `expectedHashes` go through the generations oldest first: renames are
 * applied, then file entries are folded into what is known under their key. Both depend on that
 * order, since later values can overwrite earlier ones.
 */
#include "MHL/MHLReader.h"

#include "Files/AppLog.h"
#include "MHL/ListedFiles.h"
#include "MHL/MHLChain.h"
#include "MHL/MHLLocation.h"
#include "Support/ISO8601.h"
#include "Support/Numbers.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"
#include "Support/SimpleXML.h"
#include "Support/Text.h"

namespace {

const QString creatorInfo = u"creatorinfo"_s;
const QString processInfo = u"processinfo"_s;
const QString contentName = u"content"_s;
const QString structureName = u"structure"_s;
const QString pathName = u"path"_s;
const QString previousPathName = u"previousPath"_s;
const QString hashDateName = u"hashdate"_s;
const QString modificationName = u"lastmodificationdate"_s;

// Checksums are compared as strings. C4 IDs are case-sensitive, while the others are hex, which
// tools may write in capitals.
QString valueOf(const XMLNode& node, HashAlgorithm algorithm) {
    return algorithm == HashAlgorithm::c4 ? node.text : node.text.toLower();
}

std::optional<QString> textOf(const std::shared_ptr<XMLNode>& parent, const QString& name) {
    const auto node = parent ? parent->child(name) : nullptr;
    return node ? std::optional(node->text) : std::nullopt;
}

QMap<HashAlgorithm, QString> hashesIn(const std::shared_ptr<XMLNode>& node) {
    QMap<HashAlgorithm, QString> hashes;
    if (!node) return hashes;
    for (const auto& child : node->children)
        if (const auto algorithm = fromRawValue<HashAlgorithm>(child->name))
            hashes[*algorithm] = valueOf(*child, *algorithm);
    return hashes;
}

// Fills a generation from the elements of its list.
class ListReader {
public:
    ListReader(const QString& root, MHLGeneration& generation) : files(root), generation(generation) {}

    void read(const XMLNode& entry) {
        const auto path = entry.child(pathName);
        if (!path) return;
        if (entry.name == QLatin1String("hash")) {
            generation.files << file(entry, *path);
        } else if (entry.name == QLatin1String("directoryhash")) {
            generation.directories << MHLDirectoryEntry{name(*path), date(*path, modificationName),
                                                        hashesIn(entry.child(contentName)),
                                                        hashesIn(entry.child(structureName))};
        }
    }

private:
    MHLFileEntry file(const XMLNode& entry, const XMLNode& path) {
        MHLFileEntry file{name(path), 0, date(path, modificationName), {}};
        // A size that is missing, negative or no number becomes 0, which the verifier takes as
        // unknown and does not compare.
        if (const auto size = path.attr(u"size"_s))
            file.size = quint64(std::max<qint64>(0, Numbers::whole(*size).value_or(0)));
        if (const auto before = entry.child(previousPathName)) file.previousPath = before->text;
        for (const auto& child : entry.children) {
            const auto algorithm = fromRawValue<HashAlgorithm>(child->name);
            if (!algorithm) continue;
            const QString action = child->attr(u"action"_s).value_or(QString());
            file.hashes << MHLHashValue{*algorithm, valueOf(*child, *algorithm),
                                        fromRawValue<MHLAction>(action), date(*child, hashDateName)};
        }
        return file;
    }

    // Names may begin or end with a blank or a line break, but tools also lay out their lists with them. The
    // name counts as it stands, unless only the trimmed one exists or the text begins on a line of its own.
    QString name(const XMLNode& path) {
        if (path.rawText == path.text) return path.text;
        const auto exists = [&](const QString& name) {
            const auto place = files.find(name);
            return place && place->size;
        };
        // The raw form is tried first, so a file that really ends in a blank is found even beside
        // one with the trimmed name. If neither exists, " a.mov" keeps its blank, while a text
        // that starts with a line break is trimmed.
        if (exists(path.rawText)) return path.rawText;
        return path.rawText.startsWith(u'\n') || exists(path.text) ? path.text : path.rawText;
    }

    // Most dates of a list are the same.
    std::optional<Date> date(const XMLNode& node, const QString& attribute) {
        const auto text = node.attr(attribute);
        if (!text) return std::nullopt;
        // One remembered date per attribute: modification and hash dates alternate within an entry
        // and would push each other out of a single slot.
        auto& [lastText, lastDate] = last[attribute];
        if (*text != lastText) {
            lastText = *text;
            lastDate = ISO8601::parse(*text);
        }
        return lastDate;
    }

    ListedFiles files;
    MHLGeneration& generation;
    QMap<QString, std::pair<QString, std::optional<Date>>> last;
};

bool isDoubtful(const MHLFileEntry& file) {
    return std::any_of(file.hashes.begin(), file.hashes.end(),
                       [](const MHLHashValue& hash) { return hash.action == MHLAction::failed; });
}

// Replaces algorithm by algorithm: xxh64=a, md5=b folded with md5=c gives xxh64=a, md5=c. Path and
// modification date stay those of the older entry.
void fold(MHLFileEntry& known, const MHLFileEntry& newer) {
    for (const MHLHashValue& hash : newer.hashes) {
        known.hashes.removeIf([&](const MHLHashValue& old) { return old.algorithm == hash.algorithm; });
        known.hashes << hash;
    }
    known.size = newer.size;
}

// What is known of a renamed file belongs to its new name. Files can have changed names with each other.
// Gives the old keys by the new ones.
QMap<QString, QString> followRenames(const MHLGeneration& list, MHLReader::Entries& entries) {
    // `moved` is filled from the untouched entries, so each rename sees the state before this
    // list. With A renamed to B and B to A, both are copied before either is removed.
    QMap<QString, QString> renamed;
    MHLReader::Entries moved;
    for (const MHLFileEntry& file : list.files) {
        if (!file.previousPath) continue;
        const QString from = MHLReader::key(*file.previousPath), to = MHLReader::key(file.path);
        const auto known = entries.constFind(from);
        if (known == entries.constEnd() || from == to) continue;
        moved.insert(to, *known);
        moved[to].path = file.path;
        renamed.insert(to, from);
    }
    // Old keys have to go before the new ones come in: after a swap both new keys are also old
    // ones, and removing last would delete both files.
    for (const QString& from : std::as_const(renamed)) entries.remove(from);
    entries.insert(moved);
    return renamed;
}

}  // namespace

// An "ü" stored as one character and one stored as "u" with a combining mark give the same key.
QString MHLReader::key(const QString& path) {
    return Text::composed(path);
}

MHLGeneration MHLReader::read(const QString& file, qint64 sequence) {
    MHLGeneration generation;
    generation.sequence = sequence;
    generation.fileName = Paths::name(file);
    ListReader list(MHLLocation::dataRoot(Paths::parent(file)), generation);
    // The callback fills the generation while the file is parsed, so the ListReader has to exist
    // before. The root element is checked only afterwards; the throw then discards what was
    // collected.
    const auto document = SimpleXML::parseList(readFile(file, SimpleXML::hashListLimit), u"hashes"_s,
                                               [&](const XMLNode& entry) { list.read(entry); });
    if (document->name != QLatin1String("hashlist")) {
        throw TMError::message(
            text("Keine ASC-MHL-v2-Datei: %1", "Not an ASC MHL v2 file: %1", generation.fileName));
    }
    const auto creator = document->child(creatorInfo);
    if (const auto date = textOf(creator, u"creationdate"_s)) generation.creationDate = ISO8601::parse(*date);
    generation.hostname = textOf(creator, u"hostname"_s);
    generation.tool = textOf(creator, u"tool"_s);
    if (const auto references = document->child(u"references"_s))
        for (const auto& reference : references->childrenNamed(u"hashlistreference"_s))
            if (const auto path = textOf(reference, pathName)) generation.references << *path;
    const auto process = document->child(processInfo);
    if (!process) return generation;
    generation.process = textOf(process, u"process"_s);
    if (const auto root = process->child(u"roothash"_s)) {
        generation.root = MHLDirectoryEntry{
            {}, std::nullopt, hashesIn(root->child(contentName)), hashesIn(root->child(structureName))};
    }
    if (const auto ignore = process->child(u"ignore"_s))
        for (const auto& pattern : ignore->childrenNamed(u"pattern"_s))
            generation.ignorePatterns << pattern->text;
    return generation;
}

MHLReader::History MHLReader::fullHistory(const QString& root, const std::function<void()>& onList) {
    const QString folder = MHLLocation::folder(root);
    if (!MHLLocation::hasMHL(folder)) return {};
    QList<MHLChain::Entry> lists = MHLChain::load(folder).inOrder();
    // Without chain entries the files themselves are taken. The sequence comes from the first four
    // characters, "0003" giving 3; a name without such a number gets its place, the second one 2.
    if (lists.isEmpty()) {
        const QStringList names = MHLChain::looseLists(folder);
        for (qsizetype i = 0; i < names.size(); ++i)
            lists << MHLChain::Entry{
                Numbers::whole(QStringView(names[i]).left(4)).value_or(i + 1), names[i], {}};
    }
    History history;
    for (const MHLChain::Entry& list : lists) {
        // Called outside the try, so that an error it throws ends the reading instead of marking a
        // list as unreadable.
        if (onList) onList();
        const auto file = MHLChain::file(folder, list.path);
        if (!file) continue;
        try {
            history.generations << read(*file, list.sequence);
        } catch (const TMError& error) {
            AppLog::write(u"hash list "_s + *file + u" left out: "_s + error.description());
            history.unreadable << list.path;
        }
    }
    return history;
}

QList<MHLGeneration> MHLReader::history(const QString& root) {
    return fullHistory(root).generations;
}

MHLReader::Entries MHLReader::latestHashes(const QList<MHLGeneration>& generations) {
    Entries entries;
    for (const MHLGeneration& generation : generations) {
        // Renames come first because the list's own entries already use the new names, and would
        // otherwise start new files without the older checksums.
        followRenames(generation, entries);
        for (const MHLFileEntry& file : generation.files) {
            const auto known = entries.find(key(file.path));
            if (known == entries.end())
                entries.insert(key(file.path), file);
            else
                fold(*known, file);
        }
    }
    return entries;
}

MHLReader::Entries MHLReader::expectedHashes(const QList<MHLGeneration>& generations) {
    Entries entries;
    QSet<QString> unproved;  // files of which nothing but failed checks is known
    for (const MHLGeneration& generation : generations) {
        const bool isTransfer = generation.process == QLatin1String("transfer");
        // The copy is needed for swaps: if A is unproved and B is good, the marks of both are
        // dropped, and then B alone gets one because `before` still knows A.
        const QSet<QString> before = unproved;
        const auto renamed = followRenames(generation, entries);
        for (const QString& from : renamed) unproved.remove(from);
        for (auto name = renamed.begin(); name != renamed.end(); ++name)
            if (before.contains(*name)) unproved.insert(name.key());
        for (const MHLFileEntry& file : generation.files) {
            const QString path = key(file.path);
            const bool isFailedCheck = !isTransfer && isDoubtful(file);
            const auto known = entries.find(path);
            if (known == entries.end()) {
                entries.insert(path, file);
                if (isFailedCheck) unproved.insert(path);
                continue;
            }
            // More than failed checks is known here, so the whole entry is dropped, its size too:
            // with xxh64=a known, a failed check with xxh64=b leaves a.
            if (isFailedCheck && !unproved.contains(path)) continue;
            // Nothing is left of failed checks once a good one comes.
            const bool startsAfresh = isTransfer || (!isFailedCheck && unproved.contains(path));
            // Clearing also removes algorithms that the new entry lacks: a transfer with only
            // xxh64 drops an old md5. An entry without checksums clears nothing, and an unproved
            // file stays unproved.
            if (startsAfresh && !file.hashes.isEmpty()) {
                known->hashes.clear();
                unproved.remove(path);
            }
            // Failed checks of a file that is still unproved also end here, so the latest of them
            // counts: b, then c, leaves c until a good check clears it.
            fold(*known, file);
        }
    }
    return entries;
}
