#include "Automation/AutoDestinations.h"

#include "Planning/DestinationPicker.h"

namespace {

constexpr qsizetype wanted = 2;

QSet<QString> uuidsOf(const QList<VolumeInfo>& volumes) {
    QSet<QString> uuids;
    for (const VolumeInfo& volume : volumes)
        if (volume.uuid) uuids << *volume.uuid;
    return uuids;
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

}  // namespace

ProjectDestination AutoDestinations::destinationOn(const VolumeInfo& volume) {
    ProjectDestination destination;
    destination.volumeUUID = volume.uuid.value_or(QString());
    destination.name = volume.name;
    destination.physicalIdentity = volume.physicalIdentity;
    return destination;
}

void AutoDestinations::add(const VolumeInfo& volume, Project& project) {
    const auto& drives = project.destinations;
    if (std::ranges::find(drives, volume.uuid, &ProjectDestination::volumeUUID) == drives.end())
        project.destinations << destinationOn(volume);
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
    QSet<QString> connected;
    DestinationPicker::Choice choice{.fresh = facts.freshDrives(),
                                     .exclude = facts.cardPaths(),
                                     .never = global.neverDestination,
                                     .allowDiskImages = context.treatDiskImagesAsSeparateDevices(),
                                     .count = wanted};
    bool isAnyFull = false;
    for (const MountedDestination& drive : context.mountedDestinations(*project, mounted)) {
        if (isFixed && DestinationPicker::isFull(drive.volume, need)) {
            isAnyFull = true;
            choice.exclude << drive.volume.mountPath;
        } else {
            connected << drive.destination.volumeUUID;
        }
    }
    if (isFixed && project->destinations.size() > 1 && !isAnyFull) return false;
    if (connected.size() >= wanted) return hasDropped;

    const QList<VolumeInfo> chosen = DestinationPicker::choose(*project, mounted, choice);
    if (uuidsOf(chosen) == connected) return hasDropped;

    bool hasChanged = hasDropped;
    context.projects->mutate(id, [&](Project& stored) {
        // The user has edited the list meanwhile.
        if (stored.destinations != project->destinations) return;
        QList<ProjectDestination> list;
        for (const VolumeInfo& volume : chosen) {
            const auto known = std::find_if(
                stored.destinations.begin(), stored.destinations.end(),
                [&](const ProjectDestination& drive) { return drive.volumeUUID == volume.uuid; });
            list << (known != stored.destinations.end() ? *known : destinationOn(volume));
        }
        // Drives that can't be used for the moment stay, unless the user has excluded them.
        if (chosen.isEmpty()) {
            list = stored.destinations;
            list.removeIf([&](const ProjectDestination& drive) {
                return global.neverDestination.contains(drive.volumeUUID);
            });
        }
        hasChanged = hasChanged || list != stored.destinations;
        stored.destinations = list;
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
