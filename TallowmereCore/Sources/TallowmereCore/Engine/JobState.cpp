/*
 * Derives what a job's record means from its plain fields: which files are left, which checksums
 * are in doubt, whether it succeeded or may be resumed. The answers are worked out at each call,
 * so they follow the current statuses, hashes and issues. Success builds on the check of each
 * destination, which builds on the status of each file; doubt comes from comparing the first read
 * of the source with the second. Once a job is built, remap is the one method here that changes
 * it.
 */
#include "Engine/JobState.h"

#include "Scan/Fingerprint.h"

// In the initializers the names mean the parameters, not the fields, so the order of the fields
// does not matter. An empty list of algorithms becomes the main checksum alone.
JobState::JobState(const QString& sourceRoot, const std::optional<QString>& sourceVolumeUUID,
                   const ScanResult& scan, const QList<HashAlgorithm>& algorithms, CopyMode mode,
                   const QList<DestinationState>& destinations)
    : sourceRoot(sourceRoot),
      sourceVolumeUUID(sourceVolumeUUID),
      sourceFingerprint(Fingerprint::compute(scan, sourceVolumeUUID)),
      files(scan.files),
      skippedOnSource(scan.skipped),
      directories(scan.directories),
      algorithms(algorithms.isEmpty() ? QList{mainChecksum} : algorithms),
      mode(mode),
      destinations(destinations) {}

HashAlgorithm JobState::primary() const {
    // A default-made job has an empty list; the main checksum then stands in.
    return algorithms.value(0, mainChecksum);
}

std::optional<QString> JobState::sourceHash(const QString& relativePath,
                                            std::optional<HashAlgorithm> algorithm) const {
    const auto hashes = sourceHashes.find(relativePath);
    if (hashes == sourceHashes.end()) return std::nullopt;
    // The inner map is keyed by the algorithm's raw name, so a file may be known and still lack
    // the checksum asked for.
    const auto hash = hashes->find(rawValue(algorithm.value_or(primary())));
    return hash == hashes->end() ? std::nullopt : std::optional(*hash);
}

bool JobState::isDoubtful(const QString& relativePath) const {
    const auto second = secondReadHashes.constFind(relativePath);
    // A second checksum without a first one compares unequal to it, so such a file counts as
    // doubtful, too.
    return second != secondReadHashes.constEnd() && sourceHash(relativePath) != *second;
}

QMap<QString, QList<QString>> JobState::allDoubtful() const {
    QMap<QString, QList<QString>> all = doubtful.value_or(QMap<QString, QList<QString>>());
    // Adds the checksum of the first read, not of the second: with A known, B read first and C
    // read second, the list becomes A, B. The list is looked up last, because all[path] would
    // insert an empty one for a file that is not in doubt.
    for (const QString& path : secondReadHashes.keys())
        if (const auto first = sourceHash(path); first && isDoubtful(path) && !all[path].contains(*first))
            all[path] << *first;
    return all;
}

quint64 JobState::totalBytes() const {
    quint64 sum = 0;
    for (const ScannedFile& file : files) sum += file.size;
    return sum;
}

bool JobState::isCompleteSuccess() const {
    const auto isError = [](const Issue& issue) { return issue.severity == Severity::error; };
    // A job without files counts as a success if the rest holds; it needs its own case, because
    // isVerifiedOn is false when there are no files.
    return !destinations.isEmpty() && !sourceChanged && finalCheckPassed &&
           std::none_of(issues.begin(), issues.end(), isError) &&
           (files.isEmpty() || verifiedDestinationCount() == destinations.size());
}

bool JobState::isVerifiedOn(const DestinationState& destination) const {
    // The test for emptiness is needed because all_of is true for an empty list.
    return !files.isEmpty() && std::all_of(files.begin(), files.end(), [&](const ScannedFile& file) {
        return destination.status(file.relativePath) == DestFileStatus::verified;
    });
}

qint64 JobState::verifiedDestinationCount() const {
    return std::count_if(destinations.begin(), destinations.end(),
                         [&](const DestinationState& destination) { return isVerifiedOn(destination); });
}

bool JobState::isResumable() const {
    // Failed, paused and even waiting jobs pass; JobStore::unfinished drops the waiting ones
    // itself.
    return phase != JobPhase::done && phase != JobPhase::cancelled && !sourceChanged;
}

QList<ScannedFile> JobState::remaining(const DestinationState& destination) const {
    QList<ScannedFile> left;
    for (const ScannedFile& file : files) {
        const DestFileStatus status = destination.status(file.relativePath);
        if (status == DestFileStatus::pending || status == DestFileStatus::failed) left << file;
    }
    return left;
}

bool JobState::remap(const QList<VolumeInfo>& volumes) {
    bool allFound = true;
    for (DestinationState& destination : destinations) {
        // Taken before volumeMountPath and rootPath are overwritten below. A destination without a
        // volume id or such a path keeps its paths and does not make the result false.
        const auto path = destination.pathInVolume();
        if (!destination.volumeUUID || !path) continue;
        const auto isIt = [&](const VolumeInfo& candidate) {
            return candidate.uuid == destination.volumeUUID;
        };
        // A cloned drive has the id of the other: first look where it was.
        auto volume = std::find_if(volumes.begin(), volumes.end(), [&](const VolumeInfo& candidate) {
            return isIt(candidate) && candidate.mountPath == destination.volumeMountPath;
        });
        if (volume == volumes.end()) volume = std::find_if(volumes.begin(), volumes.end(), isIt);
        if (volume == volumes.end()) {
            // The loop goes on, so the other destinations are remapped even when the result is
            // false.
            allFound = false;
            continue;
        }
        destination.volumeMountPath = volume->mountPath;
        destination.rootPath = volume->mountPath;
        // An empty path means that the volume itself is the root. Otherwise “/Volumes/B” and
        // “Rolls/A001” give “/Volumes/B/Rolls/A001”, while a mount path of “/” gets no second
        // slash.
        if (path->isEmpty()) continue;
        if (!destination.rootPath.endsWith(u'/')) destination.rootPath += u'/';
        destination.rootPath += *path;
    }
    return allFound;
}
