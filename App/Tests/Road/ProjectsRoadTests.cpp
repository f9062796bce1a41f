// A production is set up in the evening.
#include <gtest/gtest.h>

#include "DrivenApp.h"

#define SEES(text) ASSERT_TRUE(app.shows(text)) << app.texts().toStdString()
#define CLICKS(name) ASSERT_TRUE(app.click(name)) << app.texts().toStdString()

TEST(ProjectsRoad, SetsUpAProductionThatStays) {
    DrivenApp app;
    SEES("Create a project first.");
    ASSERT_TRUE(app.press("Ctrl+2"));
    CLICKS("Create a project");
    SEES("Project name");
    ASSERT_TRUE(app.type("Northern Light"));
    ASSERT_TRUE(app.press("Return"));
    SEES("Save as template");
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
