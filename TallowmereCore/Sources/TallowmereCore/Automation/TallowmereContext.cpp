/*
 * Holds the shared stores and puts a ProvedVolumes around the given volume provider, so whoever
 * uses the context's volumes gets the proved ones. The changeable settings lie behind one mutex
 * and leave it as copies. Destinations and started copies are worked out anew at each call, and
 * the mutex is not held while drives or stores are asked.
 */
#include "Automation/TallowmereContext.h"

#include "Automation/CopyTraces.h"
#include "Automation/ProvedVolumes.h"

// Members are initialised in the order of their declaration, so history and jobs must stay
// declared before volumes. The parameters of the same names are already moved from by then, hence
// this->.
TallowmereContext::TallowmereContext(std::shared_ptr<ProjectStore> projects, std::shared_ptr<History> history,
                                     std::shared_ptr<JobStore> jobs, std::shared_ptr<VolumeProvider> volumes,
                                     std::shared_ptr<const Clock> clock, PDFRenderer pdfRenderer)
    : projects(std::move(projects)),
      history(std::move(history)),
      jobs(std::move(jobs)),
      volumes(std::make_shared<ProvedVolumes>(std::move(volumes), this->history, this->jobs)),
      clock(std::move(clock)),
      pdfRenderer(std::move(pdfRenderer)) {}

GlobalSettings TallowmereContext::global() const {
    const std::lock_guard guard(lock);
    return global_;
}

void TallowmereContext::setGlobal(const GlobalSettings& settings) {
    const std::lock_guard guard(lock);
    global_ = settings;
}

bool TallowmereContext::treatDiskImagesAsSeparateDevices() const {
    const std::lock_guard guard(lock);
    return imagesAreDrives;
}

void TallowmereContext::setTreatDiskImagesAsSeparateDevices(bool on) {
    const std::lock_guard guard(lock);
    imagesAreDrives = on;
}

QList<MountedDestination> TallowmereContext::mountedDestinations(const Project& project) const {
    // Asks for the volumes at each call. With a list at hand, the other overload spares that and
    // keeps several answers consistent.
    return mountedDestinations(project, volumes->mountedVolumes());
}

QList<MountedDestination> TallowmereContext::mountedDestinations(const Project& project,
                                                                 const QList<VolumeInfo>& mounted) const {
    const QList<QString> never = global().neverDestination;
    QList<MountedDestination> found;
    for (const ProjectDestination& destination : project.destinations) {
        if (never.contains(destination.volumeUUID)) continue;
        // A volume without a UUID matches no destination.
        const auto volume = std::find_if(mounted.begin(), mounted.end(), [&](const VolumeInfo& volume) {
            return volume.uuid && *volume.uuid == destination.volumeUUID;
        });
        if (volume != mounted.end()) found << MountedDestination{destination, *volume};
    }
    return found;
}

QList<DestinationState> TallowmereContext::startedCopies(const QString& volumeUUID) const {
    QList<DestinationState> copies;
    for (const CardRecord& record : history->cards()) {
        // Any other status counts as begun. A drive appears once for each job that names it, so
        // the same card may add several entries.
        if (record.status == CardStatus::verified) continue;
        for (const JobState& job : CopyTraces::jobs(record, *jobs))
            for (const DestinationState& destination : job.destinations)
                if (destination.volumeUUID == volumeUUID) copies << destination;
    }
    return copies;
}
