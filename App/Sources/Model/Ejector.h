#pragma once

#include "Model/AppMessage.h"
#include "Model/DeviceTestModel.h"
#include "Model/DriveList.h"

// Ejects cards and drives, unless somebody needs them.
class Ejector : public Observable {
public:
    Ejector(AutomationController& controller, DriveList& drives, AppMessage& message,
            const DeviceTestModel& deviceTest);

    const QSet<QString>& ejecting() const { return ejecting_; }  // mount paths
    // Why it can't be ejected now, for people; none when it can.
    std::optional<QString> ejectBlocker(const VolumeInfo& volume) const;
    // Ejects it, or says why not in the application's message.
    void requestEject(const VolumeInfo& volume);
    // For whoever has asked for the blocker. Tells the reason, in the words of the system, when it stays
    // after so many tries.
    using Done = std::function<void(const std::optional<QString>& failure)>;
    void eject(const VolumeInfo& volume, int tries, Done done);

private:
    // A drive is ejected as a whole: the volume, and the others that lie on the same drive.
    QList<VolumeInfo> leavingWith(const VolumeInfo& volume) const;
    std::optional<QString> useOf(const VolumeInfo& volume) const;  // by a copy or a test, for people
    void waitAgain(const CardItemPtr& card);
    bool isDestination(const VolumeInfo& volume) const;  // of the active project

    AutomationController& controller;
    DriveList& drives;
    AppMessage& message;
    const DeviceTestModel& deviceTest;
    QSet<QString> ejecting_;
};
