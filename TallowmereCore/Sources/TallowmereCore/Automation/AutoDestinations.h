#pragma once

#include "Automation/CardBoard.h"
#include "MHL/ExistingCopies.h"

// Which of the connected drives take a project's backups. Reads drives, so never on the main thread.
namespace AutoDestinations {

ProjectDestination destinationOn(const VolumeInfo& volume);
// Unless it is there already. It takes the place of the first of those that are `full` (UUIDs).
void add(const VolumeInfo& volume, Project& project, QStringList full = {});

// Lets the project take connected drives by itself, if the user wants that and it lacks some. They have to
// have room for `need`, or for what is `missing` there (by UUID). True when the project's list has changed.
bool assign(const TallowmereContext& context, const QueueFacts& facts, const QUuid& project, quint64 need,
            const QMap<QString, quint64>& missing = {});
// Takes drives out of the project on which a camera has recorded (CameraDrives). True when there were any.
bool leaveToCameras(const TallowmereContext& context, const QueueFacts& facts, const QUuid& project);

// Where copies of a card may lie: on its own drives first, then on any other that could be a backup drive.
QList<ExistingCopies::Drive> toSearch(const TallowmereContext& context, const PreparedCard& card);

}  // namespace AutoDestinations
