#pragma once

#include "Cards/CardInfo.h"
#include "Projects/Project.h"

namespace TargetCheck {

// Warns of clips that differ from what the production shoots in, and of a card with several colour profiles.
// Only clips with a Sony sidecar say enough.
QList<Issue> check(const CardInfo& card, const TargetValues& targets);

}  // namespace TargetCheck
