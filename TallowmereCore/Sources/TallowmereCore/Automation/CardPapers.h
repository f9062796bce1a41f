#pragma once

#include "Automation/TallowmereContext.h"
#include "Reports/ReportWriter.h"

// Puts the report of a card where it is looked for, and notes in the card's record what lies where: on this
// computer, and on every connected drive that gets it now or has an earlier one. Those are replaced, whatever
// they were called.
//
// Renders pages and waits for drives, so never on the main thread; and not twice at once for one card.
namespace CardPapers {

// Folders on the drives that get the report for the first time, or again; and the mount paths of drives that
// are not to be asked.
struct Drives {
    QList<QString> folders = {};
    QList<QString> silent = {};
};

// `made` is the record as it was when the report was made: what has changed since is still due.
WrittenReport write(const TallowmereContext& context, const CardRecord& made, const CardReport& report,
                    const Drives& drives = {}, std::chrono::duration<double> patience = devicePatience);

// Whether one of these drives has a report that was not renewed with the others, because it was away.
bool isOutdated(const CardRecord& record, const QList<VolumeInfo>& volumes);
// Puts this computer's page in the place of such reports. False when there is none.
bool catchUp(const TallowmereContext& context, const CardRecord& record,
             std::chrono::duration<double> patience = devicePatience);

}  // namespace CardPapers
