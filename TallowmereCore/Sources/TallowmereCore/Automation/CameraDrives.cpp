#include "Automation/CameraDrives.h"

#include "Automation/CardMedium.h"
#include "Automation/CopiesOnDisk.h"
#include "Automation/TallowmereContext.h"
#include "Files/AppLog.h"
#include "Planning/CameraClips.h"

namespace {

constexpr std::chrono::seconds topPatience(5);

// What the projects know of a drive.
struct Known {
    bool isChosen = false;  // and nobody has looked at it since
    QSet<QString> names;
};

Known knownOf(const QString& uuid, const QList<Project>& projects) {
    Known known;
    for (const Project& project : projects)
        for (const ProjectDestination& drive : project.allDrives()) {
            if (drive.volumeUUID != uuid) continue;
            // Old projects do not tell. Whatever came by itself was not chosen with clips on it.
            known.isChosen |= !drive.cameraFiles && !drive.standsInFor;
            for (const QString& name : drive.cameraFiles.value_or(QList<QString>())) known.names << name;
        }
    return known;
}

void leave(Project& project, const QString& uuid) {
    QList<ProjectDestination> staying = project.destinations;
    if (staying.removeIf([&](const ProjectDestination& drive) { return drive.volumeUUID == uuid; }))
        project.replaceDrives(staying);
}

void remember(Project& project, const QString& uuid, const QStringList& names) {
    const auto note = [&](QList<ProjectDestination>& drives) {
        for (ProjectDestination& drive : drives)
            if (drive.volumeUUID == uuid) drive.cameraFiles = names;
    };
    note(project.destinations);
    if (project.formerDestinations) note(*project.formerDestinations);
}

}  // namespace

bool CameraDrives::look(const TallowmereContext& context, const VolumeInfo& drive) {
    if (!drive.uuid) return false;
    const QString& uuid = *drive.uuid;
    const quint64 medium = CardMedium::of(drive).medium;
    const auto names =
        CameraClips::atTop(drive.mountPath, CopiesOnDisk::topFolders(*context.history), topPatience);
    const QList<Project> projects = context.projects->projects();
    const Known known = knownOf(uuid, projects);
    bool isCameras = false;
    {
        const std::lock_guard guard(lock);
        const auto answer = answers.constFind(uuid);
        const bool isAnswered = answer != answers.constEnd() && answer->medium == medium;
        if (!names) return isAnswered && answer->isCameras && !known.isChosen;
        const bool isMore =
            std::ranges::any_of(*names, [&](const QString& name) { return !known.names.contains(name); });
        isCameras = !known.isChosen && isMore && (!isAnswered || answer->isCameras);
        answers[uuid] = {medium, isCameras};
    }
    for (const Project& project : projects) {
        Project changed = project;
        isCameras ? leave(changed, uuid) : remember(changed, uuid, *names);
        if (changed == project) continue;
        if (isCameras)
            AppLog::write(u"drive “%1” holds a camera's clips and leaves %2"_s.arg(drive.name, project.name));
        context.projects->mutate(project.id, [&](Project& stored) {
            isCameras ? leave(stored, uuid) : remember(stored, uuid, *names);
        });
    }
    return isCameras;
}

QSet<QString> CameraDrives::found() const {
    const std::lock_guard guard(lock);
    QSet<QString> uuids;
    for (auto answer = answers.constBegin(); answer != answers.constEnd(); ++answer)
        if (answer->isCameras) uuids << answer.key();
    return uuids;
}

QList<VolumeInfo> CameraDrives::leaveOut(const TallowmereContext& context, QList<VolumeInfo> volumes) {
    const auto copies = context.history->copyPathsByVolume();
    volumes.removeIf([&](const VolumeInfo& volume) {
        if (!volume.uuid || !copies.contains(*volume.uuid)) return false;
        const quint64 medium = CardMedium::of(volume).medium;
        std::unique_lock guard(lock);
        const auto answer = answers.constFind(*volume.uuid);
        if (answer != answers.constEnd() && answer->medium == medium) return answer->isCameras;
        guard.unlock();
        return look(context, volume);
    });
    return volumes;
}
