#pragma once

#include <QString>
#include <optional>

namespace DiskImages {

// The file that is attached as a whole disk; none when the disk is a real one.
std::optional<QString> imagePath(const QString& wholeDisk);

}  // namespace DiskImages
