/*
 * Writes the hash lists of a finished copy to one destination after another, each inside a timed
 * call, so that an error or a drive that does not answer ends up in that drive's result. For each
 * drive, the card's own lists are brought over first; then a look at what lies there decides
 * between adding the next list and beginning a new history, and the BLAKE3 list and the folder
 * lists come last. Lists holds the state of one such run, and the contradictions from all drives
 * are merged into one warning.
 */
#include "MHL/MHLJob.h"

#include <errno.h>

#include <QDir>
#include <QTimeZone>

#include "Files/AppLog.h"
#include "Files/WholeFile.h"
#include "MHL/FolderLists.h"
#include "MHL/ListFiles.h"
#include "MHL/MHLChain.h"
#include "MHL/MHLIgnore.h"
#include "MHL/MHLLocation.h"
#include "MHL/MHLReader.h"
#include "MHL/MHLWriter.h"
#include "MHL/PresentLists.h"
#include "MHL/SumList.h"
#include "Scan/FileScanner.h"
#include "Support/IssueCode.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"
#include "Support/SimpleXML.h"
#include "Volumes/VolumeFolder.h"

namespace {

// The files that a copy has left out, and what `others` leave out. No pattern hides a listed file.
QStringList ignorePatterns(const JobState& job, const QStringList& others,
                           const QList<MHLWriter::FileInput>& listed) {
    QSet<QString> names;
    for (const QString& path : job.skippedOnSource) {
        // All "._" files share one pattern; any other name is escaped, so that a "[" in it is not
        // taken for a wildcard.
        const QString name = Paths::name(path);
        names << (name.startsWith(QLatin1String("._")) ? u"._*"_s : MHLIgnore::literal(name));
    }
    for (const QString& pattern : others) names << pattern;
    QStringList patterns(names.begin(), names.end());
    // A pipe may have the name of a clip in another folder, which has to stay listed.
    patterns.removeIf([&](const QString& pattern) {
        // A pattern also matches the names of folders: one for "A" would hide "B/A/clip", so it is
        // dropped when such a path is in the job or in the list.
        const auto isHidden = [&](const auto& path) { return MHLIgnore::matches(pattern, path); };
        return std::ranges::any_of(job.files, isHidden, &ScannedFile::relativePath) ||
               std::ranges::any_of(listed, isHidden, &MHLWriter::FileInput::path);
    });
    patterns.sort();
    return patterns;
}

bool isFolder(const QString& path) {
    const auto status = RawIO::stat(path);
    return status && S_ISDIR(status->st_mode);
}

// Copies the lists that came with a card. What the drive has already stays.
void copyLists(const QString& source, const HeldFolder& target) {
    // The lists go before the chain, since the chain must not name a list that could not be
    // copied.
    const QStringList leftOut = ListFiles::copyMissing(source, target);
    const QString chain = source + u'/' + MHLChain::fileName;
    if (!RawIO::stat(chain) || target.stat(MHLChain::fileName)) return;
    try {
        for (const MHLChain::Entry& list : MHLChain::load(source).entries)
            // No check of the drive would ever pass.
            if (leftOut.contains(list.path)) throw TMError::io(u"read "_s + source + u'/' + list.path, EIO);
    } catch (const TMError& error) {
        // A damaged one would keep every list from being written, now and later.
        AppLog::write(u"the card's chain file is not copied: "_s + error.description());
        // The lists copied so far stay; without a chain, they can still be found as loose ones.
        return;
    }
    WholeFile::save(target, MHLChain::fileName, readFile(chain, SimpleXML::sidecarLimit), false);
}

// The lists of one destination.
class Lists {
public:
    Lists(const JobState& job, const DestinationState& destination, Date now, Heartbeat& heart)
        : job(job), destination(destination), clock(now), heart(heart) {}

    // The order matters: the card's lists must lie on the drive before PresentLists looks, and
    // `known` must be filled before action() compares with it. The drive itself is checked before
    // anything is written.
    QString write(const MHLCreator& creator, bool isCardThere) {
        VolumeFolder::require(destination.rootPath, {destination.volumeMountPath, destination.volumeUUID});
        heart.beat();
        QStringList ofCard;
        if (isCardThere && MHLJob::carryOverSourceHistory(job, destination))
            ofCard = MHLChain::looseLists(job.sourceRoot + u"/ascmhl"_s);
        heart.beat();
        const PresentLists present(destination.rootPath, ofCard, [this] { heart.beat(); });
        // Stays empty without lists from the card, and then each verified file counts as original
        // in writeNext().
        if (!ofCard.isEmpty()) known = present.expected();

        const QString list = canFollow(present) ? writeNext(creator) : beginAnew(creator, present);
        heart.beat();
        try {
            MHLJob::writeBlake3List(job, destination);
        } catch (const TMError& error) {
            // The hash list is already written at this point, and its name must still reach the
            // caller.
            AppLog::write(u"BLAKE3 list not written: "_s + error.description());
        }
        return list;
    }

    QStringList contradictions;  // good copies that differ from the card's own lists

private:
    // Whether the new list may stand behind the ones that are there. See PresentLists.
    bool canFollow(const PresentLists& present) const {
        // Tells whether a verified file differs from its entry in the lists that are there. A file
        // that is not verified decides nothing.
        const auto isReplaced = [&](const ScannedFile& file) {
            const auto first = present.first(file.relativePath);
            if (!first || !isVerified(file)) return false;
            // An earlier size of 0 proves nothing, so the checksums decide then.
            if (first->size != 0 && first->size != file.size) return true;
            bool isCompared = false;
            for (const MHLHashValue& hash : first->hashes) {
                const auto copied = job.sourceHash(file.relativePath, hash.algorithm);
                if (copied && *copied != hash.value) return true;
                isCompared |= copied.has_value();
            }
            // With only C4 in the old list and only BLAKE3 in the job, nothing can be compared;
            // then the file counts as replaced if this job wrote it.
            return !isCompared && isWritten(file);
        };
        const bool isTrue = !present.hasStrays() && std::ranges::none_of(job.files, isReplaced);
        return isTrue || present.areReferredTo();
    }

    QString writeNext(const MHLCreator& creator) {
        QList<MHLWriter::FileInput> files;
        // Files without a checksum that such a list can hold are left out. action() also notes
        // contradictions, which is why this method is not const.
        for (const ScannedFile& file : job.files)
            if (const auto hashes = hashesOf(file); !hashes.isEmpty())
                files << entry(file, hashes, action(file));
        return writer(creator).writeGeneration(destination.rootPath, files, folders(), u"transfer"_s,
                                               ignorePatterns(job, {}, files));
    }

    // Names everything that the old lists name, too: what is no longer on the card still lies here.
    QString beginAnew(const MHLCreator& creator, const PresentLists& present) const {
        // Files of the job take their old entry out of `old`; what is left in it is then written
        // with its old checksums.
        MHLReader::Entries old = present.named();
        QList<MHLWriter::FileInput> files;
        for (const ScannedFile& file : job.files) {
            const auto hashes = hashesOf(file);
            const bool isHere = isVerified(file) || isWritten(file);
            // A file that is neither verified nor written by this job keeps its old entry, because
            // the job says nothing about what lies on the drive. Without an old entry, it is
            // listed as failed.
            if (hashes.isEmpty() || (!isHere && old.contains(MHLReader::key(file.relativePath)))) continue;
            files << entry(file, hashes, isVerified(file) ? MHLAction::original : MHLAction::failed);
            old.remove(MHLReader::key(file.relativePath));
        }
        for (const MHLFileEntry& file : std::as_const(old)) {
            MHLWriter::FileInput input{file.path, file.size,           file.lastModification,
                                       {},        MHLAction::original, clock.now()};
            for (const MHLHashValue& hash : file.hashes) {
                input.hashes.insert(hash.algorithm, hash.value);
                // One failed checksum is enough to mark the file, and no later one takes that
                // back. Of several dates, the last one counts.
                if (hash.action == MHLAction::failed) input.action = MHLAction::failed;
                if (hash.hashDate) input.hashDate = *hash.hashDate;
            }
            if (!input.hashes.isEmpty()) files << input;
        }
        return writer(creator).beginHistory(destination.rootPath, files, folders(), u"transfer"_s,
                                            ignorePatterns(job, present.ignorePatterns(), files));
    }

    MHLWriter writer(const MHLCreator& creator) const {
        return {creator, clock, QTimeZone::systemTimeZone()};
    }

    MHLWriter::FileInput entry(const ScannedFile& file, const QMap<HashAlgorithm, QString>& hashes,
                               MHLAction action) const {
        return {file.relativePath,
                file.size,
                file.modificationDate,
                hashes,
                action,
                job.copyEnded.value_or(clock.now())};
    }

    bool isVerified(const ScannedFile& file) const {
        return destination.status(file.relativePath) == DestFileStatus::verified;
    }

    // By this job, whatever became of it.
    bool isWritten(const ScannedFile& file) const {
        return destination.files.value(file.relativePath).ownWrite.value_or(false);
    }

    // Those of the card and those of the drive, which may hold a name in another Unicode form.
    QStringList folders() const {
        QStringList all = job.directories;
        QSet<QString> known;
        const auto beat = [this] { heart.beat(); };
        for (const QString& folder : all) known << MHLReader::key(folder);
        // The card's spelling wins: a folder of the drive is added only when no folder of the card
        // has its key.
        for (const QString& folder : FileScanner().scan(destination.rootPath, beat).directories)
            if (!known.contains(MHLReader::key(folder))) all << folder;
        return all;
    }

    // When the result is empty, writeNext() leaves the file out, while beginAnew() keeps its old
    // entry, if there is one.
    QMap<HashAlgorithm, QString> hashesOf(const ScannedFile& file) const {
        QMap<HashAlgorithm, QString> hashes;
        for (const HashAlgorithm algorithm : job.algorithms) {
            const auto hash = job.sourceHash(file.relativePath, algorithm);
            if (hash && inASCMHL(algorithm)) hashes[algorithm] = *hash;
        }
        return hashes;
    }

    // Suppose the card's list gives X for a clip. A verified copy with the checksum X is
    // "verified"; with Y it is "failed" and a contradiction, though the copy itself is good.
    // Without an earlier checksum in the job's primary algorithm it is "original".
    MHLAction action(const ScannedFile& file) {
        if (!isVerified(file)) return MHLAction::failed;
        const auto entry = known.constFind(MHLReader::key(file.relativePath));
        const auto hash = entry == known.constEnd() ? std::nullopt : entry->hash(job.primary());
        if (!hash) return MHLAction::original;
        const auto copied = job.sourceHash(file.relativePath);
        if (copied == hash) return MHLAction::verified;
        if (copied) contradictions << file.relativePath;
        return MHLAction::failed;
    }

    const JobState& job;
    const DestinationState& destination;
    const FixedClock clock;
    Heartbeat& heart;          // beats between steps that take seconds
    MHLReader::Entries known;  // what came with the card
};

// A card that has just hung must not keep the drives from their lists, and another one may lie in its place.
bool isCardThere(const JobState& job, std::chrono::duration<double> patience) {
    try {
        // The path and the UUID are copied, so the call needs nothing of its caller should it
        // outlast the wait.
        const auto answer = callWithin(patience, [root = job.sourceRoot, uuid = job.sourceVolumeUUID] {
            VolumeFolder::require(root, {std::nullopt, uuid});
            // The answer is not used; what counts is that the look-up comes back in time.
            isFolder(root + u"/ascmhl"_s);
        });
        return answer.has_value();
    } catch (const std::exception&) {
        return false;
    }
}

Issue contradictionIssue(const QStringList& files) {
    constexpr qsizetype most = 10;
    // With 12 files, ten are named and "2 more" follows; with ten or fewer, `more` is not above
    // zero and only the names appear.
    const QString names = files.first(std::min(most, files.size())).join(u", "_s);
    const qsizetype more = files.size() - most;
    return Issue(
        Severity::warning, "mhl-differs",
        text(
            "Anders als in der Prüfliste, die auf der Karte lag: %1. Kameras schreiben manche Dateien neu. Die Kopien sind geprüft.",
            "Different from the checksum list that was on the card: %1. Cameras write some files again. The copies are verified.",
            more > 0 ? text("%1 und %2 weitere", "%1 and %2 more", names, more) : LText{names, names}));
}

}  // namespace

MHLJob::Result MHLJob::write(const JobState& job, const MHLCreator& creator, const Clock& clock,
                             std::chrono::duration<double> patience) {
    Result result;
    QStringList contradictions;
    // Should a call that hangs outlive this function, the lambda still shares this copy of the
    // job, which also keeps alive the destination that it holds by reference.
    const auto shared = std::make_shared<const JobState>(job);
    const bool hasCard = isCardThere(job, patience);
    for (const DestinationState& destination : shared->destinations) {
        Written& written = result.destinations[destination.rootPath];
        written = {};
        try {
            const auto lists = callWhileAlive(
                patience, [shared, &destination, creator, hasCard, now = clock.now()](Heartbeat& heart) {
                    Lists lists(*shared, destination, now, heart);
                    const QString file = lists.write(creator, hasCard);
                    // A failure here is caught apart, since the new list is already there and its
                    // name must not be lost.
                    try {
                        heart.beat();
                        FolderLists::extend(*shared, destination, creator, FixedClock(now));
                    } catch (const TMError& error) {
                        AppLog::write(u"the card's lists do not go on: "_s + error.description());
                    }
                    return std::pair(file, lists.contradictions);
                });
            if (!lists) throw TMError::io(u"write "_s + destination.rootPath, ETIMEDOUT);
            written.file = lists->first;
            contradictions << lists->second;
        } catch (const std::exception& error) {
            written.error = errorText(error);
        }
    }
    // The same file can turn up once for each drive.
    contradictions.removeDuplicates();
    if (!contradictions.isEmpty()) result.issues << contradictionIssue(contradictions);
    return result;
}

// Lists of inner folders go to the same relative place, while the card's own go to wherever this
// destination keeps its lists. Only the latter count for the result.
bool MHLJob::carryOverSourceHistory(const JobState& job, const DestinationState& destination) {
    // Cameras also keep lists in the folders of their rolls. They belong to the card, and a copy leaves out
    // every folder of this name.
    for (const QString& folder : job.directories) {
        const QString lists = folder + u"/ascmhl"_s;
        if (!isFolder(job.sourceRoot + u'/' + lists)) continue;
        const HeldFolder root(destination.rootPath);
        root.makeFolder(lists);
        copyLists(job.sourceRoot + u'/' + lists, HeldFolder(root, lists));
    }
    const QString own = job.sourceRoot + u"/ascmhl"_s;
    if (!isFolder(own)) return false;
    copyLists(own, ListFiles::open(MHLLocation::writeFolder(destination.rootPath)));
    return true;
}

// Merges this job into the list that may be there: entries of other files stay, replaced ones go,
// verified ones are set anew.
std::optional<QString> MHLJob::writeBlake3List(const JobState& job, const DestinationState& destination) {
    const auto list = MHLLocation::sumList(destination.rootPath);
    if (!list) return std::nullopt;
    SumList::Sums verified;
    QByteArrayList replaced;  // by files that have no such checksum, or a wrong one
    for (const ScannedFile& file : job.files) {
        const QByteArray path = file.relativePath.toUtf8();
        const auto hash = job.sourceHash(file.relativePath, HashAlgorithm::blake3);
        const DestFileState copy = destination.files.value(file.relativePath);
        // A file that is neither verified nor written by this job is left alone: what the list
        // says of it may still hold.
        if (hash && copy.status == DestFileStatus::verified)
            verified[path] = hash->toLatin1();
        else if (copy.ownWrite.value_or(false))
            replaced << path;
    }

    const bool isThere = RawIO::stat(*list).has_value();
    // Taking lines out needs a list that exists; without verified files, none is created.
    if (verified.isEmpty() && (replaced.isEmpty() || !isThere)) return std::nullopt;
    const HeldFolder place = ListFiles::open(Paths::parent(*list));
    SumList::Sums sums;
    if (isThere) sums = SumList::parse(readFile(*list, SimpleXML::hashListLimit));
    for (const QByteArray& path : std::as_const(replaced)) sums.remove(path);
    sums.insert(verified);
    WholeFile::save(place, Paths::name(*list), SumList::text(sums), true);
    return list;
}
