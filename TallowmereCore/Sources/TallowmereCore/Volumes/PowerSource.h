#pragma once

// What feeds the computer.
class PowerSource {
public:
    virtual ~PowerSource() = default;
    virtual bool isOnBattery() const = 0;
};
