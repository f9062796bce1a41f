#pragma once

#include <QString>
#include <optional>

namespace ColorProfile {

// The codes that a Sony camera writes, as people know them: "S-Log3 / S-Gamut3.Cine". None without a gamma.
std::optional<QString> display(const std::optional<QString>& gamma, const std::optional<QString>& primaries);

}  // namespace ColorProfile
