#pragma once

#include <QMap>

#include "Scan/ScannedFile.h"

// What a walk over a folder found. Paths are relative to the root.
struct ScanResult {
    QString root;
    QList<ScannedFile> files;
    QList<QString> directories;
    QList<QString> skipped;     // left aside by name or by type
    QList<QString> symlinks;    // never followed
    QList<QString> unreadable;  // "." stands for the root itself

    quint64 totalBytes() const {
        quint64 sum = 0;
        for (const ScannedFile& file : files) sum += file.size;
        return sum;
    }
    QMap<QString, quint64> sizes() const {  // by relative path
        QMap<QString, quint64> sizes;
        for (const ScannedFile& file : files) sizes[file.relativePath] = file.size;
        return sizes;
    }

    JSON_FIELDS(ScanResult, root, files, directories, skipped, symlinks, unreadable)
    bool operator==(const ScanResult&) const = default;
};
