/*
 * Tells whether a camera has recorded on a backup drive, by comparing what lies at the drive's top
 * with the lines the projects keep for it. `look` reads the drive, stores an answer by volume UUID
 * and medium, and then changes the projects: a camera's drive leaves them, any other has its lines
 * remembered for the next comparison. The other methods work from the stored answers, and
 * `hasRecordedOn` looks only if there is none for the medium. `look` does not hold the lock while
 * it reads the drive or changes projects.
 */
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
    QSet<QString> lines;    // of CameraClips::atTop
};

bool takesBackups(const TallowmereContext& context, const QString& uuid) {
    const auto isOf = [&](const Project& project) {
        const QList<ProjectDestination> drives = project.allDrives();
        return std::ranges::find(drives, uuid, &ProjectDestination::volumeUUID) != drives.end();
    };
    return context.history->copyPathsByVolume().contains(uuid) ||
           std::ranges::any_of(context.projects->projects(), isOf);
}

// Merges all projects: one that has just chosen the drive is enough for `isChosen`, even if others
// have kept lines for it.
Known knownOf(const QString& uuid, const QList<Project>& projects) {
    Known known;
    for (const Project& project : projects)
        for (const ProjectDestination& drive : project.allDrives()) {
            if (drive.volumeUUID != uuid) continue;
            // Old projects do not tell. Whatever came by itself was not chosen with clips on it.
            known.isChosen |= !drive.cameraFiles && !drive.standsInFor;
            for (const QString& line : drive.cameraFiles.value_or(QList<QString>())) known.lines << line;
        }
    return known;
}

void leave(Project& project, const QString& uuid) {
    QList<ProjectDestination> staying = project.destinations;
    if (staying.removeIf([&](const ProjectDestination& drive) { return drive.volumeUUID == uuid; }))
        project.replaceDrives(staying);
}

// An empty list is stored too. It says that somebody has looked, while a missing one lets
// `knownOf` take the drive for newly chosen.
void remember(Project& project, const QString& uuid, const QStringList& lines) {
    const auto note = [&](QList<ProjectDestination>& drives) {
        for (ProjectDestination& drive : drives)
            if (drive.volumeUUID == uuid) drive.cameraFiles = lines;
    };
    note(project.destinations);
    if (project.formerDestinations) note(*project.formerDestinations);
}

}  // namespace

bool CameraDrives::look(const TallowmereContext& context, const VolumeInfo& drive) {
    if (!drive.uuid) return false;
    const QString& uuid = *drive.uuid;
    const quint64 medium = CardMedium::of(drive).medium;
    const auto lines = CameraClips::atTop(drive.mountPath, CopiesOnDisk::topFolders(*context.history),
                                          topPatience, takesBackups(context, uuid));
    const QList<Project> projects = context.projects->projects();
    const Known known = knownOf(uuid, projects);
    // The first unknown line decides: with A known and A and B found, B gives the sign. On a newly
    // chosen drive there is none, whatever lies there.
    QString sign;
    for (const QString& line : lines.value_or(QStringList()))
        if (sign.isEmpty() && !known.isChosen && !known.lines.contains(line))
            sign = CameraClips::nameAtTop(line);
    {
        const std::lock_guard guard(lock);
        const auto answer = answers.constFind(uuid);
        const bool isAnswered = answer != answers.constEnd() && answer->medium == medium;
        // Without a reading, nothing is stored and no project changes. From here on, `lines` has a
        // value.
        if (!lines) return isAnswered && answer->isCameras() && !known.isChosen;
        // Once a medium was found not to be a camera's, new lines on it are merely remembered
        // below.
        if (isAnswered && !answer->isCameras()) sign.clear();
        answers[uuid] = {medium, sign};
    }
    const bool isCameras = !sign.isEmpty();
    for (const Project& project : projects) {
        Project changed = project;
        isCameras ? leave(changed, uuid) : remember(changed, uuid, *lines);
        if (changed == project) continue;
        if (isCameras)
            AppLog::write(u"drive “%1” holds a camera's clips and leaves %2"_s.arg(drive.name, project.name));
        // Applied afresh to the stored project, as `changed` comes from a snapshot and could
        // overwrite newer changes.
        context.projects->mutate(project.id, [&](Project& stored) {
            isCameras ? leave(stored, uuid) : remember(stored, uuid, *lines);
        });
    }
    return isCameras;
}

QSet<QString> CameraDrives::found() const {
    const std::lock_guard guard(lock);
    QSet<QString> uuids;
    for (auto answer = answers.constBegin(); answer != answers.constEnd(); ++answer)
        if (answer->isCameras()) uuids << answer.key();
    return uuids;
}

QString CameraDrives::signOn(const QString& uuid) const {
    const std::lock_guard guard(lock);
    return answers.value(uuid).sign;
}

bool CameraDrives::hasRecordedOn(const TallowmereContext& context, const VolumeInfo& drive) {
    if (!drive.uuid || !context.history->copyPathsByVolume().contains(*drive.uuid)) return false;
    {
        // The block releases the lock before `look`, which takes it itself; the mutex is not
        // recursive.
        const std::lock_guard guard(lock);
        const auto answer = answers.constFind(*drive.uuid);
        if (answer != answers.constEnd() && answer->medium == CardMedium::of(drive).medium)
            return answer->isCameras();
    }
    return look(context, drive);
}

// Volumes are looked at one after another, so the waits for silent drives add up.
QList<VolumeInfo> CameraDrives::leaveOut(const TallowmereContext& context, QList<VolumeInfo> volumes) {
    volumes.removeIf([&](const VolumeInfo& volume) { return hasRecordedOn(context, volume); });
    return volumes;
}
