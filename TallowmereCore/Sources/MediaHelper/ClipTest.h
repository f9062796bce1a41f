#pragma once

#include <nlohmann/json.hpp>

#include "Pictures.h"
#include "Sound.h"

// What can be found wrong with a clip; the core's MediaTest explains the fields. `pictures` are those of the
// first picture track, if there is one.
nlohmann::json testClip(MediaFile& file, Pictures* pictures, bool wholeStream,
                        const std::vector<TrackSound>& sound);

// How much of the sound it takes.
constexpr double testedSeconds = 2;
