/*
 * Keeps the number of parallel cards between 1 and 4 both when it is set and when it is read, so a
 * raw value of 9 from the settings file still gives 4.
 */
#include "Planning/GlobalSettings.h"

#include <algorithm>

#include "Projects/Project.h"

namespace {

constexpr qint64 mostCards = 4;

}  // namespace

qint64 GlobalSettings::parallelCards() const {
    return std::clamp<qint64>(parallelCardsRaw.value_or(1), 1, mostCards);
}

void GlobalSettings::setParallelCards(qint64 count) {
    parallelCardsRaw = std::clamp<qint64>(count, 1, mostCards);
}

QList<HashAlgorithm> GlobalSettings::algorithms() const {
    if (!blake3()) return {mainChecksum};
    return {mainChecksum, HashAlgorithm::blake3};
}

// Without a project, every field keeps its default.
GlobalSettings GlobalSettings::migrated(const std::optional<Project>& from) {
    GlobalSettings settings;
    if (!from) return settings;
    settings.copyMode = from->settings.copyMode;
    settings.lockCards = from->settings.lockCards;
    settings.ejectCards = from->settings.ejectCards;
    return settings;
}
