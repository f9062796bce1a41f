/*
 * Finds the roll folder of a copy on the connected drives and lists its files, both under a time
 * limit, so that a hanging drive yields no result instead of blocking the caller.
 */
#include "Workflow/CopySearch.h"

#include <QDir>

#include "Reports/DayClose.h"
#include "Scan/FileScanner.h"
#include "Support/TimedProbe.h"

std::optional<QString> CopySearch::locate(const VerifiedCopy& copy) const {
    // Static, so that what is known of a drive is shared by all searches. The key is the drive's
    // UUID, or its name when there is none, and not the single copy.
    static TimedProbe<QString> drives(std::chrono::minutes(5));
    const auto folder = drives.ask(
        copy.volumeUUID.value_or(copy.volumeName), patience,
        [copy, volumes = volumes] { return DayClose::locate(copy, volumes); }, {}, cancel);
    return folder ? std::optional(QDir::cleanPath(*folder)) : std::nullopt;
}

std::optional<ScanResult> CopySearch::list(const QString& folder) const {
    const auto scan = callWhileAlive(
        patience,
        [folder](Heartbeat& heart) { return FileScanner().scan(folder, [&heart] { heart.beat(); }); },
        cancel);
    // An unreadable “.” is the folder itself. Without this test it would look like an empty
    // folder, and its files as if they were lost.
    return scan && !scan->unreadable.contains(u"."_s) ? scan : std::nullopt;
}
