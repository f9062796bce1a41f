/*
 * Describes one destination of a job and answers questions from its recorded files, counters and
 * offline reason. The queries change nothing, and missing records have defined answers: a file
 * without an entry is pending, and no mount path means no path in the volume.
 */
#include "Engine/DestinationState.h"

#include "Support/Paths.h"

const LText DestinationState::full{u"Platte voll"_s, u"drive full"_s};

DestinationState DestinationState::on(const VolumeInfo& volume, const QString& rollFolder,
                                      const QString& physicalKey) {
    return {.rootPath = rollFolder,
            .volumeUUID = volume.uuid,
            .volumeName = volume.name,
            .physicalIdentity = physicalKey,
            .volumeMountPath = volume.mountPath};
}

DestFileStatus DestinationState::status(const QString& relativePath) const {
    const auto file = files.find(relativePath);
    return file == files.end() ? DestFileStatus::pending : file->status;
}

bool DestinationState::allVerified() const {
    // Without the first test, a destination with no files would pass, as `all_of` is true for an
    // empty range.
    return !files.isEmpty() && std::all_of(files.begin(), files.end(), [](const DestFileState& file) {
        return file.status == DestFileStatus::verified;
    });
}

double DestinationState::averageSpeed() const {
    return writeSeconds > 0 ? double(bytesWritten) / writeSeconds : 0;
}

bool DestinationState::ranFull() const {
    // The reason was stored as plain text, so a job recorded in either language must match.
    return offline && (offlineReason == full.de || offlineReason == full.en);
}

std::optional<QString> DestinationState::pathInVolume() const {
    return volumeMountPath ? Paths::below(rootPath, *volumeMountPath) : std::nullopt;
}
