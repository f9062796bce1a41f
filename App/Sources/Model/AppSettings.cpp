/*
 * Reads and writes what the user has set, and passes it on to those who work by it. Most setters
 * go through store, which saves the preference and emits changed(), and then tell the controller
 * or the interface. The settings for all projects take another way, through the
 * GlobalSettingsStore. The constructor hands the stored values to the controller, so that it
 * starts with them.
 */
#include "Model/AppSettings.h"

#include "Automation/DiskWatcher.h"
#include "Automation/TestProfile.h"
#include "Design/Look.h"
#include "Files/JSONStore.h"
#include "Platform/Host.h"
#include "Platform/Preferences.h"

AppSettings::AppSettings(std::shared_ptr<GlobalSettingsStore> store, AutomationController& controller)
    : globalStore(std::move(store)), controller(controller) {
    // Calls the controller and not the setters of this class, so nothing is stored again and no
    // changed() goes out during construction.
    controller.setCountdownSeconds(countdownSeconds());
    controller.setAutomationOn(automationOn() && !controller.blockedByDataLoss());
    mountCards();
}

// Tests bring cards that are disk images.
void AppSettings::mountCards() {
    controller.watcher().setEnabledReadOnlyMount(readOnlyMount() && !TestProfile::isOn());
}

template <class Preference, class Value>
void AppSettings::store(const Preference& preference, const Value& value) {
    // changed() goes out before the caller has passed the value on. A listener that runs directly
    // finds the new preference, but perhaps still the old state in the controller.
    preference.set(value);
    emit changed();
}

GlobalSettings AppSettings::global() const {
    return globalStore->settings();
}

void AppSettings::setGlobal(const GlobalSettings& settings) {
    // Here the controller comes first, so listeners of changed() find it and the store up to date.
    controller.setGlobal(settings);
    globalStore->set(settings);
    emit changed();
}

bool AppSettings::automationOn() const {
    return Preferences::automationOn.value();
}

void AppSettings::setAutomationOn(bool on) {
    store(Preferences::automationOn, on);
    // The wish is stored as given, even while lost data blocks the automation. The controller gets
    // “on” only if the wish is on and nothing blocks it.
    controller.setAutomationOn(on && !controller.blockedByDataLoss());
}

qint64 AppSettings::countdownSeconds() const {
    return Preferences::automationCountdown.value();
}

void AppSettings::setCountdownSeconds(qint64 seconds) {
    store(Preferences::automationCountdown, seconds);
    controller.setCountdownSeconds(seconds);
}

bool AppSettings::readOnlyMount() const {
    return Preferences::automationReadOnlyMount.value();
}

void AppSettings::setReadOnlyMount(bool on) {
    store(Preferences::automationReadOnlyMount, on);
    // mountCards reads the preference again, so it has to be stored by now.
    mountCards();
}

bool AppSettings::idleCheckEnabled() const {
    return Preferences::maintenanceIdleCheck.value();
}

void AppSettings::setIdleCheckEnabled(bool on) {
    store(Preferences::maintenanceIdleCheck, on);
}

QString AppSettings::userName() const {
    // The name from the system steps in only while none is stored, and is not stored itself.
    return Preferences::userName.stored().value_or(Host::fullName());
}

void AppSettings::setUserName(const QString& name) {
    store(Preferences::userName, name);
}

ReportLanguage AppSettings::language() const {
    return uiLanguage();
}

void AppSettings::setLanguage(ReportLanguage language) {
    store(Preferences::appLanguage, rawValue(language));
    // Takes no language as an argument, so the choice has to be stored before this call.
    Look::applyLanguage();
}

Appearance AppSettings::appearance() const {
    return Appearances::preferred();
}

void AppSettings::setAppearance(Appearance appearance) {
    store(Preferences::appAppearance, rawValue(appearance));
    Appearances::choose(appearance);
}

bool AppSettings::soundOn() const {
    return Preferences::notifySound.value();
}

void AppSettings::setSoundOn(bool on) {
    store(Preferences::notifySound, on);
}

bool AppSettings::speechOn() const {
    return Preferences::notifySpeech.value();
}

void AppSettings::setSpeechOn(bool on) {
    store(Preferences::notifySpeech, on);
}
