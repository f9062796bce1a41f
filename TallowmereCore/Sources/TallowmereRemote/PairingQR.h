#pragma once

#include <QImage>
#include <QUrl>

// The code that a phone scans to be paired.
namespace PairingQR {

// Black on white with a white border, which phones need on a dark window. At most `size` wide, in whole
// pixels for each module, but never too small to hold the code. An image that was made before comes from
// memory. None when the address is too long.
QImage image(const QUrl& url, double size);

}  // namespace PairingQR
