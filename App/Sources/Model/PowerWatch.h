#pragma once

#include "Support/Observable.h"
#include "Volumes/SleepAssertion.h"
#include "Volumes/SystemPowerSource.h"

class Notifier;

// Keeps the computer awake while something runs, and warns when that happens on battery.
class PowerWatch : public Observable {
public:
    explicit PowerWatch(Notifier& notifier, const SystemPowerSource& source = SystemPowerSource());

    const std::optional<QString>& batteryWarning() const { return batteryWarning_; }

    void updatePower(bool workRuns);  // every three seconds
    // While a copy runs, the desktop asks before it ends the session.
    void holdSession(bool copyRuns);

private:
    void warn(int percent);
    void setWarning(const std::optional<QString>& text);

    Notifier& notifier;
    const SystemPowerSource source;
    SleepAssertion sleepAssertion;
    SleepAssertion sessionHold{Power::keepSession};
    int powerTick = 0;
    std::optional<int> batteryWarnedAt;  // 100, 20 or 10 percent; none since the computer was last plugged in
    std::optional<QString> batteryWarning_;
};
