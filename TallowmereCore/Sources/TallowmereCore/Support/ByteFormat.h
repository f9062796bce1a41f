#pragma once

#include <QString>

// Amounts of data and speeds, as people read them: "1.5 GB", "240 MB/s". Units are multiples of 1000, numbers
// follow the user's locale.
namespace ByteFormat {

QString string(quint64 bytes);
QString speed(double bytesPerSecond);

}  // namespace ByteFormat
