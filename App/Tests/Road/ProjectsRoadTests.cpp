// A production is set up in the evening.
#include <gtest/gtest.h>

#include "DrivenApp.h"

TEST(ProjectsRoad, SetsUpAProductionThatStays) {
    DrivenApp app;
    SEES("Create a project first.");
    ASSERT_TRUE(app.press("Ctrl+2"));
    ASSERT_TRUE(app.createProject("Northern Light")) << app.texts().toStdString();
    CLICKS("Production");
    ASSERT_TRUE(app.type("Nordfilm"));
    SEES("Not saved");
    CLICKS("Add camera");
    CLICKS("Sony");
    CLICKS("Venice 2");
    SEES("A-Cam_Venice 2");  // in the preview of the folders
    ASSERT_TRUE(app.press("Ctrl+S"));
    CLICKS("Save as template");
    SEES("Template “Northern Light” saved");
    EXPECT_FALSE(app.texts().contains("Not saved"));

    CLICKS("DIT");
    ASSERT_TRUE(app.type(", nobody"));
    ASSERT_TRUE(app.press("Ctrl+1"));  // what is not saved is gone with the page
    SEES("Connect two destination drives");
    app.kill();
    app.start();
    CLICKS("Projects");
    SEES("Save as template");
    EXPECT_TRUE(app.texts().contains("Nordfilm"));
    EXPECT_TRUE(app.texts().contains("A-Cam_Venice 2"));
    EXPECT_FALSE(app.texts().contains("nobody"));
}
