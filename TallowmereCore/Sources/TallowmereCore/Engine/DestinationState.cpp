#include "Engine/DestinationState.h"

#include "Support/Paths.h"

DestinationState DestinationState::on(const VolumeInfo& volume, const QString& rollFolder) {
    return {.rootPath = rollFolder,
            .volumeUUID = volume.uuid,
            .volumeName = volume.name,
            .physicalIdentity = volume.physicalIdentity,
            .volumeMountPath = volume.mountPath};
}

DestFileStatus DestinationState::status(const QString& relativePath) const {
    const auto file = files.find(relativePath);
    return file == files.end() ? DestFileStatus::pending : file->status;
}

bool DestinationState::allVerified() const {
    return !files.isEmpty() && std::all_of(files.begin(), files.end(), [](const DestFileState& file) {
        return file.status == DestFileStatus::verified;
    });
}

double DestinationState::averageSpeed() const {
    return writeSeconds > 0 ? double(bytesWritten) / writeSeconds : 0;
}

std::optional<QString> DestinationState::pathInVolume() const {
    if (!volumeMountPath || !Paths::liesIn(rootPath, *volumeMountPath)) return std::nullopt;
    QStringView rest = QStringView(rootPath).mid(volumeMountPath->size());
    while (rest.startsWith(u'/')) rest = rest.mid(1);
    while (rest.endsWith(u'/')) rest.chop(1);
    return rest.toString();
}
