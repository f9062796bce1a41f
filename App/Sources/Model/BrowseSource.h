#pragma once

#include <QSet>

#include "Volumes/VolumeInfo.h"

// A card or a drive whose files can be looked at.
struct BrowseSource {
    enum class Kind { card, drive };

    VolumeInfo volume;
    Kind kind = Kind::drive;
    bool isDestination = false;  // a backup drive of the active project

    const QString& path() const { return volume.mountPath; }

    bool operator==(const BrowseSource&) const = default;
};

// What the application knows of the mounted volumes.
struct BrowseSourcesState {
    QList<VolumeInfo> volumes;
    QSet<QString> destinations;  // UUIDs of the active project's backup drives
    QSet<QString> queue;         // mount paths of the cards that are not finished
    QSet<QString> cardRoots;     // mount paths of volumes that look like a card
};
// By name, as file managers sort.
QList<BrowseSource> browseSources(const BrowseSourcesState& state);
