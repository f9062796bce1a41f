#pragma once

#include <QByteArray>
#include <QString>

// The files that a project names by their paths. Projects travel between computers, so such a path may name
// anything: only a regular file of the right kind and a sensible size is read. Everything else throws.
namespace ProjectFiles {

QByteArray logo(const QString& path);  // a PNG or JPEG image
QByteArray lut(const QString& path);   // the text of a ".cube" look-up table

}  // namespace ProjectFiles
