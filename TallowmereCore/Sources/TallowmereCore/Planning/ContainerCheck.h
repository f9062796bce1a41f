#pragma once

#include "Support/LText.h"

// Finds media files that a camera did not finish, by the structure of their containers. Nothing is decoded.
namespace ContainerCheck {

// The first defect of a file; none when it looks whole, or cannot be opened.
std::optional<LText> problem(const QString& path);

}  // namespace ContainerCheck
