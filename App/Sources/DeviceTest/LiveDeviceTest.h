#pragma once

#include "DeviceTest/DeviceTestPanel.h"

class AppModel;

// From now on the panel follows the application's device test, and steers it. On the Today page it only shows
// when it can be of use.
void join(DeviceTestPanel& panel, AppModel& model, bool onToday);
