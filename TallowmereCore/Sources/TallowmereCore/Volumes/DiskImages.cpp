/*
 * Takes the image path from a disk's description; a call without result and an answer without
 * description both give none.
 */
#include "Volumes/DiskImages.h"

#include "Platform/Disks.h"
#include "Support/TimedCall.h"

using namespace std::chrono_literals;

std::optional<QString> DiskImages::imagePath(const QString& wholeDisk) {
    const auto info =
        callWithin(15s, [disks = Disks::current(), wholeDisk] { return disks->describe(wholeDisk); });
    return info && *info ? (*info)->imagePath : std::nullopt;
}
