#pragma once

#include "Support/Observable.h"
#include "Volumes/SleepAssertion.h"

class Notifier;

// Keeps the computer awake while something runs, and warns when that happens on battery.
class PowerWatch : public Observable {
public:
    explicit PowerWatch(Notifier& notifier);

    const std::optional<QString>& batteryWarning() const { return batteryWarning_; }

    void updatePower(bool workRuns);  // every three seconds

private:
    void warn(int percent);

    Notifier& notifier;
    SleepAssertion sleepAssertion;
    int powerTick = 0;
    std::optional<int> batteryWarnedAt;
    std::optional<QString> batteryWarning_;
};
