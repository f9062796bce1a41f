#pragma once

#include "History/History.h"
#include "Scan/ScanResult.h"

// A camera's SSD may have taken backups before, and still hold copies of other cards.
namespace CopiesOnDisk {

// The folders at the top of any drive in which we make copies, whether or not they were ever finished.
QSet<QString> topFolders(const History& history);

// They are no part of the card: takes their folders out of its list, and gives the rolls. A folder in which
// anything else lies stays whole.
QStringList leaveOut(ScanResult& card, const History& history, const std::optional<QString>& volumeUUID);

// Formatting the card erases them: the rolls of the cards that would then lie on less than two drives.
QStringList neededOn(const History& history, const std::optional<QString>& volumeUUID);

}  // namespace CopiesOnDisk
