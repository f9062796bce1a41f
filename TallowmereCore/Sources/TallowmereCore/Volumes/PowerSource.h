#pragma once

// Where the computer draws its power from. SystemPowerSource asks the system; tests bring their own.
class PowerSource {
public:
    virtual ~PowerSource() = default;
    virtual bool isOnBattery() const = 0;
};
