#pragma once

#include "MediaFile.h"

// How many bytes of the content lie beyond the end of the file, by what its own headers and index say. 0 when
// nothing is missing or nothing was promised.
int64_t missingBytes(MediaFile& file);
