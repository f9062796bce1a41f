/*
 * Asks for the SMART status of the whole disk behind a volume and turns it into an error when that
 * is failing; other answers, or a volume without a device name, give no issue.
 */
#include "Automation/DriveHealth.h"

#include "Support/IssueCode.h"
#include "Volumes/DiskUtil.h"

DriveHealth::SMART DriveHealth::smart(const QString& device) {
    return Disks::current()->health(DiskUtil::wholeDisk(device), std::chrono::seconds(60));
}

std::optional<Issue> DriveHealth::issue(const VolumeInfo& volume) {
    if (!volume.bsdName || smart(*volume.bsdName) != SMART::failing) return std::nullopt;
    return Issue(Severity::error, "smart-failing",
                 text("SMART meldet für „%1“ einen drohenden Ausfall. Platte ersetzen.",
                      "SMART reports imminent failure for “%1”. Replace the drive.", volume.name));
}
