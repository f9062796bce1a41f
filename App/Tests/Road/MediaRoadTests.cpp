// Somebody looks at a card and ejects it while it is still being read.
#include <gtest/gtest.h>

#include "DrivenApp.h"
#include "Kit/TestDrive.h"
#include "Kit/TestProduction.h"

#define SEES(text) ASSERT_TRUE(app.shows(text)) << app.texts().toStdString()
#define CLICKS(name) ASSERT_TRUE(app.click(name)) << app.texts().toStdString()

TEST(MediaRoad, ShowsWhatTheCameraWroteAndLetsGoOfTheCard) {
    NEEDS_DISKS();
    const TestDrive card({.name = "A001"});
    TestProduction::shoot(card.path(), "A001C001_260301AB");
    TestProduction::shoot(card.path(), "A001C002_260301AB");

    DrivenApp app;
    SEES("Create a project first.");
    ASSERT_TRUE(app.press("Ctrl+6"));
    SEES("Pick a card or drive on the left.");
    CLICKS("A001");
    SEES("Sony FX6");
    ASSERT_TRUE(app.press("Right"));
    SEES("A001C001_260301AB.MXF");
    SEES("320 × 180");
    ASSERT_TRUE(app.press("Right"));
    CLICKS("Eject “A001”");
    SEES("Pick a card or drive on the left.");
    SEES("No card inserted");
}
