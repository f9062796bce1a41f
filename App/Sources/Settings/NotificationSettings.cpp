/*
 * Fills a settings page with switches for sounds and spoken announcements, each tied by
 * settingOf() to a getter and a setter of AppSettings.
 */
#include "Settings/NotificationSettings.h"

#include "Model/Tones.h"

NotificationSettings::NotificationSettings(AppModel& model) : SettingsPage(model) {
    addSection();
    addSwitch(ui(u"Töne"_s, u"Sounds"_s),
              settingOf(model.settings, &AppSettings::soundOn, &AppSettings::setSoundOn));
    addSwitch(ui(u"Ansagen („A 003 ist sicher“)"_s, u"Spoken announcements (“A 003 is safe”)"_s),
              settingOf(model.settings, &AppSettings::speechOn, &AppSettings::setSpeechOn));
    addCaption(ui(u"Bei einem Fehler wiederholt sich der Ton nach einer Minute, bis du in die App schaust."_s,
                  u"On an error the tone repeats after a minute until you look at the app."_s));
    // Plays the tone directly; the switch above is not looked at here.
    addButton(ui(u"Ton testen"_s, u"Test sound"_s), [] { Tones::play(Tones::Kind::safe); });
}
