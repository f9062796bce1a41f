#pragma once

#include <QString>
#include <optional>

namespace SerialNumber {

// The trimmed serial number; none for the values that cameras without a serial number write.
std::optional<QString> normalize(const std::optional<QString>& serial);

}  // namespace SerialNumber
