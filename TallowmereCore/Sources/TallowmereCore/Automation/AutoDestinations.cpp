/*
 * Keeps a project's list of backup drives in step with what is connected, aiming at two copies on
 * separate drives. assign() first lets drives of cameras and excluded ones go, then sorts the
 * mounted drives into those with room and those too full, has DestinationPicker choose, and writes
 * the finished list back in one mutate(). A drive that joins while listed ones are away keeps
 * their UUIDs in standsInFor, and until a copy is on it or begun it can give the place back. add()
 * puts in a single drive through the same join(), and toSearch() only lists where copies may lie.
 */
#include "Automation/AutoDestinations.h"

#include "Planning/DestinationPicker.h"
#include "Volumes/PhysicalIdentity.h"

namespace {

// The number of separate drives to reach at least. It is a floor: assign() raises the count for a
// project that already has more.
constexpr qsizetype wanted = 2;

QSet<QString> uuidsOf(const QList<VolumeInfo>& volumes) {
    QSet<QString> uuids;
    for (const VolumeInfo& volume : volumes)
        if (volume.uuid) uuids << *volume.uuid;
    return uuids;
}

// Gives a pointer into the list that was passed, or null. It holds only as long as that list lives
// unchanged, so never pass a temporary one.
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

// The same for one that comes by itself: nobody has seen what lies on it.
ProjectDestination joining(const Project& project, const VolumeInfo& volume) {
    ProjectDestination drive = known(project, volume);
    // An empty value, not none: add() resets the field for a drive that somebody chose, and the
    // two cases have to stay apart. What is known from an earlier membership is kept.
    if (!drive.cameraFiles) drive.cameraFiles.emplace();
    return drive;
}

// Drives that have joined the project while others were away, and hold no card yet.
QSet<QString> standInsOf(const Project& project, const TallowmereContext& context) {
    // As soon as the history has a copy on such a drive, or one has been started there, it is a
    // full member and no longer gives way to the drive it replaced.
    QSet<QString> found;
    for (const ProjectDestination& drive : project.destinations)
        if (drive.standsInFor && !context.history->copyPathsByVolume().contains(drive.volumeUUID) &&
            context.startedCopies(drive.volumeUUID).isEmpty())
            found << drive.volumeUUID;
    return found;
}

// The project's drives, with those that get their places back when they are there.
Project withReplaced(Project project, const QSet<QString>& standIns, const QSet<QString>& ofCameras) {
    const QList<ProjectDestination> drives = project.destinations;
    for (const ProjectDestination& former : project.formerDestinations.value_or(QList<ProjectDestination>()))
        if (!ofCameras.contains(former.volumeUUID) &&
            std::ranges::any_of(drives, [&](const ProjectDestination& drive) {
                // The left test has to come first: standIns holds only drives of this project that
                // have standsInFor, so the optional may then be read. Example: A and C are listed,
                // C stands in for B, and B is a former drive; the result is A, C, B.
                return standIns.contains(drive.volumeUUID) && drive.standsInFor->contains(former.volumeUUID);
            }))
            project.destinations << former;
    return project;
}

// A project that takes what is connected forgets a drive as soon as the user excludes it.
bool dropExcluded(ProjectStore& projects, const QUuid& id, const QList<QString>& never) {
    const auto isExcluded = [&](const ProjectDestination& drive) { return never.contains(drive.volumeUUID); };
    const auto project = projects.project(id);
    // A project with fixed drives keeps even an excluded one. When none is excluded, nothing is
    // written, so that true means a changed list.
    if (!project || project->destinationMode() == DestinationMode::fixed ||
        std::none_of(project->destinations.begin(), project->destinations.end(), isExcluded))
        return false;
    projects.mutate(id, [&](Project& stored) { stored.destinations.removeIf(isExcluded); });
    return true;
}

// A new drive takes the place of a full one, if there is any, so that cards get as many copies as before.
void join(QList<ProjectDestination>& drives, const ProjectDestination& newcomer, QStringList& full) {
    // takeFirst() runs once, when the lambda is made, and shortens the caller's list. With full =
    // [A, B], the first newcomer replaces A, the second B, and a third is just appended.
    if (!full.isEmpty())
        drives.removeIf([&, left = full.takeFirst()](const ProjectDestination& drive) {
            return drive.volumeUUID == left;
        });
    drives << newcomer;
}

}  // namespace

ProjectDestination AutoDestinations::destinationOn(const VolumeInfo& volume) {
    ProjectDestination destination;
    destination.volumeUUID = volume.uuid.value_or(QString());
    destination.name = volume.name;
    destination.physicalIdentity = volume.physicalIdentity;
    return destination;
}

// `full` comes by value because join() uses it up. The project itself changes only at the end,
// through replaceDrives() with the finished list.
void AutoDestinations::add(const VolumeInfo& volume, Project& project, QStringList full) {
    if (find(project.destinations, volume.uuid.value_or(QString()))) return;
    QList<ProjectDestination> drives = project.destinations;
    ProjectDestination chosen = known(project, volume);
    chosen.cameraFiles.reset();  // whatever lies there now, somebody wants it so
    join(drives, chosen, full);
    project.replaceDrives(drives);
}

bool AutoDestinations::leaveToCameras(const TallowmereContext& context, const QueueFacts& facts,
                                      const QUuid& id) {
    const auto project = context.projects->project(id);
    if (!project) return false;
    const QList<ProjectDestination> drives = project->allDrives();
    const QList<QString> fresh = facts.freshDrives();
    // |= has no short cut, so look() runs for every volume that passes the test, even after a hit.
    // It also stands left of &&, to run for volumes that are not in the list but fresh or
    // otherwise known to the project.
    bool hasLeft = false;
    for (const VolumeInfo& volume : context.volumes->mountedVolumes())
        if (volume.uuid && (find(drives, *volume.uuid) || fresh.contains(*volume.uuid)))
            hasLeft |=
                context.cameraDrives->look(context, volume) && find(project->destinations, *volume.uuid);
    return hasLeft;
}

bool AutoDestinations::assign(const TallowmereContext& context, const QueueFacts& facts, const QUuid& id,
                              quint64 need, const QMap<QString, quint64>& missing) {
    const GlobalSettings global = context.global();
    const bool hasLeft = leaveToCameras(context, facts, id);
    if (!global.autoDestinations) return hasLeft;
    // dropExcluded() stands on the left so that it runs even when a drive has already left to a
    // camera. The early returns below pass hasDropped on, since the list may have changed although
    // nothing new is chosen.
    const bool hasDropped = dropExcluded(*context.projects, id, global.neverDestination) || hasLeft;
    const auto project = context.projects->project(id);
    if (!project) return false;

    const QList<VolumeInfo> mounted = context.volumes->mountedVolumes();
    // A drive with an entry in `missing` needs only that much: with a need of 500 and 20 missing
    // there, 20 count for it and 500 for the others. The volume must have a UUID.
    const auto needOf = [&](const VolumeInfo& volume) { return missing.value(*volume.uuid, need); };
    const bool isFixed = project->destinationMode() == DestinationMode::fixed;
    const QSet<QString> ofCameras = context.cameraDrives->found();
    const QSet<QString> standIns = standInsOf(*project, context);
    const Project asked = withReplaced(*project, standIns, ofCameras);
    DestinationPicker::Choice choice{.fresh = facts.freshDrives(),
                                     .exclude = facts.cardPaths(),
                                     .never = global.neverDestination,
                                     .standIns = standIns,
                                     .holdClips = ofCameras,
                                     .allowDiskImages = context.treatDiskImagesAsSeparateDevices(),
                                     .count = wanted};
    for (const CardSight& sight : context.history->seen.cards())
        if (sight.volumeUUID) choice.holdClips << *sight.volumeUUID;
    QSet<QString> connected;
    QStringList connectedDrives;  // two volumes of one drive hold one copy
    qsizetype firm = 0;
    QList<VolumeInfo> lacking;  // room for the card
    for (const MountedDestination& drive : context.mountedDestinations(asked, mounted)) {
        const QString& uuid = drive.destination.volumeUUID;
        const bool isListed = find(project->destinations, uuid);
        if (DestinationPicker::isFull(drive.volume, needOf(drive.volume))) {
            choice.exclude << drive.volume.mountPath;
            if (isListed && !standIns.contains(uuid)) lacking << drive.volume;
            continue;
        }
        if (isListed) {
            connected << uuid;
            connectedDrives << drive.volume.physicalIdentity;
        }
        // Counts returning drives too, because the loop runs over `asked` and not over the stored
        // list.
        if (!standIns.contains(uuid)) ++firm;
    }
    const bool isEnough = standIns.isEmpty() && PhysicalIdentity::separateDrives(connectedDrives) >= wanted;
    // Full drives give their places to new ones. One that is only too full for this card keeps its own. But
    // where the drives are fixed, none joins them: it can only take a place.
    QStringList full;
    // A need of 0 asks whether the drive is full whatever the card. A drive with some room, yet
    // too little for this card, gets into `full` only in a fixed project that has not enough.
    for (const VolumeInfo& volume : std::as_const(lacking))
        if (DestinationPicker::isFull(volume, isFixed && !isEnough ? needOf(volume) : 0))
            full << *volume.uuid;
    const bool keepsAll = isEnough || (isFixed && standIns.isEmpty() && project->destinations.size() > 1);
    if (keepsAll && full.isEmpty()) return hasDropped;
    // Example: of three listed drives one is full for good. Then firm is 2 and full has 1, so the
    // count is 3 and a new drive can fill the gap.
    choice.count = std::max(wanted, firm + full.size());  // the user may want more copies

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
    QList<ProjectDestination> list = project->destinations;
    // As long as there are not enough, a new one replaces none that is away.
    if (isComplete && !isEnough)
        list.removeIf([&, staying = uuidsOf(chosen + lacking)](const ProjectDestination& drive) {
            // Members that are too full for this card stay, though they were not chosen. Absent
            // ones go, since enough others are there.
            return !staying.contains(drive.volumeUUID);
        });
    // A drive that is in `asked` but not in the list is one that returns, so it gets no
    // standsInFor. Any other newcomer notes all listed drives that are away.
    for (const VolumeInfo& volume : chosen) {
        if (find(list, *volume.uuid)) continue;
        join(list, joining(*project, volume), full);
        if (!find(asked.destinations, *volume.uuid) && !away.isEmpty()) list.last().standsInFor = away;
    }
    if (list == project->destinations) return hasDropped;
    bool hasChanged = hasDropped;
    context.projects->mutate(id, [&](Project& stored) {
        if (stored.destinations != project->destinations) return;  // the user has edited the list meanwhile
        stored.replaceDrives(list);
        hasChanged = true;
    });
    return hasChanged;
}

QList<ExistingCopies::Drive> AutoDestinations::toSearch(const TallowmereContext& context,
                                                        const PreparedCard& card) {
    QList<ExistingCopies::Drive> drives;
    // Mount paths that are dealt with. It begins with the card's own, so that the card is not
    // searched as its own backup, and add() enters each drive, so that the second loop does not
    // bring the card's destinations again.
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
