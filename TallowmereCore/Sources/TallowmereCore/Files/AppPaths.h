#pragma once

#include <QString>
#include <optional>

// The one folder that holds everything the application keeps between runs.
namespace AppPaths {

// Created when missing, except when it is overridden.
QString support();

// Another support folder for this process: set before any store is opened.
void setOverride(const std::optional<QString>& folder);
std::optional<QString> overridden();

}  // namespace AppPaths
