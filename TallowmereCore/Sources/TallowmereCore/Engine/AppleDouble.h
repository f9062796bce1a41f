#pragma once

#include <QStringList>
#include <functional>

// A Mac keeps a file's extended attributes on exFAT, FAT and the like in a companion file: "._clip.mov"
// beside "clip.mov". This removes the companions that say nothing but where the file came from.
//
// Volumes that hold the attributes themselves (APFS, HFS) are left alone. Nothing here fails: what cannot be
// read or removed stays.
namespace AppleDouble {

// Cleans the folders with everything below them, and the companions of the folders above. `onEntry` is called
// at every entry: a sign of life.
void tidy(const QStringList& folders, const std::function<void()>& onEntry = nullptr);

// These give the number of removed files.
int sweep(const QString& folder, bool recursive, const std::function<void()>& onEntry = nullptr);
int sweepAncestors(const QString& path);  // of the path itself and each folder above, up to the mount point

bool needsSweep(const QString& path);
bool isProvenanceOnly(const QString& companion);
bool finderInfoIsEmpty(const QByteArray& companion);

}  // namespace AppleDouble
