#pragma once

#include "Workflow/DeviceTest.h"

namespace DeviceTest {

// Writes a hidden file of its own to a drive and reads it back. The file is gone afterwards; what a crash
// left of an earlier one goes too. Failures are counted in the outcome.
void writeAndRead(const VolumeInfo& drive, const Limits& limits, const CancelToken& cancel,
                  const Progress& progress, Outcome& outcome);

}  // namespace DeviceTest
