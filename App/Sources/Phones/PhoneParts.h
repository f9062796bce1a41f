#pragma once

#include "Model/AppSettings.h"
#include "Model/CardRecords.h"
#include "Model/Maintenance.h"

// The parts of the application that phones have to do with. All of it is for the main thread.
struct PhoneParts {
    AutomationController& controller;
    AppSettings& settings;
    const DriveList& drives;
    const Maintenance& maintenance;
    const CardRecords& records;
};
