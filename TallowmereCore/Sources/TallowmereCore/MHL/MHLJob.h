#pragma once

#include "Engine/JobState.h"
#include "MHL/MHLCreator.h"
#include "Support/Clock.h"
#include "Support/TimedCall.h"

// Turns a finished copy job into hash lists on every destination. Reads no footage: the checksums are those
// that the copy took from the card.
namespace MHLJob {

struct Written {
    QString file;                // the new list; empty when there is none
    std::optional<LText> error;  // why not
};

struct Result {
    QMap<QString, Written> destinations;  // by root path
    // At most one warning: files that differ from the card's own hash lists. The copies are good all the
    // same, since cameras write some of their files again.
    QList<Issue> issues;
};

// Never throws; a drive that fails or hangs does not keep the others from their lists.
Result write(const JobState& job, const MHLCreator& creator, const Clock& clock,
             std::chrono::duration<double> patience = devicePatience);

// Brings the lists that came with the card. False when the source has none of its own, whatever its folders
// have.
bool carryOverSourceHistory(const JobState& job, const DestinationState& destination);

// The plain list of BLAKE3 checksums beside the reports, one line per verified file. Gives its path; none
// when there is no report folder or nothing to add.
std::optional<QString> writeBlake3List(const JobState& job, const DestinationState& destination);

}  // namespace MHLJob
