#pragma once

#include "Model/DriveList.h"

class AppSettings;
class BackgroundWork;
class Notifier;

// Looks after the backup drives: reminds of those that were not read again for long and of cards that still
// lack their second copy, and reads a drive again while nobody uses the computer.
class Maintenance : public Observable {
public:
    Maintenance(AutomationController& controller, DriveList& drives, const AppSettings& settings,
                BackgroundWork& backgroundWork, Notifier& notifier);

    const QList<LText>& reminders() const { return drivesDue; }
    // One line for all cards of earlier days that are not backed up twice and need no card for it.
    std::optional<LText> openCards() const;
    // The drive that is being read again now.
    const std::optional<QString>& idleCheckRunning() const { return idleCheckRunning_; }

    void maintenance();                         // every ten minutes
    void stopIdleCheck() { cancel->cancel(); }  // somebody wants to read the drives now

    // The drive that needs it most of those that are connected: first one with a copy that is known to be
    // damaged, which only this repairs.
    std::optional<ProjectDestination> driveToCheck(const Project& project) const;

private:
    bool isIdle() const;
    bool isCardThere() const;  // that is not done with
    void remind(const QList<ProjectDestination>& due);
    void check(const ProjectDestination& drive);

    AutomationController& controller;
    DriveList& drives;
    const AppSettings& settings;
    BackgroundWork& backgroundWork;
    Notifier& notifier;
    QList<LText> drivesDue;  // a sentence for each
    std::optional<QString> idleCheckRunning_;
    std::shared_ptr<CancelToken> cancel = std::make_shared<CancelToken>();
    std::shared_ptr<void> work;                                  // while it runs
    QMap<QString, std::chrono::steady_clock::time_point> tried;  // by UUID: each drive once a day at most
};
