#pragma once

#include <QString>
#include <optional>

// The one folder that holds everything the application keeps between runs.
namespace AppPaths {

// Created when missing, except when it is overridden.
QString support();

// Where something lies now that was stored with its whole path: in `support`, also when that was restored for
// another user or elsewhere. Reports and saved sectors of cards are known again; all else stays as it is.
QString present(const QString& stored, const QString& support);

// Another support folder for this process: set before any store is opened.
void setOverride(const std::optional<QString>& folder);
std::optional<QString> overridden();

}  // namespace AppPaths
