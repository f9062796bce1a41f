#pragma once

#include "Model/DriveList.h"

class AppSettings;
class Notifier;

// Looks after the backup drives: reminds of those that were not read again for long, and reads one again
// while nobody uses the computer.
class Maintenance : public Observable {
public:
    Maintenance(AutomationController& controller, DriveList& drives, const AppSettings& settings,
                Notifier& notifier);

    const QList<LText>& reminders() const { return reminders_; }
    // The drive that is being read again now.
    const std::optional<QString>& idleCheckRunning() const { return idleCheckRunning_; }

    void maintenance();  // every ten minutes

private:
    AutomationController& controller;
    DriveList& drives;
    const AppSettings& settings;
    Notifier& notifier;
    QList<LText> reminders_;
    std::optional<QString> idleCheckRunning_;
};
