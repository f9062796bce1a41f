#pragma once

#include "Automation/CardBoard.h"
#include "MHL/ExistingCopies.h"

// Which of the connected drives take a project's backups. Reads drives, so never on the main thread.
namespace AutoDestinations {

ProjectDestination destinationOn(const VolumeInfo& volume);
// Unless it is there already. It takes the place of the first of those that are `full` (UUIDs).
void add(const VolumeInfo& volume, Project& project, QStringList full = {});

// Lets the project take connected drives by itself, if the user wants that and it lacks some. `need` is what
// they have to have room for. True when the project's list has changed.
bool assign(const TallowmereContext& context, const QueueFacts& facts, const QUuid& project, quint64 need);

// Where copies of a card may lie: on its own drives first, then on any other that could be a backup drive.
QList<ExistingCopies::Drive> toSearch(const TallowmereContext& context, const PreparedCard& card);

}  // namespace AutoDestinations
