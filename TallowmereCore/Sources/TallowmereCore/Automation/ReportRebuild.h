#pragma once

#include "Automation/TallowmereContext.h"

// Writes a card's report again, as the history is now: after an acknowledgement, or when the card was
// unlocked. The clips are not opened again. Waits for drives, so never on the main thread; and one card must
// not be rebuilt twice at once.
namespace ReportRebuild {

// False when there is nothing to build the report from. A card that is being copied gets its report when that
// ends, and one whose copy was stopped when it was copied after all.
bool run(const TallowmereContext& context, const QUuid& record);

// Writes it again only if it is due. Else the drives that have an earlier one get this computer's.
void bringUpToDate(const TallowmereContext& context, const QUuid& record);

}  // namespace ReportRebuild
