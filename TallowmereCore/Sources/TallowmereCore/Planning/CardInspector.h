#pragma once

#include "Cards/CardInfo.h"
#include "Scan/ScanResult.h"
#include "Support/TimedCall.h"

// Finds out what a mounted camera card is, what is on it and what is wrong with it.
namespace CardInspector {

// Never fails: a card that nobody knows is described as such. Reads a few small pieces of the card; when it
// is silent for too long, the rest counts as absent. Never on the main thread.
CardInfo inspect(const QString& root, const ScanResult& scan,
                 std::chrono::duration<double> patience = devicePatience);

// The marker files that Sony cameras leave empty.
bool isEmptyMarker(const QString& relativePath);

}  // namespace CardInspector
