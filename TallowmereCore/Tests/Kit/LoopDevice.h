#pragma once

#include <QStringList>

// Disk images as disks. A disk is named by its path, such as "/dev/loop3".
namespace LoopDevice {

// Connects an image and its partitions, or throws std::runtime_error. With `direct`, transfers go past the
// cache of the image's file system.
QString attach(const QString& image, bool direct = false);

// Makes every transfer to the disk's partitions fail, as if it had been pulled out. Throws std::runtime_error
// when it can't.
void cutOff(const QString& disk);

// Limits the speed of each direction until the image is disconnected; 0 ends the limit. False where the
// kernel can't.
bool limitSpeed(const QString& disk, qint64 bytesPerSecond);

// Unmounts whatever the disk holds, even when it is in use, and disconnects the image as soon as nothing uses
// it.
void detach(const QString& disk);

// The names of this process's disks, such as "loop3", whose images lie in the TestFolder. Any thread may ask.
QStringList attached();

// Disconnects all disks whose images lie below a folder.
void detachAll(const QString& folder);

}  // namespace LoopDevice
