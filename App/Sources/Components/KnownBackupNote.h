#pragma once

#include "Automation/CardItem.h"

// What is said under a card that was already backed up.
namespace KnownBackupNote {

enum class Level { ok, warn, info };
RAW_VALUES(Level, ok, warn, info)

// None when there is nothing to say.
std::optional<QStringList> lines(const CardState& card);
Level level(const CardState& card);

}  // namespace KnownBackupNote
