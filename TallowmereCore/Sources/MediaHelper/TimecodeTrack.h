#pragma once

#include <nlohmann/json.hpp>
#include <optional>

#include "MediaFile.h"

bool isTimecodeTrack(const AVStream& stream);

// The first frame number of a QuickTime timecode track and how it counts; none when it cannot be read.
std::optional<nlohmann::json> readTimecodeTrack(MediaFile& file, const AVStream& stream);
