/*
 * Extends the hash lists that lie in folders within a copied card, so that they also cover clips
 * they do not name yet. For each folder of the job that has a chain, the lists' latest hashes are
 * compared with the files verified on this destination. A new generation is written only when at
 * least one of those files is unknown to the lists.
 */
#include "MHL/FolderLists.h"

#include "MHL/MHLChain.h"
#include "MHL/MHLReader.h"
#include "MHL/MHLWriter.h"
#include "Support/Paths.h"

namespace {

// What lies in the folder and was proved. Files that the lists know otherwise are left to them: cameras write
// some again.
QList<MHLWriter::FileInput> provedFiles(const JobState& job, const DestinationState& destination,
                                        const QString& folder, const MHLReader::Entries& known, Date now) {
    QList<MHLWriter::FileInput> files;
    for (const ScannedFile& file : job.files) {
        const auto path = Paths::below(file.relativePath, folder);
        // Files outside the folder, and those not verified on this destination, must not enter the
        // list.
        if (!path || destination.status(file.relativePath) != DestFileStatus::verified) continue;
        MHLWriter::FileInput input{*path, file.size,           file.modificationDate,
                                   {},    MHLAction::original, job.copyEnded.value_or(now)};
        const auto before = known.constFind(MHLReader::key(*path));
        bool isAnother = false;
        for (const HashAlgorithm algorithm : job.algorithms) {
            const auto hash = job.sourceHash(file.relativePath, algorithm);
            if (!hash || !inASCMHL(algorithm)) continue;
            // Each checksum that the job holds and the format allows goes in, whether listed
            // before or not.
            input.hashes[algorithm] = *hash;
            const auto listed = before == known.constEnd() ? std::nullopt : before->hash(algorithm);
            // A file stays "original" unless the lists already have a checksum of the same
            // algorithm for it.
            if (listed) input.action = MHLAction::verified;
            // One differing checksum is enough to leave the whole file out, even when another
            // algorithm agrees.
            isAnother |= listed && listed != hash;
        }
        if (!isAnother && !input.hashes.isEmpty()) files << input;
    }
    return files;
}

}  // namespace

void FolderLists::extend(const JobState& job, const DestinationState& destination, const MHLCreator& creator,
                         const Clock& clock) {
    for (const QString& folder : job.directories) {
        const QString root = destination.rootPath + u'/' + folder;
        // A folder without a chain, or with an empty one, is passed over: no lists are started
        // here.
        if (MHLChain::load(root + u"/ascmhl"_s).entries.isEmpty()) continue;
        const MHLReader::Entries known = MHLReader::latestHashes(MHLReader::history(root));
        const auto files = provedFiles(job, destination, folder, known, clock.now());
        const bool isNew = std::ranges::any_of(files, [&](const MHLWriter::FileInput& file) {
            return !known.contains(MHLReader::key(file.path));
        });
        // Known files go along once there is a new one, but alone they do not cause another
        // generation.
        if (!isNew) continue;
        QStringList inside;
        for (const QString& other : job.directories)
            if (other != folder)
                if (const auto path = Paths::below(other, folder)) inside << *path;
        // The job's other folders below this one are handed over relative to it.
        MHLWriter{creator, clock, QTimeZone::systemTimeZone()}.writeGeneration(root, files, inside,
                                                                               u"transfer"_s);
    }
}
