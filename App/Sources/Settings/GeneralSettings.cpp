/*
 * Fills the page for starting at login, language, appearance and the user's name. The values are
 * bound to the login item and the application's settings, so the page holds none of them. Whether
 * the login switch can be used at all may change, so this is handled by a function passed to
 * follow().
 */
#include "Settings/GeneralSettings.h"

#include "Design/Help.h"
#include "Design/Switch.h"

GeneralSettings::GeneralSettings(AppModel& model) : SettingsPage(model) {
    LoginItem& login = model.login;
    // Comes before the switch is made, so that it starts from a freshly read state.
    login.refresh();
    addSection();
    Switch* atLogin = addSwitch(ui(u"Beim Anmelden starten"_s, u"Launch at login"_s),
                                settingOf(login, &LoginItem::isOn, &LoginItem::setOn));
    // The pointer is captured by value because the local variable ends with the constructor, while
    // login refers to a member of the model. The help text explains why the switch is disabled and
    // is cleared when it works.
    follow([atLogin, &login] {
        atLogin->setEnabled(login.isPossible());
        setHelp(atLogin, login.isPossible() ? QString()
                                            : ui(u"Geht nur mit dem installierten Programm."_s,
                                                 u"Only the installed program can do this."_s));
    });
    addCaption(ui(
        u"Empfohlen: So verpasst Vasterline keine Karte. Wurde eine Karte eingesteckt, während die App nicht lief, meldet sie das beim Start."_s,
        u"Recommended, so Vasterline never misses a card. If a card was inserted while the app was not running, it tells you at launch."_s));

    addSection();
    addChoice<ReportLanguage>(ui(u"Sprache der Oberfläche"_s, u"Interface language"_s), languages(),
                              settingOf(model.settings, &AppSettings::language, &AppSettings::setLanguage));
    addChoice<Appearance>(ui(u"Erscheinungsbild"_s, u"Appearance"_s),
                          {{Appearance::dark, ui(u"Dunkel"_s, u"Dark"_s)},
                           {Appearance::light, ui(u"Hell"_s, u"Light"_s)},
                           {Appearance::system, ui(u"Wie System"_s, u"System"_s)}},
                          settingOf(model.settings, &AppSettings::appearance, &AppSettings::setAppearance));

    addSection();
    addField(ui(u"Dein Name (für Bestätigungen im Bericht)"_s,
                u"Your name (for acknowledgements in the report)"_s),
             settingOf(model.settings, &AppSettings::userName, &AppSettings::setUserName));
}
