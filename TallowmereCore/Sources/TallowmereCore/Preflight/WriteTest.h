#pragma once

#include "Support/TimedCall.h"
#include "Volumes/VolumeFolder.h"

// Writes a small file into a folder of a drive and reads it back. The folder is made when it is missing.
//
// Gives nothing when all is well, else what went wrong. A drive that does not answer costs the patience.
std::optional<QString> writeTest(const QString& folder, const VolumeFolder::Volume& volume,
                                 std::chrono::duration<double> patience = devicePatience);
