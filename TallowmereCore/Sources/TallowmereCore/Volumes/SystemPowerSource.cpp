#include "Volumes/SystemPowerSource.h"

#include "Platform/Power.h"

bool SystemPowerSource::isOnBattery() const {
    bool battery = false;
    for (const PowerSupply& supply : Power::supplies(root)) {
        if (!supply.givesPower) continue;
        // A weak plug may leave some of the work to the battery, but the battery does not run out soon.
        if (!supply.isBattery) return false;
        battery = true;
    }
    return battery;
}

std::optional<int> SystemPowerSource::batteryPercent() const {
    for (const PowerSupply& supply : Power::supplies(root))
        if (supply.isBattery && supply.percent) return supply.percent;
    return std::nullopt;
}
