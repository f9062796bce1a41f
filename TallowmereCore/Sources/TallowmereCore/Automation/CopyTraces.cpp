#include "Automation/CopyTraces.h"

#include <QSet>

#include "Support/IssueCode.h"

namespace {

FolderPlace placeOf(const DestinationState& destination) {
    return {destination.volumeUUID, destination.pathInVolume(), destination.rootPath};
}

struct Folder {
    FolderPlace place;
    QMap<QString, Date> bad;  // files, with the start of the job that left them so
};

Folder& folderAt(const FolderPlace& place, QList<Folder>& folders) {
    for (Folder& folder : folders)
        if (folder.place.isSameAs(place)) return folder;
    folders << Folder{place, {}};
    return folders.last();
}

void note(const JobState& job, const DestinationState& destination, QMap<QString, Date>& bad) {
    QSet<QString> notRead;
    for (const Issue& issue : job.issues)
        if (issue.path && issue.isOf("source-")) notRead << *issue.path;
    for (auto file = destination.files.begin(); file != destination.files.end(); ++file) {
        switch (file->status) {
            case DestFileStatus::verified:
                bad.remove(file.key());
                break;
            case DestFileStatus::failed:
                if (!notRead.contains(file.key())) bad[file.key()] = job.createdAt;
                break;
            case DestFileStatus::conflict:
            case DestFileStatus::verifyFailed:
                bad[file.key()] = job.createdAt;
                break;
            case DestFileStatus::pending:
            case DestFileStatus::copied:
            case DestFileStatus::skippedIdentical:
                break;
        }
    }
}

}  // namespace

VerifiedCopy CopyTraces::verifiedCopy(const DestinationState& destination, const QString& hashList,
                                      Date verifiedAt) {
    return {.volumeUUID = destination.volumeUUID,
            .volumeName = destination.volumeName,
            .physicalIdentity = destination.physicalIdentity,
            .rollPath = destination.rootPath,
            .pathInVolume = destination.pathInVolume(),
            .verifiedAt = verifiedAt,
            .mhlFile = hashList.isEmpty() ? std::nullopt : std::optional(hashList)};
}

std::optional<QMap<QString, QMap<QString, QString>>> CopyTraces::ownBadCopies(
    const QList<JobState>& jobs, const QList<DestinationState>& destinations) {
    QMap<QString, QMap<QString, QString>> found;
    for (const JobState& job : jobs)
        for (const DestinationState& earlier : job.destinations)
            for (const DestinationState& destination : destinations) {
                if (!placeOf(earlier).isSameAs(placeOf(destination))) continue;
                for (auto file = earlier.files.begin(); file != earlier.files.end(); ++file)
                    if (const auto copy = file->ownBadCopy()) found[destination.rootPath][file.key()] = *copy;
            }
    return found.isEmpty() ? std::nullopt : std::optional(found);
}

QList<FolderPlace> CopyTraces::refuted(const QList<JobState>& jobs, const QList<ScannedFile>& files,
                                       const QList<VerifiedCopy>& copies) {
    QList<Folder> folders;
    for (const JobState& job : jobs)
        for (const DestinationState& destination : job.destinations)
            note(job, destination, folderAt(placeOf(destination), folders).bad);

    QList<FolderPlace> refuted;
    for (const Folder& folder : std::as_const(folders)) {
        const auto isBad = [&](const ScannedFile& file) {
            const auto since = folder.bad.constFind(file.relativePath);
            return since != folder.bad.constEnd() &&
                   std::ranges::none_of(copies, [&](const VerifiedCopy& copy) {
                       return copy.verifiedAt > *since && copy.place().isSameAs(folder.place);
                   });
        };
        if (std::ranges::any_of(files, isBad)) refuted << folder.place;
    }
    return refuted;
}
