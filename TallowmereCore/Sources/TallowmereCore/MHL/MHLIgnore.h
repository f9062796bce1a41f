#pragma once

#include <QStringList>

// The ignore patterns of hash lists: shell wildcards without any flags, matched byte by byte in every
// language of the system. A pattern matches a path as a whole or any name in it.
namespace MHLIgnore {

bool matches(const QString& pattern, const QString& path);
bool matchesAny(const QStringList& patterns, const QString& path);

// The pattern that matches exactly this name.
QString literal(const QString& name);

}  // namespace MHLIgnore
