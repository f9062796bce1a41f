#pragma once

#include "Automation/CameraDrives.h"
#include "Automation/PreparedCard.h"
#include "Engine/JobStore.h"
#include "History/History.h"
#include "MHL/MHLCreator.h"
#include "Planning/GlobalSettings.h"
#include "Projects/ProjectStore.h"
#include "Support/Clock.h"
#include "Volumes/VolumeProvider.h"

// The long-lived services of the core. The application makes one and hands it to the card queue, to every
// pipeline and to all that works on drives. Any thread may use it: the stores guard themselves, and the
// settings that the application changes while cards are copied are given out as copies.
class TallowmereContext {
public:
    // HTML in, PDF out; nothing when there is no PDF.
    using PDFRenderer = std::function<std::optional<QByteArray>(const QString& html)>;

    TallowmereContext(std::shared_ptr<ProjectStore> projects, std::shared_ptr<History> history,
                      std::shared_ptr<JobStore> jobs, std::shared_ptr<VolumeProvider> volumes,
                      std::shared_ptr<const Clock> clock, PDFRenderer pdfRenderer);

    const std::shared_ptr<ProjectStore> projects;
    const std::shared_ptr<History> history;
    const std::shared_ptr<JobStore> jobs;
    const std::shared_ptr<VolumeProvider> volumes;
    const std::shared_ptr<const Clock> clock;
    const PDFRenderer pdfRenderer;
    const MHLCreator creator;
    const std::shared_ptr<CameraDrives> cameraDrives = std::make_shared<CameraDrives>();

    GlobalSettings global() const;
    void setGlobal(const GlobalSettings& settings);
    bool treatDiskImagesAsSeparateDevices() const;
    void setTreatDiskImagesAsSeparateDevices(bool on);

    // The project's drives that are mounted now, in the project's order. A drive is known by its volume's
    // UUID. Those that the user excluded count as not connected.
    QList<MountedDestination> mountedDestinations(const Project& project) const;
    QList<MountedDestination> mountedDestinations(const Project& project,
                                                  const QList<VolumeInfo>& mounted) const;

    // Copies of cards that were begun on a drive and are not known to have ended well.
    QList<DestinationState> startedCopies(const QString& volumeUUID) const;

private:
    mutable std::mutex lock;  // guards what follows
    GlobalSettings global_;
    bool imagesAreDrives = false;
};
using ContextPtr = std::shared_ptr<TallowmereContext>;
