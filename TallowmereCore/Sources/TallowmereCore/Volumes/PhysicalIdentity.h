#pragma once

#include <QStringList>

// What VolumeInfo::physicalIdentity says about drives. A volume that lies on several drives names them all. A
// drive is known by its id, which is another one after it was erased, and by its serial number, if it has one
// of its own.
namespace PhysicalIdentity {

QString ofDisk(const QString& id, const std::optional<QString>& serial);

QStringList drives(const QString& identity);

// Whether one broken drive can take both volumes.
bool shareADrive(const QString& a, const QString& b);

// How many of these volumes have a drive of their own.
qsizetype separateDrives(const QStringList& identities);

}  // namespace PhysicalIdentity
