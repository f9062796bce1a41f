#pragma once

#include <QByteArray>
#include <QString>

// Reads a whole small file from outside: a regular file of at most `limit` bytes, links not followed. Throws
// TMError::io (EFBIG for a larger one).
QByteArray readFile(const QString& path, qint64 limit);

// Opens a file from outside for reading, on the same terms. The descriptor belongs to the caller.
int openRegularFile(const QString& path);
