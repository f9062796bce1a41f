/*
 * The distribution can be passed in to build the page for another one.
 */
#pragma once

#include "Account/Distribution.h"
#include "Model/AppModel.h"
#include "Settings/SettingsPage.h"

class AutomationSettings : public SettingsPage {
    Q_OBJECT
public:
    explicit AutomationSettings(AppModel& model, Distribution distribution = currentDistribution());
};
