#pragma once

#include "Scan/ScanResult.h"

// Which recorder wrote a sound card.
namespace SoundDevice {

// Asks the header of the card's first WAV file.
std::optional<QString> read(const QString& root, const ScanResult& scan);

// "Mixer 8" for "Mixer 8 A1B2C3D4".
QString stripSerial(const QString& name);

}  // namespace SoundDevice
