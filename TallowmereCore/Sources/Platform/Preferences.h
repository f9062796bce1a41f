#pragma once

#include <QStringList>
#include <functional>
#include <optional>

// The user's preferences, by dotted keys such as "app.language". Any thread may read and write them. Readers
// never wait for the disk and see a new value at once; a value of another type counts as absent.
namespace Preferences {

std::optional<QString> string(const QString& key);
std::optional<QStringList> strings(const QString& key);
std::optional<bool> boolean(const QString& key);
std::optional<qint64> integer(const QString& key);

// The file is written on a thread of its own; what could not be written is tried again.
void set(const QString& key, const QString& value);
void set(const QString& key, const char* value) = delete;  // would become a bool
void set(const QString& key, const QStringList& value);
void set(const QString& key, bool value);
void set(const QString& key, qint64 value);
void remove(const QString& key);

void flush();  // waits until every change is written or has failed

// Called with the file's path after each attempt to write it, on the thread that writes. SaveProblems
// listens.
void setObserver(std::function<void(const QString& path, bool saved)> observer);

}  // namespace Preferences
