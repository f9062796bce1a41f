/*
 * Checks how cameras and targets of a project are edited through the widgets of their sections. A
 * section does not change the project itself: it emits an edit, which the test applies to its
 * state as the editor would, and display() then shows the result.
 */
#include "Projects/CamerasSection.h"

#include <gtest/gtest.h>

#include <QComboBox>
#include <QLineEdit>

#include "Design/Fmt.h"
#include "Projects/TargetsSection.h"

// The letters run from A to K and gaps are filled first, so "ABD" gives C. After K comes X, even
// if X is taken, so letters can repeat. A small "a" does not occupy the A.
TEST(AddCamera, TakesTheFirstFreeLetter) {
    const struct {
        QString taken, next;
    } cases[] = {{"", "A"},  {"A", "B"},           {"ABD", "C"},
                 {"a", "A"}, {"ABCDEFGHIJK", "X"}, {"ABCDEFGHIJKX", "X"}};
    for (const auto& [taken, next] : cases) {
        Project project;
        for (const QChar letter : taken) project.cameras.append({.letter = letter});
        addCamera(project, "FX6");
        EXPECT_EQ(project.cameras.last().letter, next) << taken.toStdString();
        EXPECT_EQ(project.cameras.last().name, next + "-Cam");
        EXPECT_EQ(project.cameras.last().model, "FX6");
        EXPECT_FALSE(project.cameras.last().serial);
    }
}

TEST(CamerasSection, EditsTheCameraOfTheRow) {
    ProjectEditorState state;
    for (int i = 0; i < 3; ++i) addCamera(state.project, {});
    CamerasSection section;
    // Displays the section again from within its own signal, so the rows have to survive an update
    // while one of them is still emitting.
    QObject::connect(&section, &EditorSection::edited, [&](const ProjectEdit& change) {
        change(state.project);
        section.display(state);
    });
    section.display(state);
    const QList<CameraRow*> rows = section.findChildren<CameraRow*>();
    ASSERT_EQ(rows.size(), 3);
    emit rows[0]->removed();
    // The row was fetched before the first camera was removed. It has to edit the third camera,
    // which has moved from index 2 to index 1.
    rows[2]->findChildren<QLineEdit*>()[1]->insert(" (Crane)");
    ASSERT_EQ(state.project.cameras.size(), 2);
    EXPECT_EQ(state.project.cameras[0].name, "B-Cam");
    EXPECT_TRUE(state.project.cameras[1].name.contains("(Crane)"));
}

TEST(TargetsSection, KeepsAValueThatTheCatalogueDoesNotKnow) {
    ProjectEditorState state;
    state.project.targets = {.fps = "23.98", .resolution = "1920x1080"};
    TargetsSection section;
    QObject::connect(&section, &EditorSection::edited,
                     [&](const ProjectEdit& change) { change(state.project); });
    section.display(state);
    const QList<QComboBox*> pickers = section.findChildren<QComboBox*>();
    QComboBox& fps = *pickers[0];
    EXPECT_EQ(fps.currentText(), "23.98");
    // A value that is not in the catalogue is added as the last entry, so that merely opening the
    // project does not lose it.
    EXPECT_EQ(fps.currentIndex(), fps.count() - 1);
    EXPECT_EQ(pickers[1]->currentText(), "Full HD 1920 × 1080");
    EXPECT_EQ(pickers[1]->findText("1920x1080"), -1);
    // Setting the index in code does not emit activated(), which stands for a choice by the user.
    // Entry 0 accepts any value, and the next display() no longer offers the foreign one.
    emit fps.activated(0);
    EXPECT_EQ(state.project.targets.fps, "");
    section.display(state);
    EXPECT_EQ(fps.currentText(), ui("egal", "any"));
    EXPECT_EQ(fps.findText("23.98"), -1);
}
