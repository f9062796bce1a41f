#pragma once

#include <nlohmann/json.hpp>

#include "MediaFile.h"

// What a media file tells about itself and its tracks; the core's MediaFacts explains the fields. In depth:
// also what only its first pictures tell.
nlohmann::json mediaFacts(MediaFile& file, bool inDepth);

bool isVideo(const AVStream& stream);
double frameRate(const AVStream& stream);  // 0 when it is not known
