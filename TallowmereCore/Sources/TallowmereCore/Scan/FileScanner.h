#pragma once

#include <QSet>
#include <functional>

#include "Scan/ScanResult.h"

// Lists a card, or a folder that is checked later.
struct FileScanner {
    QSet<QString> excludedDirectoryNames{u"ascmhl"_s};  // neither listed nor entered
    QSet<QString> extraIgnoredNames;                    // treated like system names

    // Never throws: whatever cannot be read is in `unreadable`, and callers have to look at it. A folder that
    // cannot be opened at all gives an empty list and ".".
    // `onEntry` is called at every entry: a sign of life while a large card is listed.
    ScanResult scan(const QString& folder, const std::function<void()>& onEntry = nullptr) const;

    static const QSet<QString>& systemNames();
    // Names that operating systems and this application leave behind, never footage.
    static bool isSystemName(const QString& name);
};
