#pragma once

#include <QString>
#include <optional>

namespace SonyModels {

// "FX6" for "ILME-FX6V", also with further characters behind a known code. An unknown code is its own name.
std::optional<QString> shortName(const std::optional<QString>& code);

}  // namespace SonyModels
