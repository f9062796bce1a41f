/*
 * Tells from the supplies listed under root, asked for anew at each call, whether a battery feeds
 * the computer.
 */
#pragma once

#include <QString>
#include <optional>

#include "Volumes/PowerSource.h"

class SystemPowerSource : public PowerSource {
public:
    explicit SystemPowerSource(QString root = {}) : root(std::move(root)) {}  // see Power::supplies

    bool isOnBattery() const override;
    std::optional<int> batteryPercent() const;  // none without a battery

private:
    const QString root;
};
