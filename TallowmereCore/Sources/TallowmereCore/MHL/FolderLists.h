#pragma once

#include "Engine/JobState.h"
#include "MHL/MHLCreator.h"
#include "Support/Clock.h"

// Hash lists that a camera keeps in folders of its card. Other tools check such a folder by its own lists
// alone, and call every clip a new file that was shot after them.
namespace FolderLists {

// Adds a list with those clips to each such folder of a copy. Throws TMError.
void extend(const JobState& job, const DestinationState& destination, const MHLCreator& creator,
            const Clock& clock);

}  // namespace FolderLists
