#pragma once

#include <QString>

// The folder that belongs to this test process. Images, temporary folders and mount points of a test lie
// below it or carry its name, so that parallel tests never meet, and the next test process removes what a
// dead one left.
namespace TestFolder {

QString path();

// A new path below the folder, such as "…/drive-3"; nothing is created there.
QString unused(const QString& prefix);

// Unmounts, detaches and deletes everything that the process has made. Main calls it last.
void remove();

}  // namespace TestFolder
