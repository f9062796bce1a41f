#pragma once

#include "Scan/ScanResult.h"

// The identity of a card: it changes with the volume and with every path, size or modification second.
namespace Fingerprint {

QString compute(const ScanResult& scan, const std::optional<QString>& volumeUUID);

}  // namespace Fingerprint
