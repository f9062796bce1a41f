#pragma once

#include <variant>

#include "Automation/TallowmereContext.h"
#include "Support/CancelToken.h"
#include "Support/TimedCall.h"

// Erases a drive for the next backups, but never one that may hold footage. Formatting takes everything on
// the disk, so everything there has to be mounted, read to its last folder and free of cards and their
// copies. What cannot be checked is refused.
//
//     const DriveFormatter formatter{.context = context};
//     const auto answer = formatter.plan(volume, project.driveFormat, project.name, 1);
//     // The user sees the plan, chooses another name and confirms. Then:
//     const auto refusal = formatter.erase(plan);
//
// Reads whole drives: never on the main thread. Never throws.
struct DriveFormatter {
    using Refusal = LText;          // the reason, for people
    using Content = QList<size_t>;  // a number for each path on the disk

    struct Plan {
        VolumeInfo volume;  // as it was when it was checked
        QString wholeDisk;
        DriveFormat::FileSystem fileSystem = DriveFormat::FileSystem::exfat;
        QString newName;
        QList<VolumeInfo> otherVolumes;  // on the same disk, and erased too
        quint64 usedBytes = 0;
        QStringList sample;  // of the names at the volume's top
        Content content;     // all that was there: what came later is not erased
    };

    ContextPtr context;
    std::chrono::duration<double> patience{devicePatience};  // with a drive that is silent

    std::variant<Plan, Refusal> plan(const VolumeInfo& volume, const DriveFormat& format,
                                     const QString& projectName, qint64 number) const;

    // Checks everything again, since a card may have been copied to the drive while the user was thinking.
    // That can take minutes: whoever needs the drive meanwhile cancels, and nothing is erased.
    std::optional<Refusal> erase(const Plan& plan, const CancelToken& cancel = CancelToken()) const;
};
