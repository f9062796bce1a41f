#pragma once

#include "Support/Date.h"
#include "Support/Record.h"

// One file of a card.
struct ScannedFile {
    QString relativePath;  // "/"-separated, below the scanned root
    quint64 size = 0;
    Date modificationDate;
    std::optional<Date> creationDate;
    quint64 inode = 0;

    JSON_FIELDS(ScannedFile, relativePath, size, modificationDate, creationDate, inode)
    bool operator==(const ScannedFile&) const = default;
};
