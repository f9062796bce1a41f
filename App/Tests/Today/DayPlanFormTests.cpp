/*
 * Checks the form for a day's cards in both directions: filled from a project's cameras, and
 * turned into a plan and back. The letters and the totals show whether anything was lost on the
 * way.
 */
#include "Today/DayPlanForm.h"

#include <gtest/gtest.h>

#include "Platform/Preferences.h"

namespace {

QString letters(const DayPlanForm& form) {
    QString letters;
    for (const auto& camera : form.cameras) letters += camera.letter;
    return letters;
}

}  // namespace

TEST(DayPlanForm, SuggestsTheProjectsCameras) {
    Project project;
    DayPlanForm form = DayPlanForm::of(project, std::nullopt);
    ASSERT_EQ(form.cameras.size(), 1);
    EXPECT_EQ(form.cameras.first().name, "A-Cam");

    // The cameras are added out of order. The form takes four of them by letter, A to D, and
    // leaves E for the first addCamera() below.
    for (const QString letter : {"C", "E", "A", "B", "D"})
        project.cameras.append({.letter = letter, .name = letter + "!"});
    form = DayPlanForm::of(project, std::nullopt);
    EXPECT_EQ(letters(form), "ABCD");
    while (form.cameras.size() < 9) form.addCamera(project.cameras);
    // After E come G and H, so F is passed over. Then X follows and may repeat.
    EXPECT_EQ(letters(form), "ABCDEGHXX");
    EXPECT_EQ(form.cameras[4].name, "E!");
    // Letters are compared with their case, so "A" is free again and is given out next.
    form.cameras[0].letter = "a";  // another letter than A
    form.addCamera({});
    EXPECT_EQ(form.cameras.last().letter, "A");
}

TEST(DayPlanForm, ComesBackAsItWasSaved) {
    Preferences::set(u"app.language"_s, u"en"_s);
    DayPlanForm form{.cameras = {{.letter = "b", .cards = 2}, {.name = "Crane", .model = "FX6", .cards = 2}},
                     .drone = true,
                     .droneCards = 3,
                     .actionCams = 2,
                     .actionCards = 2,
                     .photoCards = 1};
    // Cameras 2 + 2, drone 3, action cams 2 times 2 and photo 1 make 12.
    EXPECT_EQ(form.total(), 12);
    const DayPlan plan = form.plan("2026-12-31");
    QStringList labels;
    for (const DayPlanEntry& entry : plan.entries) labels += entry.label;
    EXPECT_EQ(labels, (QStringList{"b-Cam", "Crane", "Drone", "Action Cam 1", "Action Cam 2", "Photo"}));
    // The plan stores the letter in upper case while the label keeps it as typed. A camera without
    // a letter goes by its name.
    EXPECT_EQ(plan.entries[0].letter, "B");
    EXPECT_EQ(plan.entries[1].letter, std::nullopt);
    EXPECT_EQ(plan.expectedTotal(), 12);

    const DayPlanForm again = DayPlanForm::of(Project(), plan);
    EXPECT_EQ(again.total(), 12);
    EXPECT_EQ(again.cameras[1].model, "FX6");
    EXPECT_EQ(again.actionCams, 2);
    // Nothing is expected of the drone, but it flew.
    const DayPlan drone{.entries = {{.kind = DeviceKind::drone}, {.kind = DeviceKind::other}}};
    // A drone entry without a number still counts as one card. The entry of kind other adds
    // neither a card nor a camera.
    EXPECT_EQ(DayPlanForm::of(Project(), drone).total(), 1);
    EXPECT_TRUE(DayPlanForm::of(Project(), drone).cameras.isEmpty());
    Preferences::remove(u"app.language"_s);
}
