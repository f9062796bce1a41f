#pragma once

#include "Support/LText.h"
#include "Volumes/VolumeInfo.h"

// A drive that is connected, and why it can never take backups.
struct ConnectedDrive {
    VolumeInfo volume;
    std::optional<LText> neverReason;
};

// How it stands in the settings, where the user can exclude it.
struct DriveChoice {
    QString id;  // where it is mounted
    QString title;
    QString caption;
    bool isPossible = true;
    bool isTicked = false;  // it may take backups
    bool operator==(const DriveChoice&) const = default;

    static DriveChoice of(const ConnectedDrive& drive, const QList<QString>& never);

    // All drives that people connect, the possible ones first. `reason` may ask the drive, which takes its
    // time.
    using Reason = std::function<std::optional<LText>(const VolumeInfo&)>;
    static QList<ConnectedDrive> connected(const QList<VolumeInfo>& volumes, const Reason& reason);

    // The excluded drives, after this one was ticked or not.
    static QList<QString> excluded(QList<QString> never, const VolumeInfo& volume, bool isTicked);
};
