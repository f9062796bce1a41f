#pragma once

#include "Support/Record.h"

// How a project's new backup drives are formatted and named.
struct DriveFormat {
    enum class FileSystem { exfat, apfs, hfs };

    FileSystem fileSystem = FileSystem::exfat;
    QString namePattern = u"{project}_{copy}"_s;

    // The volume name of the project's drive with this running number.
    QString name(const QString& project, qint64 number) const;

    JSON_FIELDS(DriveFormat, fileSystem, namePattern)
    bool operator==(const DriveFormat&) const = default;
};

RAW_VALUES(DriveFormat::FileSystem, exfat, apfs, hfs)

QString label(DriveFormat::FileSystem fileSystem);     // shown to the user
QString diskutil(DriveFormat::FileSystem fileSystem);  // what the disk utility calls it
