#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

// C4 ids (SMPTE ST 2114): a SHA-512 digest as "c4" and 88 base-58 characters.
namespace C4 {

QString encode(const QByteArray& digest);
std::optional<QByteArray> decode(const QString& id);  // 64 bytes, or none for anything that is no C4 id
QString id(const QByteArray& data);

}  // namespace C4
