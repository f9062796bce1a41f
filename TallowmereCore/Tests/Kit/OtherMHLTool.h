#pragma once

#include <QStringList>

// Checks a folder against its "ascmhl" folder as other tools do, with none of our own code for hash lists.
//
// They read every ".mhl" there in the order of its number, whatever the chain file says, and compare each
// file with the first checksum that is called "original". A folder below that has lists of its own is checked
// by them, and the lists of the folder above name the first one.
namespace OtherMHLTool {

// What is wrong, each with a path: "differs A.XML", "missing …", "unknown …", "no such list …". Empty when
// the folder verifies.
QStringList problems(const QString& root);

// Seals a folder such as a whole day: writes a list that refers to the lists of all folders below.
void seal(const QString& root);

}  // namespace OtherMHLTool
