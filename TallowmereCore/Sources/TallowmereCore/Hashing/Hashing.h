#pragma once

#include "Hashing/HashAlgorithm.h"

namespace Hashing {

QString hex(const QByteArray& bytes);  // lower case
// Skips whatever is no hexadecimal digit, and a last digit without a partner. Never fails.
QByteArray hexToBytes(const QString& text);
// The raw bytes behind a checksum text.
QByteArray digestBytes(const QString& value, HashAlgorithm algorithm);
QString hash(const QByteArray& data, HashAlgorithm algorithm);

}  // namespace Hashing

namespace SHA256 {

QString hex(const QByteArray& data);
QString ofFile(const QString& path);  // throws TMError::io

}  // namespace SHA256
