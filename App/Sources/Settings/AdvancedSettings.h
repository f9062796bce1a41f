/*
 * A page filled by its constructor, with no state of its own.
 */
#pragma once

#include "Model/AppModel.h"
#include "Settings/SettingsPage.h"

class AdvancedSettings : public SettingsPage {
    Q_OBJECT
public:
    explicit AdvancedSettings(AppModel& model);
};
