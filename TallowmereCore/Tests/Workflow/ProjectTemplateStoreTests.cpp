/*
 * Saves project templates to a JSON file in a temporary folder and loads them back to check their
 * order, then turns a filled project into a template and the template into new projects. The
 * second half needs no file. It compares whole projects, so a field carried over by mistake also
 * shows.
 */
#include "Workflow/ProjectTemplateStore.h"

#include <gtest/gtest.h>

#include <QFileInfo>

#include "Kit/TemporaryFolder.h"

namespace {

QStringList names(const QString& path) {
    QStringList names;
    for (const ProjectTemplate& saved : ProjectTemplateStore::load(path)) names << saved.name;
    return names;
}

TEST(ProjectTemplateStore, KeepsOneTemplateForEachNameInOrder) {
    const TemporaryFolder folder;
    const QString path = folder.path("vorlagen.json");
    // Removing an unknown id still writes the file, even where there was none.
    ProjectTemplateStore::remove(QUuid::createUuid(), path);
    EXPECT_TRUE(QFileInfo::exists(path));

    // Sorting ignores case but replacing does not, so "beta" and "Beta" both stay, in the order
    // they were added.
    for (const char* name : {"beta", "Alpha", "gamma", "Beta"})
        ProjectTemplateStore::add(ProjectTemplate(name, Project("Film")), path);
    EXPECT_EQ(names(path), QStringList({"Alpha", "beta", "Beta", "gamma"}));

    // Replaces the saved "beta" and lands behind "Beta", since the two sort as equals.
    const ProjectTemplate again("beta", Project("Film"));
    ProjectTemplateStore::add(again, path);
    EXPECT_EQ(names(path), QStringList({"Alpha", "Beta", "beta", "gamma"}));
    ProjectTemplateStore::remove(again.id, path);
    EXPECT_EQ(names(path), QStringList({"Alpha", "Beta", "gamma"}));
}

TEST(ProjectTemplate, LeavesOutWhatBelongsToOneProduction) {
    Project film("Film");
    film.production = "Firma";
    film.dit = "Kim";
    film.reportRecipients = "a@example.com";
    film.firstShootDay = film.createdAt;
    film.archived = true;
    film.destinations = {{.volumeUUID = "A", .name = "A", .physicalIdentity = "A"}};
    film.formerDestinations = film.destinations;
    film.cameras = {{.letter = "A", .name = "A-Cam", .model = "FX6", .serial = "12"}};
    film.lockTestedModels = {"FX6"};
    film.dayNumber("2026-12-20");
    film.dayOverrides = film.dayNumbers;
    film.setLocation("Halle 5", "2026-12-20");
    film.settings.secondRead = false;
    film.driveFormat = DriveFormat();

    const ProjectTemplate saved("Serie", film);
    Project expected("Serie");
    // The template's project has an id of its own, so it is taken over here. Fields not set on
    // expected must be back at their defaults.
    expected.id = saved.project.id;
    expected.createdAt = film.createdAt;
    expected.dit = "Kim";
    expected.cameras = film.cameras;
    expected.settings = film.settings;
    expected.driveFormat = film.driveFormat;
    EXPECT_EQ(saved.project, expected);
    EXPECT_NE(saved.project.id, film.id);

    const Project made = saved.makeProject("Folge 1", "Neue Firma");
    EXPECT_NE(made.id, saved.makeProject("Folge 2", "").id);
    EXPECT_EQ(made.name, "Folge 1");
    EXPECT_EQ(made.production, "Neue Firma");
    EXPECT_EQ(made.dit, "Kim");
    EXPECT_EQ(saved.makeProject("Folge 1", "", "Alex").dit, "Alex");
}

}  // namespace
