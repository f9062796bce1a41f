#pragma once

#include <QString>

#include "Files/RawIO.h"

// Only one process may own the support folder: two would write over each other's stores. Held while the
// object lives; the system releases it when the process dies.
class SupportLock {
public:
    // False when another process holds the folder. Throws a TMError when the folder can't be used at all.
    bool take(const QString& folder);
    void release() { file = RawIO::File(); }

private:
    RawIO::File file;
};
