/*
 * Checks that filling a project from a form takes the template's settings, here 25 fps, and leaves
 * the project's own id, creation time, name and destinations alone.
 */
#include "Projects/NewProjectForm.h"

#include <gtest/gtest.h>

TEST(NewProjectForm, ATemplateGivesTheSettingsAndNothingElse) {
    Project serial("Serie");
    serial.production = "Old";
    serial.targets.fps = "25";
    NewProjectForm form{.production = " New ", .projectTemplate = ProjectTemplate("Serie", serial)};

    Project made("Film");
    made.destinations = {{.name = "SHOOT_A"}};  // chosen while the sheet was closed
    const Project before = made;
    form.fill(made);
    EXPECT_EQ(made.targets.fps, "25");
    EXPECT_EQ(made.id, before.id);
    EXPECT_EQ(made.createdAt, before.createdAt);
    EXPECT_EQ(made.name, "Film");
    EXPECT_EQ(made.destinations, before.destinations);
    // The form's production wins over the template's "Old" and keeps its blanks.
    EXPECT_EQ(made.production, " New ");
    EXPECT_EQ(made.dit, "");
}
