#pragma once

#include <QStringList>

// What VolumeInfo::physicalIdentity says about drives. A volume that lies on several drives names them all.
namespace PhysicalIdentity {

QStringList drives(const QString& identity);

// Whether one broken drive can take both volumes.
bool shareADrive(const QString& a, const QString& b);

// How many of these volumes have a drive of their own.
qsizetype separateDrives(const QStringList& identities);

}  // namespace PhysicalIdentity
