/*
 * Builds the tabs of the settings window, each with a title in two languages, a symbol and a
 * function that creates its view on demand. The functions hold the model by reference, so it must
 * outlive the list. The order matters: `accountTab` is a plain index, and counted from zero the
 * account stands at 7. A tab inserted before it shifts that place, and the constant has to follow.
 */
#include "Shell/SettingsTabs.h"

#include "Phones/LiveRemoteSettings.h"
#include "Settings/AccountSettings.h"
#include "Settings/AdvancedSettings.h"
#include "Settings/AutomationSettings.h"
#include "Settings/CopySettings.h"
#include "Settings/GeneralSettings.h"
#include "Settings/NotificationSettings.h"
#include "Settings/ReportSettings.h"

QList<SettingsTab> settingsTabs(AppModel& model) {
    return {
        {text(u"Allgemein"_s, u"General"_s), Symbol::settings,
         [&model] { return new GeneralSettings(model); }},
        {text(u"Automatik"_s, u"Automation"_s), Symbol::automation,
         [&model] { return new AutomationSettings(model); }},
        {text(u"Kopieren"_s, u"Copying"_s), Symbol::copies, [&model] { return new CopySettings(model); }},
        {text(u"Mitteilungen"_s, u"Notifications"_s), Symbol::reminder,
         [&model] { return new NotificationSettings(model); }},
        {text(u"Bericht"_s, u"Report"_s), Symbol::report, [&model] { return new ReportSettings(model); }},
        {text(u"Erweitert"_s, u"Advanced"_s), Symbol::tools,
         [&model] { return new AdvancedSettings(model); }},
        {text(u"Handy"_s, u"Phone"_s), Symbol::phone,
         [&model] { return new LiveRemoteSettings(model.remote); }},
        {text(u"Konto"_s, u"Account"_s), Symbol::person, [&model] { return AccountSettings::live(model); }},
    };
}
