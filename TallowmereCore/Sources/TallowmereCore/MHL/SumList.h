#pragma once

#include <QByteArray>
#include <QMap>

// The plain text list that b3sum and its like write and check: a line for each file with its checksum, two
// blanks and its path.
namespace SumList {

using Sums = QMap<QByteArray, QByteArray>;  // checksums by path, in the byte order of the paths

// Lines of any other form are left out.
Sums parse(const QByteArray& text);
QByteArray text(const Sums& sums);

}  // namespace SumList
