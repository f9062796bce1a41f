#pragma once

#include <QString>

namespace DeviceTest {

// How a device is attached, as the test of readers and drives shows it.
struct USBLink {
    qint64 megabits = 0;  // per second
    bool supportsUSB3 = false;

    bool isUSB2() const { return megabits <= 480; }
    QString label() const {
        return megabits >= 1000 ? u"USB %1 Gbit/s"_s.arg(megabits / 1000) : u"USB %1 Mbit/s"_s.arg(megabits);
    }

    bool operator==(const USBLink&) const = default;
};

}  // namespace DeviceTest
