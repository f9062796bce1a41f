#pragma once

#include <QHash>
#include <QStringList>

// Names for the files that are made of a card's clips, such as their pictures and proxies, which lie in one
// folder.
namespace ClipFileNames {

// By the clips' paths, without an extension. Clips of one name lie in several folders of a card when its
// camera began again at 0001: the first keeps it, and the others get a number.
QHash<QString, QString> of(QStringList clips);

// Next to nothing is made of sound, or of pictures that cannot be decoded: these leave the name to others.
bool leavesName(const QString& clip);

}  // namespace ClipFileNames
