#pragma once

#include <functional>
#include <span>

#include "Metadata/MediaFacts.h"

// The program that opens outside media files for us, one process for each request, ended when its time is up.
// Nothing in such a file can harm this process or make it wait for ever.
namespace MediaHelper {

// Gets the samples of one sound channel; false when no more are wanted.
using SoundReader = std::function<bool(std::span<const float> samples, double sampleRate)>;

// What the file's headers tell; no value when it is no media file. Then the first seconds of its sound
// channels, track after track.
std::optional<MediaFacts> facts(const QString& file, double soundSeconds = 0,
                                const SoundReader& reader = nullptr);

// The same facts, and what only the first pictures tell.
std::optional<MediaFacts> details(const QString& file);

}  // namespace MediaHelper
