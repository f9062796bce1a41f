#pragma once

#include <QStringList>
#include <optional>

// What VolumeInfo::physicalIdentity says about drives. A volume that lies on several drives names them all.
//
// A drive is known by the id of its partition table, which is another one after it was erased. Without a
// table, the volume's UUID has its place. The serial number stays, but may be that of a dock with whatever
// disk is in it, and cheap drives share one. So an equal number makes two drives one only until they are
// proved to be two.
namespace PhysicalIdentity {

QString ofDisk(const QString& id, const std::optional<QString>& serial);

QStringList drives(const QString& identity);

// Learns of serial numbers that say nothing: see HistoryData::sharedSerials.
void noteShared(const QList<QString>& serials);

// Whether one broken drive can take both volumes. In doubt it can.
bool shareADrive(const QString& a, const QString& b);

// How many of these volumes have a drive of their own.
qsizetype separateDrives(const QStringList& identities);

// The serial number for which alone two drives count as one.
std::optional<QString> doubtfulSerial(const QString& a, const QString& b);

// Nothing when it can't be told. What stands in the place of a table's id is no id when it is the volume's.
std::optional<bool> haveSameTable(const QString& a, const QString& b, const QString& volumeUUID);
std::optional<bool> haveSameSerial(const QString& a, const QString& b);

}  // namespace PhysicalIdentity
