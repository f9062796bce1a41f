#pragma once

#include "History/CardRecord.h"

// An archive drive holds its copies in the places that they have on other drives, below a folder of its own.
namespace Archive {

extern const QString folder;  // "Archiv"

// Where a copy lies on its drive, not counting that folder. Empty when it is not known.
QString usualPlace(const VerifiedCopy& copy);

}  // namespace Archive
