#pragma once

#include "Planning/CardPlan.h"
#include "Preflight/Preflight.h"
#include "Projects/Project.h"

// A drive of the project that was mounted when the card was prepared.
struct MountedDestination {
    ProjectDestination destination;
    VolumeInfo volume;
};

// Everything that is known of a card before it is copied. A run takes it unchanged.
struct PreparedCard {
    std::optional<VolumeInfo> cardVolume;  // none for a folder that is no volume
    QString cardRoot;                      // the folder that is copied
    ScanResult scan;
    CardPlan plan;
    QUuid projectID;
    QList<MountedDestination> destinations;  // in the project's order
    QMap<QString, quint64> missing;  // bytes, by the UUID of those drives that may have some of it already
    PreflightResult preflight;
    QList<QString> colorProfiles;        // found in the clips; unique and sorted
    qint64 newFiles = 0;                 // new or changed since the card's earlier copy
    std::optional<QString> mediaFormat;  // in one line, such as "XAVC-I · 10 bit · 4:2:2"

    bool blocking() const { return !preflight.ok(); }
    QStringList targetPaths() const;  // the roll folder on each drive, as people see it
};
