/*
 * Builds small power_supply trees in a temporary folder and checks what SystemPowerSource reads
 * from them: whether the computer runs on its battery, and how full that is.
 */
#include "Volumes/SystemPowerSource.h"

#include <gtest/gtest.h>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"

TEST(SystemPowerSource, KnowsWhatFeedsTheComputer) {
    using Supply = QMap<QString, QByteArray>;
    // The scope marks a battery that feeds a device and not the computer, so its 5 percent must
    // not count, even when it comes first.
    const Supply mouse{
        {"type", "Battery"}, {"scope", "Device"}, {"status", "Discharging"}, {"capacity", "5"}};
    const Supply plug{{"type", "Mains"}, {"online", "1"}};
    const Supply loosePlug{{"type", "Mains"}, {"online", "0"}};
    const Supply full{{"type", "Battery"}, {"status", "Full"}, {"capacity", "100"}};
    const Supply inUse{{"type", "Battery"}, {"status", "Discharging"}, {"capacity", "63"}};
    const struct {
        QList<Supply> supplies;
        bool isOnBattery;
        std::optional<int> percent;
    } cases[] = {
        {{}, false, std::nullopt},      {{mouse}, false, std::nullopt}, {{full, plug}, false, 100},
        {{inUse, loosePlug}, true, 63}, {{inUse, plug}, false, 63},     {{mouse, inUse}, true, 63},
    };
    for (const auto& entry : cases) {
        // A new folder for each case, so that no supply of the last one is left over.
        const TemporaryFolder root;
        // The supplies are named by number, so just their contents can tell what they are. Each
        // value ends with a line feed, as in the real files, and has to be read without it.
        for (int i = 0; i < entry.supplies.size(); ++i)
            for (auto fact = entry.supplies[i].begin(); fact != entry.supplies[i].end(); ++fact)
                TestFiles::write(root.path("sys/class/power_supply/%1/%2").arg(i).arg(fact.key()),
                                 fact.value() + '\n');
        const SystemPowerSource source(root.path());
        EXPECT_EQ(source.isOnBattery(), entry.isOnBattery);
        EXPECT_EQ(source.batteryPercent(), entry.percent);
    }
}
