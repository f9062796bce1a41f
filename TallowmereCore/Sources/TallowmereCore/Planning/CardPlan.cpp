/*
 * Tells from a finished plan whether anything is left to copy, and words the message for a copy
 * that is continued.
 */
#include "Planning/CardPlan.h"

LText ResumedCopy::text() const {
    if (matchedFiles == 0)
        return ::text(
            u"Diese Karte war schon als %1 angefangen, auf den Platten liegt davon nichts mehr. Sie behält ihren Namen und wird ganz kopiert."_s,
            u"This card was started as %1 before; nothing of it is left on the drives. It keeps its name and is copied in full."_s,
            roll);
    return ::text(
        u"Diese Karte war schon als %1 angefangen: %2 von %3 Dateien liegen schon auf den Platten. Die Kopie wird fortgesetzt."_s,
        u"This card was started as %1 before: %2 of %3 files are already on the drives. The copy is continued."_s,
        roll, matchedFiles, totalFiles);
}

bool CardPlan::isUnchanged() const {
    // Two empty fingerprints are equal but prove nothing, so an empty one rules out both ways of
    // being unchanged.
    return previous && !fingerprint.isEmpty() && (fingerprint == previous->fingerprint || holdsNothingNew);
}

std::optional<CardRecord> CardPlan::unchangedSafeRecord() const {
    // An unchanged card whose earlier offload was not safe yields nothing here.
    return isUnchanged() && previous->wasSafeToFormat() ? previous : std::nullopt;
}
