#pragma once

#include "Platform/Disks.h"
#include "Support/Issue.h"
#include "Volumes/VolumeInfo.h"

// What drives say about their own health. Waits for up to a minute: never on the main thread.
namespace DriveHealth {

using SMART = SMARTStatus;

SMART smart(const QString& device);
std::optional<Issue> issue(const VolumeInfo& volume);  // only for a drive that is about to fail

}  // namespace DriveHealth
