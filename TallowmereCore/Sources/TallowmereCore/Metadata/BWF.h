#pragma once

#include "Metadata/BWFInfo.h"

// Broadcast WAV files: RIFF, and RF64 or BW64 for more than 4 GB.
namespace BWF {

// Reads the chunks around the sound, never the sound. No value when the file is no such file; what is damaged
// further in is absent.
std::optional<BWFInfo> read(const QString& path);

}  // namespace BWF
