#pragma once

#include "History/CardRecord.h"
#include "Projects/Project.h"

// The road of a card goes on after "safe to format": the card's report on every drive, the check of all
// copies at the end of the day, and the day report. Reads the documents back with another program. The card's
// files are still on the drives, as they were, when this returns.
void closeTheDay(const Project& project, const CardRecord& card);
