#include "Platform/DeviceContent.h"

#include <gtest/gtest.h>

#include <QFile>

#include "Kit/Command.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"

// A drive must have the same ids for everybody: those who may read the device, and those who rely on udev.
TEST(DeviceContent, IsTheSameWhoeverReadsIt) {
    NEEDS_DISKS();
    if (!QFile::exists("/run/udev/control")) GTEST_SKIP() << "udevd is not running";
    for (const QString fileSystem : {"ext4", "exfat"}) {
        const TestDrive drive({.name = "Tag 1 Öl", .fileSystem = fileSystem});
        for (const QString& device : {drive.disk(), drive.partition()}) {
            const QString name = device.section('/', -1);
            const QString number = TestFiles::read("/sys/class/block/" + name + "/dev").trimmed();
            const auto content = DeviceContent::fromDevice(name).value_or(DeviceContent());
            runTool("udevadm", {"trigger", "--settle", device});
            auto notes = DeviceContent::fromUdev(number).value_or(DeviceContent());
            notes.leftToUs = false;  // which the medium does not tell
            EXPECT_EQ(content, notes);
            EXPECT_TRUE(device == drive.disk() ? content.tableID : content.id);
            if (device == drive.partition()) EXPECT_EQ(content.label, "Tag 1 Öl");
        }
    }
}
