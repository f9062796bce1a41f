/*
 * Holds off sleep while work runs and reads the battery in the background now and then.
 * updatePower() is the clock for both: a reading leads to warn() or clears the warning, and
 * `batteryWarnedAt` keeps notices from repeating.
 */
#include "Model/PowerWatch.h"

#include "Design/Fmt.h"
#include "Model/Notifier.h"
#include "Support/InBackground.h"

namespace {

constexpr int ticksBetweenReadings = 5;

}  // namespace

PowerWatch::PowerWatch(Notifier& notifier, const SystemPowerSource& source)
    : notifier(notifier), source(source) {}

void PowerWatch::updatePower(bool workRuns) {
    if (workRuns)
        sleepAssertion.begin(ui(u"Vasterline sichert Karten"_s, u"Vasterline is backing up cards"_s));
    else
        sleepAssertion.end();
    ++powerTick;
    // At three seconds a tick, work has the battery read every 15 seconds. Without work it is read
    // only while a warning or a noted level is left to clear.
    if (workRuns ? powerTick % ticksBetweenReadings != 0 : !batteryWarning_ && !batteryWarnedAt) return;

    struct Reading {
        bool isOnBattery;
        std::optional<int> percent;
    };
    inBackground(
        this,
        [source = source] {
            return Reading{source.isOnBattery(), source.batteryPercent()};
        },
        [this, workRuns](const Reading& reading) {
            if (workRuns && reading.isOnBattery && reading.percent) return warn(*reading.percent);
            setWarning(std::nullopt);
            // Kept while still on battery, so that the next copy does not bring the same notice
            // again.
            if (!reading.isOnBattery) batteryWarnedAt.reset();
        });
}

void PowerWatch::holdSession(bool copyRuns) {
    if (copyRuns)
        sessionHold.begin(ui(u"Es läuft noch eine Kopie."_s, u"A copy is still running."_s));
    else
        sessionHold.end();
}

void PowerWatch::warn(int percent) {
    const QString text =
        ui(u"Der Mac läuft auf Akku (%1 %). Bitte Netzteil anschließen, damit die Kopie nicht abbricht."_s,
           u"The Mac is on battery (%1 %). Please plug in power so the copy is not cut off."_s, percent);
    setWarning(text);
    // The text follows each reading, but a notice comes once per level: 60 % notes 100, 18 % notes
    // 20, 15 % is silent, 9 % notes 10.
    const int level = percent <= 10 ? 10 : percent <= 20 ? 20 : 100;
    if (batteryWarnedAt && level >= *batteryWarnedAt) return;
    batteryWarnedAt = level;
    notifier.post(ui(u"Kopie läuft auf Akku"_s, u"Copying on battery"_s), text, percent <= 20);
}

void PowerWatch::setWarning(const std::optional<QString>& text) {
    if (std::exchange(batteryWarning_, text) != text) emit changed();
}
