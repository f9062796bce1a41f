#pragma once

#include "Scan/ScanResult.h"

// When the files of a recorded listing were last changed. A history holds millions of them, so a record keeps
// them as one short text beside the sizes, in the order of their names.
namespace FileDates {

QString pack(const QMap<QString, qint64>& dates);  // seconds since 1970 by relative path
// In the order of the names. Empty when the dates of so many files are not known.
QList<qint64> unpack(const std::optional<QString>& packed, qsizetype files);

// Whether two dates of a file, so many seconds apart, can be one and the same: FAT and exFAT keep the local
// time, in steps of two seconds.
bool isZoneShift(qint64 seconds);

QMap<QString, qint64> of(const ScanResult& scan);
QMap<QString, qint64> of(const QMap<QString, quint64>& files, const std::optional<QString>& packed);

}  // namespace FileDates
