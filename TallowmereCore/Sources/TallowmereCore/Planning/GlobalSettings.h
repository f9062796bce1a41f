#pragma once

#include "Engine/CopyMode.h"
#include "Hashing/HashAlgorithm.h"

struct Project;

// The copy settings that hold for every project: the content of settings.json.
struct GlobalSettings {
    CopyMode copyMode = CopyMode::simultaneous;
    bool lockCards = false;           // once everything is verified
    bool ejectCards = true;           // once the card is safe to format
    bool autoDestinations = true;     // connected drives take backups without being asked for
    QList<QString> neverDestination;  // volume UUIDs of drives that the user excluded
    std::optional<qint64> parallelCardsRaw;
    std::optional<bool> blake3Raw;

    // How many cards copy at once: 1 to 4.
    qint64 parallelCards() const;
    void setParallelCards(qint64 count);

    // BLAKE3 beside XXH64.
    bool blake3() const { return blake3Raw.value_or(false); }
    void setBlake3(bool on) { blake3Raw = on; }
    QList<HashAlgorithm> algorithms() const;

    static constexpr bool secondRead = true;

    // The first settings of an installation that only had settings for each project.
    static GlobalSettings migrated(const std::optional<Project>& from);

    JSON_FIELDS(GlobalSettings, copyMode, lockCards, ejectCards, autoDestinations, neverDestination,
                parallelCardsRaw, blake3Raw)
    bool operator==(const GlobalSettings&) const = default;
};
