// Somebody looks at a card, plays a clip, and ejects the card while it is still being read.
#include <gtest/gtest.h>

#include "DrivenApp.h"
#include "Kit/TestDrive.h"
#include "Kit/TestProduction.h"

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
    ASSERT_TRUE(app.press("Space"));
    SEES("00:00:02:00");  // the player, and how long the clip is
    SEES("One picture on");
    ASSERT_TRUE(app.press("Right"));
    SEES("Play");
    ASSERT_TRUE(app.press("Escape"));
    CLICKS("Eject “A001”");
    SEES("Pick a card or drive on the left.");
    SEES("No card inserted");
}
