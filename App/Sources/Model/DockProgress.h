#pragma once

#include "Model/CardRecords.h"
#include "Platform/Notices.h"

// What the program's symbol in the dock tells: how far the copy is, and how many of today's cards need
// somebody.
class DockProgress {
public:
    DockProgress(const AutomationController& controller, const CardRecords& records);

    void updateDock();  // every three seconds

private:
    const AutomationController& controller;
    const CardRecords& records;
    TrafficLight lastLight = TrafficLight::idle;
    std::optional<Notices::LauncherState> shown;
};
