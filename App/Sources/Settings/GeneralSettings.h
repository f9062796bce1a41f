/*
 * A page filled by its constructor, with no further methods.
 */
#pragma once

#include "Model/AppModel.h"
#include "Settings/SettingsPage.h"

class GeneralSettings : public SettingsPage {
    Q_OBJECT
public:
    explicit GeneralSettings(AppModel& model);
};
