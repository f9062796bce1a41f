#pragma once

#include <QList>
#include <QString>
#include <chrono>
#include <memory>
#include <optional>

// A battery or a plug.
struct PowerSupply {
    bool isBattery = false;
    bool givesPower = false;  // now
    std::optional<int> percent;
};

namespace Power {

// What feeds the computer itself, not its mouse.
QList<PowerSupply> supplies(const QString& root = {});  // tests bring a folder with a "sys" of their own

// For how long nobody has touched the computer. Zero when the desktop does not tell: then it counts as in
// use. Waits for a service: not for the main thread.
std::chrono::duration<double> untouchedFor();

// Keeps the computer awake until the result is let go; null when the system does not agree. Waits for a
// service: not for the main thread.
std::shared_ptr<void> keepAwake(const QString& reason);

// Tells the desktop that something would be lost by shutting down or logging out now, so that it asks first.
// Holds until the result is let go; null when nobody takes notice. Waits for services: not for the main
// thread.
std::shared_ptr<void> keepSession(const QString& reason);

}  // namespace Power
