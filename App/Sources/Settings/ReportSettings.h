/*
 * Declares a settings page that its constructor fills from the model.
 */
#pragma once

#include "Model/AppModel.h"
#include "Settings/SettingsPage.h"

class ReportSettings : public SettingsPage {
    Q_OBJECT
public:
    explicit ReportSettings(AppModel& model);
};
