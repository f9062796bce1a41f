/*
 * Fills the page for automatic copying: the countdown, read-only mounting and the idle check of
 * drives. Each control gets a way to read its value and a way to store it, so the page keeps no
 * copy. The first switch is the exception to the usual pair: it reads from the queue but writes to
 * the settings.
 */
#include "Settings/AutomationSettings.h"

AutomationSettings::AutomationSettings(AppModel& model, Distribution distribution) : SettingsPage(model) {
    AppSettings& settings = model.settings;
    addSection();
    // What the queue does: lost data keeps it from starting cards, whatever the user has set.
    addSwitch(ui(u"Automatik: erkannte Karten nach dem Countdown kopieren"_s,
                 u"Automation: copy recognized cards after the countdown"_s),
              {[&queue = model.controller] { return queue.automationOn(); },
               [&settings](bool isOn) { settings.setAutomationOn(isOn); }});
    // The range is 3 to 60 seconds. The text is made from the stored value whenever it is asked
    // for, so 10 gives "Countdown: 10 s". Capturing the local reference is fine, as it refers to
    // the settings in the model and not to the constructor's stack.
    addStepper(3, 60, settingOf(settings, &AppSettings::countdownSeconds, &AppSettings::setCountdownSeconds),
               [&settings] { return u"Countdown: %1 s"_s.arg(settings.countdownSeconds()); });

    if (distribution == Distribution::direct) {
        addSection();
        addSwitch(ui(u"Karten nur lesend einhängen"_s, u"Mount cards read-only"_s),
                  settingOf(settings, &AppSettings::readOnlyMount, &AppSettings::setReadOnlyMount));
        addCaption(ui(
            u"Schützt die Karte vor Spotlight, Papierkorb und versehentlichem Löschen. Unbekannte oder große Platten werden nie automatisch kopiert."_s,
            u"Protects the card from Spotlight, Trash and accidental deletion. Unknown or large disks are never copied automatically."_s));
    }

    addSection();
    addSwitch(ui(u"Platten im Leerlauf nachprüfen"_s, u"Re-check drives while idle"_s),
              settingOf(settings, &AppSettings::idleCheckEnabled, &AppSettings::setIdleCheckEnabled));
    // The 10 minutes and 7 days are plain text and not read from a setting, so a change of these
    // times has to be made here in both languages.
    addCaption(ui(
        u"Nach 10 Minuten ohne Eingabe prüft Vasterline eine angeschlossene Platte, die seit 7 Tagen nicht geprüft wurde, und repariert Fehler aus der zweiten Kopie."_s,
        u"After 10 minutes without input, Vasterline checks a connected drive that was not checked for 7 days and repairs errors from the second copy."_s));
}
