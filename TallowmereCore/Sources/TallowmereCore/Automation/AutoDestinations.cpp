#include "Automation/AutoDestinations.h"

#include "Planning/DestinationPicker.h"
#include "Volumes/PhysicalIdentity.h"

namespace {

constexpr qsizetype wanted = 2;

QSet<QString> uuidsOf(const QList<VolumeInfo>& volumes) {
    QSet<QString> uuids;
    for (const VolumeInfo& volume : volumes)
        if (volume.uuid) uuids << *volume.uuid;
    return uuids;
}

const ProjectDestination* find(const QList<ProjectDestination>& drives, const QString& uuid) {
    const auto drive = std::ranges::find(drives, uuid, &ProjectDestination::volumeUUID);
    return drive == drives.end() ? nullptr : &*drive;
}

// What the project knows of a volume that joins it, if others had only replaced it.
ProjectDestination known(const Project& project, const VolumeInfo& volume) {
    const auto former = project.formerDestinations.value_or(QList<ProjectDestination>());
    const ProjectDestination* drive = find(former, volume.uuid.value_or(QString()));
    if (!drive) return AutoDestinations::destinationOn(volume);
    ProjectDestination returning = *drive;
    returning.standsInFor.reset();
    return returning;
}

// Changes the list. Whoever leaves it is remembered.
void replaceDrives(Project& project, const QList<ProjectDestination>& drives) {
    QList<ProjectDestination> former = project.formerDestinations.value_or(QList<ProjectDestination>());
    former += project.destinations;
    former.removeIf([&](const ProjectDestination& drive) { return find(drives, drive.volumeUUID); });
    project.destinations = drives;
    project.formerDestinations = former.isEmpty() ? std::nullopt : std::optional(former);
}

// Drives that have joined the project while others were away, and hold no card yet.
QSet<QString> standInsOf(const Project& project, const TallowmereContext& context) {
    QSet<QString> found;
    for (const ProjectDestination& drive : project.destinations)
        if (drive.standsInFor && !context.history->copyPathsByVolume().contains(drive.volumeUUID) &&
            context.startedCopies(drive.volumeUUID).isEmpty())
            found << drive.volumeUUID;
    return found;
}

// The project's drives, with those that get their places back when they are there.
Project withReplaced(Project project, const QSet<QString>& standIns) {
    const QList<ProjectDestination> drives = project.destinations;
    for (const ProjectDestination& former : project.formerDestinations.value_or(QList<ProjectDestination>()))
        if (std::ranges::any_of(drives, [&](const ProjectDestination& drive) {
                return standIns.contains(drive.volumeUUID) && drive.standsInFor->contains(former.volumeUUID);
            }))
            project.destinations << former;
    return project;
}

// A project that takes what is connected forgets a drive as soon as the user excludes it.
bool dropExcluded(ProjectStore& projects, const QUuid& id, const QList<QString>& never) {
    const auto isExcluded = [&](const ProjectDestination& drive) { return never.contains(drive.volumeUUID); };
    const auto project = projects.project(id);
    if (!project || project->destinationMode() == DestinationMode::fixed ||
        std::none_of(project->destinations.begin(), project->destinations.end(), isExcluded))
        return false;
    projects.mutate(id, [&](Project& stored) { stored.destinations.removeIf(isExcluded); });
    return true;
}

// Somebody has chosen new drives, and the full ones are still connected: no card would fit on all of them.
bool leaveOut(ProjectStore& projects, const Project& project, const QSet<QString>& drives) {
    if (drives.isEmpty()) return false;
    projects.mutate(project.id, [&](Project& stored) {
        if (stored.destinations != project.destinations) return;  // the user has edited the list meanwhile
        QList<ProjectDestination> list = stored.destinations;
        list.removeIf([&](const ProjectDestination& drive) { return drives.contains(drive.volumeUUID); });
        replaceDrives(stored, list);
    });
    return true;
}

}  // namespace

ProjectDestination AutoDestinations::destinationOn(const VolumeInfo& volume) {
    ProjectDestination destination;
    destination.volumeUUID = volume.uuid.value_or(QString());
    destination.name = volume.name;
    destination.physicalIdentity = volume.physicalIdentity;
    return destination;
}

void AutoDestinations::add(const VolumeInfo& volume, Project& project) {
    if (!find(project.destinations, volume.uuid.value_or(QString())))
        replaceDrives(project, project.destinations + QList{known(project, volume)});
}

bool AutoDestinations::assign(const TallowmereContext& context, const QueueFacts& facts, const QUuid& id,
                              quint64 need) {
    const GlobalSettings global = context.global();
    if (!global.autoDestinations) return false;
    const bool hasDropped = dropExcluded(*context.projects, id, global.neverDestination);
    const auto project = context.projects->project(id);
    if (!project) return false;

    const QList<VolumeInfo> mounted = context.volumes->mountedVolumes();
    const bool isFixed = project->destinationMode() == DestinationMode::fixed;
    const QSet<QString> standIns = standInsOf(*project, context);
    const Project asked = withReplaced(*project, standIns);
    DestinationPicker::Choice choice{.fresh = facts.freshDrives(),
                                     .exclude = facts.cardPaths(),
                                     .never = global.neverDestination,
                                     .standIns = standIns,
                                     .allowDiskImages = context.treatDiskImagesAsSeparateDevices(),
                                     .count = wanted};
    for (const CardSight& sight : context.history->seen.cards())
        if (sight.volumeUUID) choice.holdClips << *sight.volumeUUID;
    QSet<QString> connected;
    QStringList connectedDrives;  // two volumes of one drive hold one copy
    qsizetype firm = 0;
    bool isAnyFull = false;
    QSet<QString> tooFull;  // for the card that is planned
    for (const MountedDestination& drive : context.mountedDestinations(asked, mounted)) {
        const QString& uuid = drive.destination.volumeUUID;
        if (DestinationPicker::isFull(drive.volume, need)) {
            isAnyFull = true;
            const auto reserve = quint64(double(drive.volume.capacity) * 0.02);
            if (need > 0 && drive.volume.available < need + reserve) tooFull << uuid;
            choice.exclude << drive.volume.mountPath;
            continue;
        }
        if (find(project->destinations, uuid)) {
            connected << uuid;
            connectedDrives << drive.volume.physicalIdentity;
        }
        if (!standIns.contains(uuid)) ++firm;
    }
    if (standIns.isEmpty()) {
        if (isFixed && project->destinations.size() > 1 && !isAnyFull) return false;
        if (PhysicalIdentity::separateDrives(connectedDrives) >= wanted) {
            const bool isAnyLeftOut = !isFixed && leaveOut(*context.projects, *project, tooFull);
            return hasDropped || isAnyLeftOut;
        }
    }
    choice.count = std::max(wanted, firm);  // the user may want more copies

    const QList<VolumeInfo> chosen = DestinationPicker::choose(asked, mounted, choice);
    const bool isComplete = chosen.size() >= wanted;
    const bool hasStandIn = std::ranges::any_of(
        chosen, [&](const VolumeInfo& volume) { return standIns.contains(*volume.uuid); });
    const bool isSettled = !isComplete || !hasStandIn || project->destinations.size() == chosen.size();
    if (uuidsOf(chosen) == connected && isSettled) return hasDropped;

    QList<QString> away;
    for (const ProjectDestination& drive : project->destinations)
        if (std::ranges::find(mounted, drive.volumeUUID, &VolumeInfo::uuid) == mounted.end())
            away << drive.volumeUUID;
    bool hasChanged = hasDropped;
    context.projects->mutate(id, [&](Project& stored) {
        // The user has edited the list meanwhile.
        if (stored.destinations != project->destinations) return;
        // As long as there are not enough, a new one joins the list and replaces nothing.
        QList<ProjectDestination> list = isComplete ? QList<ProjectDestination>() : stored.destinations;
        for (const VolumeInfo& volume : chosen) {
            if (find(list, *volume.uuid)) continue;
            if (const ProjectDestination* listed = find(stored.destinations, *volume.uuid)) {
                list << *listed;
                continue;
            }
            list << known(stored, volume);
            if (!find(asked.destinations, *volume.uuid) && !away.isEmpty()) list.last().standsInFor = away;
        }
        hasChanged = hasChanged || list != stored.destinations;
        replaceDrives(stored, list);
    });
    return hasChanged;
}

QList<ExistingCopies::Drive> AutoDestinations::toSearch(const TallowmereContext& context,
                                                        const PreparedCard& card) {
    QList<ExistingCopies::Drive> drives;
    QSet<QString> roots{card.cardRoot};
    const PreflightOptions separate{.treatDiskImagesAsSeparateDevices =
                                        context.treatDiskImagesAsSeparateDevices()};
    const auto add = [&](const VolumeInfo& volume) {
        drives << ExistingCopies::Drive{volume.name, volume.mountPath,
                                        Preflight::physicalKey(volume, separate)};
        roots << volume.mountPath;
    };
    for (const MountedDestination& drive : card.destinations) add(drive.volume);
    const QList<QString> never = context.global().neverDestination;
    for (const VolumeInfo& volume : context.volumes->mountedVolumes())
        if (!roots.contains(volume.mountPath) &&
            DestinationPicker::isCandidate(volume, context.treatDiskImagesAsSeparateDevices(), never))
            add(volume);
    return drives;
}
