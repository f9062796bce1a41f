#pragma once

#include <QtGlobal>

namespace DeviceTest {

// How a device is attached, as the test of readers and drives shows it.
struct USBLink {
    qint64 megabits = 0;  // per second
    bool supportsUSB3 = false;

    bool operator==(const USBLink&) const = default;
};

}  // namespace DeviceTest
