#pragma once

#include "Settings/SettingsView.h"

class AppModel;

// The table of the tabs in the settings window: whoever writes one adds its line there.
QList<SettingsTab> settingsTabs(AppModel& model);
constexpr int accountTab = 7;  // the place of one that opens by itself
