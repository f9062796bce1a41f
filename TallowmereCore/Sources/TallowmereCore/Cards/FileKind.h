#pragma once

#include "Support/Record.h"

// What a file or folder of a card or drive is to people.
enum class FileKind { folder, video, audio, image, raw, sidecar, other };
RAW_VALUES(FileKind, folder, video, audio, image, raw, sidecar, other)
