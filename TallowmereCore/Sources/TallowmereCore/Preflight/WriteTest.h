#pragma once

#include <QString>
#include <optional>

// Writes a small file into a folder of a drive and reads it back. The folder is made when it is missing, but
// only on the drive: while that is not mounted, its path belongs to the system disk, and a link on the drive
// may lead anywhere.
//
// Gives nothing when all is well, else what went wrong. A drive that does not answer costs a minute.
std::optional<QString> writeTest(const QString& folder, const QString& mountPath);
