#include "Model/AppSettings.h"

#include "Automation/DiskWatcher.h"
#include "Automation/TestProfile.h"
#include "Design/Look.h"
#include "Files/JSONStore.h"
#include "Platform/Host.h"
#include "Platform/Preferences.h"

namespace {

const QString automationKey = u"automation.on"_s;
const QString countdownKey = u"automation.countdown"_s;
const QString readOnlyKey = u"automation.readOnlyMount"_s;
const QString idleCheckKey = u"maintenance.idleCheck"_s;
const QString userKey = u"user.name"_s;
const QString languageKey = u"app.language"_s;
const QString appearanceKey = u"app.appearance"_s;
const QString soundKey = u"notify.sound"_s;
const QString speechKey = u"notify.speech"_s;

}  // namespace

AppSettings::AppSettings(std::shared_ptr<GlobalSettingsStore> store, AutomationController& controller)
    : globalStore(std::move(store)), controller(controller) {
    controller.setCountdownSeconds(countdownSeconds());
    controller.setAutomationOn(automationOn() && !JSONStore::essentialDataLost());
    mountCards();
}

// Tests bring cards that are disk images.
void AppSettings::mountCards() {
    controller.watcher().setEnabledReadOnlyMount(readOnlyMount() && !TestProfile::isOn());
}

template <class Value>
void AppSettings::store(const QString& key, const Value& value) {
    Preferences::set(key, value);
    emit changed();
}

GlobalSettings AppSettings::global() const {
    return globalStore->settings();
}

void AppSettings::setGlobal(const GlobalSettings& settings) {
    controller.setGlobal(settings);
    globalStore->set(settings);
    emit changed();
}

bool AppSettings::automationOn() const {
    return Preferences::boolean(automationKey).value_or(true);
}

void AppSettings::setAutomationOn(bool on) {
    store(automationKey, on);
    controller.setAutomationOn(on && !controller.blockedByDataLoss());
}

qint64 AppSettings::countdownSeconds() const {
    return Preferences::integer(countdownKey).value_or(10);
}

void AppSettings::setCountdownSeconds(qint64 seconds) {
    store(countdownKey, seconds);
    controller.setCountdownSeconds(seconds);
}

bool AppSettings::readOnlyMount() const {
    return Preferences::boolean(readOnlyKey).value_or(true);
}

void AppSettings::setReadOnlyMount(bool on) {
    store(readOnlyKey, on);
    mountCards();
}

bool AppSettings::idleCheckEnabled() const {
    return Preferences::boolean(idleCheckKey).value_or(true);
}

void AppSettings::setIdleCheckEnabled(bool on) {
    store(idleCheckKey, on);
}

QString AppSettings::userName() const {
    return Preferences::string(userKey).value_or(Host::fullName());
}

void AppSettings::setUserName(const QString& name) {
    store(userKey, name);
}

ReportLanguage AppSettings::language() const {
    return uiLanguage();
}

void AppSettings::setLanguage(ReportLanguage language) {
    store(languageKey, rawValue(language));
    Look::applyLanguage();
}

Appearance AppSettings::appearance() const {
    return fromRawValue<Appearance>(Preferences::string(appearanceKey).value_or(QString()))
        .value_or(Appearance::dark);
}

void AppSettings::setAppearance(Appearance appearance) {
    store(appearanceKey, rawValue(appearance));
    Appearances::choose(appearance);
}

bool AppSettings::soundOn() const {
    return Preferences::boolean(soundKey).value_or(true);
}

void AppSettings::setSoundOn(bool on) {
    store(soundKey, on);
}

bool AppSettings::speechOn() const {
    return Preferences::boolean(speechKey).value_or(false);
}

void AppSettings::setSpeechOn(bool on) {
    store(speechKey, on);
}
