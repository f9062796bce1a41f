#pragma once

#include <QString>
#include <optional>

// The user's preferences, by dotted keys such as "app.language". Any thread may read and write them.
namespace Preferences {

std::optional<QString> string(const QString& key);
std::optional<bool> boolean(const QString& key);
std::optional<qint64> integer(const QString& key);

void set(const QString& key, const QString& value);
void set(const QString& key, const char* value) = delete;  // would become a bool
void set(const QString& key, bool value);
void set(const QString& key, qint64 value);
void remove(const QString& key);

}  // namespace Preferences
