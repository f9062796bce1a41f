#pragma once

#include "Files/HeldFolder.h"

// Files and folders that a healthy drive cannot take: something else lies in the way of a folder, or the file
// system cannot store the name.
namespace Obstacle {

// Why a file or folder could not be made, in plain words. Anything else is about the drive: then it is the
// error itself.
TMError explained(const TMError& error, const HeldFolder& drive, const QString& path);

}  // namespace Obstacle
