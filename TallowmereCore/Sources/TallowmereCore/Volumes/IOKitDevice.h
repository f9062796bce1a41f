#pragma once

#include <QString>
#include <optional>

#include "Volumes/USBLink.h"

// The USB device behind a disk.
namespace IOKitDevice {

struct Description {
    QString vendor;  // the maker's and the product's name
    std::optional<QString> serial;

    bool operator==(const Description&) const = default;
};

std::optional<Description> usbDescription(const QString& bsdName);
std::optional<DeviceTest::USBLink> usbLink(const QString& bsdName);

}  // namespace IOKitDevice
