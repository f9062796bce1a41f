#pragma once

#include "Automation/AutomationController.h"
#include "Design/Appearance.h"
#include "Planning/GlobalSettingsStore.h"

// What the user has set. Every change is stored and passed on to whoever works by it.
class AppSettings : public Observable {
public:
    // Hands the stored settings to the queue.
    AppSettings(std::shared_ptr<GlobalSettingsStore> store, AutomationController& controller);

    // --- copying, for all projects ---
    GlobalSettings global() const;
    void setGlobal(const GlobalSettings& settings);

    // --- automation ---
    // The wish. Whether cards really start by themselves is AutomationController::automationOn(): after lost
    // data it stays off until it is switched on once more.
    bool automationOn() const;
    void setAutomationOn(bool on);
    qint64 countdownSeconds() const;
    void setCountdownSeconds(qint64 seconds);
    bool readOnlyMount() const;  // cards are mounted read-only
    void setReadOnlyMount(bool on);
    bool idleCheckEnabled() const;  // drives are read again while nobody uses the computer
    void setIdleCheckEnabled(bool on);

    // --- the user and the interface ---
    QString userName() const;  // who acknowledges; the login name where it is empty
    void setUserName(const QString& name);
    ReportLanguage language() const;
    void setLanguage(ReportLanguage language);
    Appearance appearance() const;
    void setAppearance(Appearance appearance);
    bool soundOn() const;
    void setSoundOn(bool on);
    bool speechOn() const;
    void setSpeechOn(bool on);

private:
    void mountCards();
    template <class Preference, class Value>
    void store(const Preference& preference, const Value& value);

    const std::shared_ptr<GlobalSettingsStore> globalStore;
    AutomationController& controller;
};
