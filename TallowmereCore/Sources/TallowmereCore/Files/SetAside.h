#pragma once

#include <QString>

// What something newer has replaced in a roll folder is kept in its folder "ascmhl", which no tool takes for
// footage. It must not be taken for a hash list either: other tools read every file there that ends in
// ".mhl", whatever the chain file says.
namespace SetAside {

extern const QString folder;  // "ascmhl/older", for the older versions of files

// Where the older version of a file goes, relative to the roll folder. Each version has a place of its own.
QString placeOf(const QString& path, const QString& checksum);

// The name under which a hash list stays in its folder when it no longer counts.
QString nameOf(const QString& hashList);
bool isName(const QString& name);

}  // namespace SetAside
