// Before the first card comes, somebody tests a drive, nearly formats it, and then does.
#include <gtest/gtest.h>

#include <QFile>

#include "DrivenApp.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"

TEST(DeviceRoad, TestsAndFormatsADriveButNeverByReturn) {
    NEEDS_DISKS();
    const TestDrive drive({.name = "OLD", .size = 512 << 20});
    TestFiles::make(drive.path(), {{"notes.bin", 120'000'000}});

    DrivenApp app;
    SEES("Create a project first.");
    ASSERT_TRUE(app.press("Ctrl+2"));
    ASSERT_TRUE(app.createProject("Northern")) << app.texts().toStdString();
    ASSERT_TRUE(app.press("Ctrl+1"));
    SEES("Test before copying?");
    CLICKS("Test everything");
    SEES("Test everything again");
    EXPECT_TRUE(app.texts().contains("Read ")) << app.texts().toStdString();

    CLICKS("Format …");
    SEES("notes.bin");
    ASSERT_TRUE(app.press("Return"));  // never erases
    SEES("Test everything again");
    EXPECT_TRUE(QFile::exists(drive.path("notes.bin")));

    CLICKS("Format …");
    SEES("notes.bin");
    CLICKS("I understand: everything on “OLD” is erased for good.");
    CLICKS("Erase and format");
    // What was measured before counts no longer. UDisks2 is slow where many disks come and go.
    ASSERT_TRUE(app.shows("Test before copying?", std::chrono::minutes(3))) << app.texts().toStdString();
    SEES("Northern_A");
    EXPECT_FALSE(app.texts().contains("OLD")) << app.texts().toStdString();
}
