/*
 * Checks what the project editor has to say about a project: its problems, the drives it offers
 * and the heading of the archive. The first two are plain functions of the project or editor state
 * and need no widget. The list is a real widget, which is displayed twice to see that its texts
 * are renewed.
 */
#include <gtest/gtest.h>

#include "Design/Fmt.h"
#include "Platform/Preferences.h"
#include "Projects/DestinationsSection.h"
#include "Projects/ProjectList.h"
#include "Projects/ProjectProblems.h"

TEST(ProjectProblems, AreListedInOrder) {
    // A name of nothing but white space counts as missing. The templates of a new project raise no
    // problem of their own.
    Project project("  \t");
    EXPECT_EQ(projectProblems(project), QStringList(ui("Projektname fehlt", "Project name missing")));
    project.templates.reports = "{project}";  // needs no roll
    project.templates.video = "/{project}/{camera}";
    project.templates.photo = "{roll}/../{project}";
    project.name = "Film";
    const QStringList found = projectProblems(project);
    // The problems are grouped by template: the first three concern the video folders, and those
    // of the photo folders follow. The reports add none.
    ASSERT_EQ(found.size(), 5);
    EXPECT_TRUE(found[0].startsWith("Video: ")) << found[0].toStdString();
    EXPECT_TRUE(found[2].contains("{camera}"));
    EXPECT_TRUE(found[3].startsWith(ui("Foto: ", "Photo: ")));
}

TEST(DestinationsContent, OffersTheDrivesThatAreNotThereYet) {
    const VolumeInfo one{.mountPath = "/media/one", .name = "SHOOT_A", .uuid = "ONE"};
    const VolumeInfo two{.mountPath = "/media/two", .name = "SHOOT_B", .uuid = "TWO"};
    ProjectEditorState state{.volumes = {one, two}, .candidates = {one, two}};
    EXPECT_EQ(destinationsContent(state).offers.size(), 2);
    // The hint that two drives are needed appears with exactly one destination, not while there is
    // none.
    EXPECT_TRUE(destinationsContent(state).needsTwo.isEmpty());

    state.project.destinations = {{.volumeUUID = "ONE", .name = "SHOOT_A"}};
    DestinationsContent content = destinationsContent(state);
    ASSERT_EQ(content.offers.size(), 1);
    EXPECT_EQ(content.offers[0].volume, two);
    EXPECT_TRUE(content.drives[0].isConnected);
    EXPECT_FALSE(content.needsTwo.isEmpty());

    // This drive is not among the connected volumes. It is shown as absent but still counts as the
    // second destination.
    state.project.destinations << ProjectDestination{.volumeUUID = "AWAY"};
    content = destinationsContent(state);
    EXPECT_FALSE(content.drives[1].isConnected);
    EXPECT_TRUE(content.needsTwo.isEmpty());
}

TEST(ProjectList, HeadsTheArchiveInTheNewLanguage) {
    ProjectList list;
    const QList<ProjectListEntry> projects{
        {.id = QUuid::createUuid(), .name = "Northern Light", .isArchived = true}};
    // The projects stay the same in both rounds. The list must not skip the update for that
    // reason, or the heading would keep the old language.
    for (const auto& [language, heading] : {std::pair("de", "Archiv"), std::pair("en", "Archive")}) {
        Preferences::set("app.language", QString(language));
        list.display(projects, std::nullopt);
        EXPECT_EQ(list.item(0)->text(), heading);
    }
    Preferences::remove("app.language");
}
