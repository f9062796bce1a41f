/*
 * Turns the mounted volumes into the sorted list of what can be browsed, leaving out the root file
 * system, Time Machine volumes and whatever is not external.
 */
#include "Model/BrowseSource.h"

#include "Platform/Mounts.h"
#include "Support/NameOrder.h"

QList<BrowseSource> browseSources(const BrowseSourcesState& state) {
    QList<BrowseSource> sources;
    for (const VolumeInfo& volume : state.volumes) {
        if (volume.isRootFileSystem || volume.isTimeMachine || !Mounts::isExternal(volume.mountPath))
            continue;
        BrowseSource source{.volume = volume};
        source.isDestination = volume.uuid && state.destinations.contains(*volume.uuid);
        const bool isCard =
            state.queue.contains(volume.mountPath) || state.cardRoots.contains(volume.mountPath);
        // A backup drive stays a drive, even if its path is in the queue or looks like a card.
        if (isCard && !source.isDestination) source.kind = BrowseSource::Kind::card;
        sources << source;
    }
    const NameOrder names;
    std::ranges::stable_sort(sources, [&](const BrowseSource& a, const BrowseSource& b) {
        return names.compare(a.volume.name, b.volume.name) < 0;
    });
    return sources;
}
