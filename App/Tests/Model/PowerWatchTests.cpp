/*
 * Feeds PowerWatch a made-up battery and counts the desktop notices that come of it. The battery
 * is three small files, laid out as Linux does under /sys, inside the test queue's folder, which
 * SystemPowerSource takes as its root. Each step rewrites the files, calls updatePower and waits
 * for the warning to change.
 */
#include "Model/PowerWatch.h"

#include <gtest/gtest.h>

#include "Design/Fmt.h"
#include "Kit/DesktopNotices.h"
#include "Kit/Eventually.h"
#include "Kit/TestFiles.h"
#include "Kit/TestQueue.h"
#include "Model/AppSettings.h"
#include "Model/Notifier.h"

TEST(PowerWatch, WarnsOnceForEachLevel) {
    DesktopNotices desktop;
    TestQueue queue;
    AppSettings settings(queue.settings, queue.controller);
    Notifier notifier(settings);
    const auto setBattery = [&](const QByteArray& status, int percent) {
        const QString battery = queue.folder.path("sys/class/power_supply/BAT0/");
        TestFiles::write(battery + "type", "Battery");
        TestFiles::write(battery + "status", status);
        TestFiles::write(battery + "capacity", QByteArray::number(percent));
    };
    setBattery("Discharging", 55);
    PowerWatch power(notifier, SystemPowerSource(queue.folder.path()));
    // Waits until the warning differs from the one before. The text contains the percentage, so
    // two calls in a row with the same level would wait in vain unless the warning was cleared in
    // between.
    const auto work = [&](int percent) {
        setBattery("Discharging", percent);
        const auto before = power.batteryWarning();
        for (int i = 0; i < 5; ++i) power.updatePower(true);
        EXPECT_TRUE(happens([&] { return power.batteryWarning() != before; }));
    };
    work(55);
    EXPECT_EQ(power.batteryWarning(),
              ui("Der Mac läuft auf Akku (55 %). Bitte Netzteil anschließen, damit die Kopie nicht abbricht.",
                 "The Mac is on battery (55 %). Please plug in power so the copy is not cut off."));
    // With the 55 from above these are six readings, each with a new text, but only three notices.
    for (const int percent : {54, 20, 19, 10, 9}) work(percent);
    ASSERT_TRUE(happens([&] { return desktop.all().size() == 3; }));
    EXPECT_FALSE(desktop.all()[0].isCritical);
    EXPECT_TRUE(desktop.all()[1].isCritical && desktop.all()[2].isCritical);

    // The next copy at the same level tells nothing new. Plugged in meanwhile, it does.
    power.updatePower(false);
    EXPECT_TRUE(happens([&] { return !power.batteryWarning(); }));
    work(9);
    setBattery("Charging", 9);
    for (int i = 0; i < 5; ++i) power.updatePower(true);
    EXPECT_TRUE(happens([&] { return !power.batteryWarning(); }));
    work(9);
    EXPECT_TRUE(happens([&] { return desktop.all().size() == 4; }));
}
