#pragma once

#include <QString>

namespace Trash {

// Moves a file or folder to the trash of the drive that it lies on, where the desktop shows it and can
// restore it. Nothing is ever copied to another drive or deleted instead. Throws TMError::io: the item is
// then where it was.
void move(const QString& path);

}  // namespace Trash
