#pragma once

#include <QString>
#include <optional>

// Keeps reports in the application's folder of the user's iCloud Drive, when the account wants them there.
// This system has no iCloud Drive: it counts as off unless another folder stands in for it.
namespace ICloudDrive {

// Stands in for iCloud Drive. Set before anything is saved.
void setRootOverride(const std::optional<QString>& root);

// The application's folder there. It is not created.
std::optional<QString> folder();

// Where a file of this relative path lies: always below the folder, and never hidden.
std::optional<QString> destination(const QString& path);

// Copies a file there, replacing an older one in one step. Throws AccountError when there is no iCloud Drive
// or no access to it.
void save(const QString& file, const QString& path);

}  // namespace ICloudDrive
