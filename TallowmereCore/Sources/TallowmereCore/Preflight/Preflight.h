#pragma once

#include <memory>

#include "Scan/ScanResult.h"
#include "Support/Issue.h"
#include "Volumes/PowerSource.h"
#include "Volumes/VolumeInfo.h"

// One backup destination to check.
struct PreflightDestination {
    QString folder;  // receives this card's files
    VolumeInfo volume;
    std::optional<quint64> bytesToWrite;  // everything on the card when absent
};

struct PreflightOptions {
    double reserveFraction = 0.02;     // of the capacity, stays free on top of what is written
    double nearlyFullFraction = 0.05;  // of the capacity: less than this left is worth a warning
    // A mounted disk image is a drive of its own, not a part of the drive that holds the image.
    bool treatDiskImagesAsSeparateDevices = false;
};

struct PreflightResult {
    QList<Issue> issues;  // in the order of the checks

    bool ok() const;  // nothing stands against the copy
};

// Looks at a card and its destinations before anything is copied, and finds every problem at once.
class Preflight {
public:
    explicit Preflight(std::shared_ptr<const PowerSource> power) : power(std::move(power)) {}

    // Waits for the drives, so never on the main thread. Writes and removes a small file on each, in the
    // card's folder, which is made and stays.
    PreflightResult run(const QString& source, const std::optional<VolumeInfo>& sourceVolume,
                        const ScanResult& scan, const QList<PreflightDestination>& destinations,
                        const PreflightOptions& options = {}) const;

    // Names that a drive could take for one and the same.
    static QList<Issue> nameConflicts(const ScanResult& scan);

    // What has to be free there for so many bytes.
    static quint64 roomFor(const VolumeInfo& volume, quint64 bytes, const PreflightOptions& options);

    // Says of two volumes that they count as one copy: one broken drive takes both, or nobody could tell
    // their drives apart once they are unplugged.
    static LText onOneDrive(const VolumeInfo& a, const VolumeInfo& b);
    // Two drives are there whose partition tables have one identifier, as after cloning.
    static bool areTwins(const VolumeInfo& a, const VolumeInfo& b);

    // The physical drive behind a volume.
    static QString physicalKey(const VolumeInfo& volume, const PreflightOptions& options);

private:
    std::shared_ptr<const PowerSource> power;
};
