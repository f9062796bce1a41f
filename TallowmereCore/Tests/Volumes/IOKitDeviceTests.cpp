/*
 * Checks how a disk's USB name, serial number and link speed are put together from the properties
 * of the devices above it. The fake gets a chain of property maps, nearest first, and the lookups
 * walk along it.
 */
#include "Volumes/IOKitDevice.h"

#include <gtest/gtest.h>

#include "Kit/FakeDisks.h"

TEST(IOKitDevice, DescribesTheNearestUSBDevice) {
    using Description = IOKitDevice::Description;
    const struct {
        QList<QVariantMap> chain;
        // A serial number without a name gives nothing, and a value that is no text is ignored.
        // Each property comes from the nearest device that has it, so the product "near" joins the
        // vendor "Hub" one step further up. The walk ends before it reaches the 21st map.
        std::optional<Description> expected;
    } cases[] = {
        {{}, std::nullopt},
        {{{}, {{"USB Serial Number", "S1"}}}, std::nullopt},
        {{{}, {{"USB Vendor Name", " ProGrade "}, {"USB Product Name", "PG05"}, {"USB Serial Number", "S1"}}},
         Description{"ProGrade PG05", "S1"}},
        {{{{"kUSBProductString", "Reader"}, {"USB Vendor Name", 5}}}, Description{"Reader", std::nullopt}},
        {{{{"USB Product Name", "near"}}, {{"USB Product Name", "far"}, {"USB Vendor Name", "Hub"}}},
         Description{"Hub near", std::nullopt}},
        {QList<QVariantMap>(20) << QVariantMap{{"USB Product Name", "too far"}}, std::nullopt},
    };
    FakeDisks disks;
    for (const auto& entry : cases) {
        disks.setProperties("sdb", entry.chain);
        EXPECT_EQ(IOKitDevice::usbDescription("sdb"), entry.expected);
    }
}

TEST(IOKitDevice, TellsTheLinkOfTheNearestUSBDevice) {
    using DeviceTest::USBLink;
    const struct {
        QVariantMap device;
        // Speeds in bits a second become megabits, so 5e9 gives 5000. USBSpeed is a code instead:
        // 3 means 480, and an unknown one such as 7 gives no link at all. Without bcdUSB the speed
        // is not used.
        std::optional<USBLink> expected;
    } cases[] = {
        {{{"UsbLinkSpeed", 5e9}}, std::nullopt},
        {{{"bcdUSB", 0x0300}, {"UsbLinkSpeed", 5e9}}, USBLink{5000, true}},
        {{{"bcdUSB", 0x0200}, {"USBSpeed", 3}}, USBLink{480, false}},
        {{{"bcdUSB", 0x0210}, {"UsbLinkSpeed", 480e6}}, USBLink{480, true}},
        {{{"bcdUSB", 0x0210}, {"USBSpeed", 7}}, std::nullopt},
    };
    FakeDisks disks;
    for (const auto& entry : cases) {
        disks.setProperties("sdb", {{}, entry.device});
        EXPECT_EQ(IOKitDevice::usbLink("sdb"), entry.expected);
    }
}
