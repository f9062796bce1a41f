/*
 * Finds out how much of a card lies in one folder on several drives. The public questions go
 * through askAll, which gives each Drive its own thread and waits for the answers, so a Drive's
 * caches and its silent flag are touched by one thread at a time and need no lock. A Drive answers
 * from its caches or hands the disk work to ask, which gives up on a drive that does not respond.
 * The work carries its own copies of the scan and the other inputs instead of reading them through
 * the CardOnDrives. Whose folder it is gets decided in compare, and canContinue weighs that
 * against the caller's claim.
 */
#include "Planning/CardOnDrives.h"

#include <QFile>
#include <QSet>
#include <filesystem>
#include <future>

#include "Cards/MediaTypes.h"
#include "Files/AppLog.h"
#include "Files/RawIO.h"
#include "Planning/SameContent.h"
#include "Scan/FileScanner.h"
#include "Support/Paths.h"
#include "Support/Text.h"

namespace {

// Whether a folder holds anything that somebody put there. One that cannot be listed holds nothing.
bool nonEmptyDir(const QString& folder) {
    namespace fs = std::filesystem;
    // With an error code the iterator reports failures instead of throwing: a folder that is
    // missing or cannot be read ends the loop, and the answer is false.
    std::error_code error;
    for (fs::directory_iterator entry(QFile::encodeName(folder).toStdString(), error), end;
         !error && entry != end; entry.increment(error))
        if (!FileScanner::isSystemName(QFile::decodeName(entry->path().filename().c_str()))) return true;
    return false;
}

// Whether a folder holds no other files than those of the card, now or when its copy was stopped.
bool holdsOnly(const ScanResult& card, const QStringList& before, const QString& folder, Heartbeat& heart) {
    const ScanResult there = FileScanner().scan(folder, [&] { heart.beat(); });
    // Something that could not be read may be a stranger's, so a folder that was scanned only in
    // part never passes.
    if (!there.unreadable.isEmpty()) return false;
    QSet<QString> paths;  // drives may spell them in another Unicode form
    for (const ScannedFile& file : card.files) paths.insert(Text::composed(file.relativePath));
    for (const QString& path : before) paths.insert(Text::composed(path));
    // A folder in which the scan finds no files passes too, because all_of is true for an empty
    // list.
    return std::ranges::all_of(there.files, [&](const ScannedFile& file) {
        return paths.contains(Text::composed(file.relativePath));
    });
}

// Copies keep the dates of the card.
bool isCopyOf(const ScannedFile& file, const struct stat& copy) {
    constexpr double tolerance = 3;  // seconds: FAT counts in steps of two
    // The copy's fraction of a second is dropped before comparing. A card file of 1001.9 seconds
    // whose copy was stored as 1000 differs by 1.9 and still matches.
    return file.size == quint64(copy.st_size) &&
           std::abs(secondsSince1970(file.modificationDate) - double(copy.st_mtim.tv_sec)) <= tolerance;
}

// One path can come several times, once for each stopped copy with its own size and date. A multi
// hash keeps them all, where a plain one would keep only the last.
QMultiHash<QString, ScannedFile> byPath(const QList<ScannedFile>& files) {
    QMultiHash<QString, ScannedFile> result;
    for (const ScannedFile& file : files) result.insert(file.relativePath, file);
    return result;
}

}  // namespace

// Once a drive has been silent, the flag stays set and later questions get the fallback at once,
// so the patience is spent at most once per drive.
template <class Value, class Work>
Value CardOnDrives::Drive::ask(Value ifSilent, const CardOnDrives& card, Work work) {
    if (isSilent) return ifSilent;
    const auto answer = callWhileAlive(card.patience, std::move(work));
    isSilent = !answer;
    return answer.value_or(ifSilent);
}

// The fallback is remembered like a real answer: a folder on a silent drive counts as empty from
// then on.
bool CardOnDrives::Drive::holds(const QString& folder, const CardOnDrives& card) {
    if (!held.contains(folder))
        held[folder] = ask(false, card, [folder](Heartbeat&) { return nonEmptyDir(folder); });
    return held[folder];
}

// Asking holds first spares an empty or missing folder one lookup for each file of the card; its
// comparison is all zeros.
CardOnDrives::Comparison CardOnDrives::Drive::compare(const QString& folder, const CardOnDrives& card) {
    if (!holds(folder, card)) return {};
    if (!compared.contains(folder))
        compared[folder] =
            ask(Comparison(), card,
                [folder, scan = card.scan, begun = card.begun, written = card.written](Heartbeat& heart) {
                    return CardOnDrives::compare(scan, begun, written, folder, heart);
                });
    return compared[folder];
}

bool CardOnDrives::Drive::canContinue(const QString& folder, Claim claim, const CardOnDrives& card) {
    // Nothing there means nothing to collide with. A drive that falls silent only later, while its
    // files are compared, ends in the fallback below and refuses.
    if (!holds(folder, card)) return true;
    const Comparison found = compare(folder, card);
    // The order of these checks is what sets the claims apart. With nine clips alike and one of
    // another size, a copied card may go on and repair that clip, but a stopped one is refused by
    // the next check. A stopped copy with its own clip passes before small files that differ are
    // looked at.
    if (claim == Claim::copied && found.hasOwnClip) return true;
    if (found.hasOtherClip) return false;
    if (claim == Claim::stopped && found.hasOwnClip) return true;
    if (found.different > 0) return false;
    // Something lies there, and whoever does not answer can't say what.
    return ask(false, card, [folder, scan = card.scan, before = card.begun.uniqueKeys()](Heartbeat& heart) {
        return holdsOnly(scan, before, folder, heart);
    });
}

CardOnDrives::Comparison CardOnDrives::compare(const ScanResult& card, const Begun& begun,
                                               const Written& written, const QString& folder,
                                               Heartbeat& heart) {
    // If the card has footage, only footage tells whose folder it is. On a card without any, such
    // as one of photos, every file has a say.
    const bool clipsTell = std::ranges::any_of(
        card.files, [](const ScannedFile& file) { return MediaTypes::isFootage(file.relativePath); });
    Comparison result;
    QList<ScannedFile> shared;  // photos of two cameras can have equal names and sizes
    for (const ScannedFile& file : card.files) {
        const auto status = RawIO::stat(folder + u'/' + file.relativePath);
        heart.beat();
        if (!status) continue;
        const bool isSame = S_ISREG(status->st_mode) && quint64(status->st_size) == file.size;
        // A small file that the camera has rewritten since a stopped copy still counts as the
        // card's own if its size and date fit one of the earlier states.
        const bool isOlder =
            !isSame && S_ISREG(status->st_mode) && !MediaTypes::isFootage(file.relativePath) &&
            std::ranges::any_of(begun.values(file.relativePath),
                                [&](const ScannedFile& before) { return isCopyOf(before, *status); });
        // Files that are absent there count in neither number, so the two can add up to less than
        // the card holds.
        ++(isSame || isOlder ? result.same : result.different);
        // An older state of a file counts as a match but is no evidence of whose folder it is, and
        // neither are small files beside clips.
        if (isOlder || (clipsTell && !MediaTypes::isFootage(file.relativePath))) continue;
        if (isSame)
            shared << file;
        else
            result.hasOtherClip = true;
    }
    // Clips rather than their small pictures. One of them may be damaged there.
    std::ranges::stable_sort(shared, std::greater(), &ScannedFile::size);
    // At most three files are read, the largest first; min keeps first() within a shorter list.
    for (const ScannedFile& file : shared.first(std::min<qsizetype>(shared.size(), 3))) {
        const QString path = u'/' + file.relativePath;
        try {
            result.hasOwnClip = SameContent::beginAlike(card.root + path, folder + path, heart);
        } catch (const TMError& error) {
            // A file that cannot be read decides nothing; the next one gets its turn.
            AppLog::write(u"%1 not compared: %2"_s.arg(folder, error.description()));
        }
        if (result.hasOwnClip) return result;
    }
    // Without a file of equal size there is nothing to weigh, and only clips of another size,
    // found above, can speak against the folder.
    if (shared.isEmpty()) return result;
    // Reached only when none of the files tried began alike. Without a callback the set is empty
    // and nothing below can match.
    const QSet<QString> ours = written ? written() : QSet<QString>();
    result.hasOwnClip = std::ranges::any_of(shared, [&](const ScannedFile& file) {
        const QString path = folder + u'/' + file.relativePath;
        const auto status = RawIO::stat(path);
        return ours.contains(path) && status && isCopyOf(file, *status);
    });
    // Equal names and sizes with neither a matching beginning nor a record of having been written
    // point to another card.
    result.hasOtherClip |= !result.hasOwnClip;
    return result;
}

CardOnDrives::CardOnDrives(const ScanResult& scan, const QList<QString>& roots,
                           std::chrono::duration<double> patience, const QList<ScannedFile>& begun,
                           Written written)
    : scan(scan), begun(byPath(begun)), written(std::move(written)), patience(patience) {
    for (const QString& root : roots) drives.emplace_back(root);
}

// The answers in the order of the drives.
template <class Question>
auto CardOnDrives::askAll(Question question) {
    // All drives are started before the first answer is awaited, so the wait is that of the
    // slowest drive and not the sum. The references stay valid because each answer is fetched
    // before the function returns.
    std::vector<std::future<std::invoke_result_t<Question, Drive&>>> answers;
    for (Drive& drive : drives)
        answers.push_back(std::async(std::launch::async, [&] { return question(drive); }));
    QList<std::invoke_result_t<Question, Drive&>> result;
    for (auto& answer : answers) result << answer.get();
    return result;
}

QList<QString> CardOnDrives::holding(const QList<QString>& folder) {
    const QString path = u'/' + folder.join(u'/');
    const auto answers = askAll([&](Drive& drive) { return drive.holds(drive.root + path, *this); });
    QList<QString> names;
    for (size_t i = 0; i < drives.size(); ++i)
        if (answers[qsizetype(i)]) names << Paths::name(drives[i].root);
    return names;
}

qint64 CardOnDrives::matchedFiles(const QList<QString>& folder) {
    const QString path = u'/' + folder.join(u'/');
    const auto answers = askAll([&](Drive& drive) {
        const Comparison found = drive.compare(drive.root + path, *this);
        // Matches in another card's folder are worth nothing. The drives are not added up: 80
        // files on one and 100 on the other give 100.
        return found.hasOwnClip ? found.same : 0;
    });
    return answers.isEmpty() ? 0 : *std::ranges::max_element(answers);
}

bool CardOnDrives::canContinue(const QList<QString>& folder, Claim claim) {
    const QString path = u'/' + folder.join(u'/');
    // One refusal is enough. Without any drives there is none, so the answer is true.
    return !askAll([&](Drive& drive) {
                return drive.canContinue(drive.root + path, claim, *this);
            }).contains(false);
}
