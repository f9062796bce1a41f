#pragma once

#include "Automation/CardItem.h"

// What the application's log says of copies.
namespace CopyLog {

void result(const PipelineResult& result, bool stoppedByUser);
// When a drive begins or ceases to slow the copy down. `now` is not yet the card's progress.
void slowDrives(const CardState& card, const CopyProgress& now);

}  // namespace CopyLog
