/*
 * Runs the project store against a real file in a temporary folder. Some tests ask the store,
 * others load the file past it, to tell what is held in memory from what was written. Changes can
 * reach the disk later, so flush() comes before reading the file, except after mutate(), which has
 * written when it returns. Further tests cover copies, export and import, drive ownership, threads
 * and a save that fails.
 */
#include "Projects/ProjectStore.h"

#include <gtest/gtest.h>

#include <QFile>
#include <thread>

#include "Files/JSONStore.h"
#include "Files/SaveProblems.h"
#include "Kit/TemporaryFolder.h"

namespace {

class ProjectStoreTest : public testing::Test {
protected:
    // Must stay above path, which is built from it; members are initialised in the order of
    // declaration.
    TemporaryFolder folder;
    const QString path = folder.path("projects.json");

    ProjectsFile stored() const { return JSONStore::load<ProjectsFile>(path); }
};

// Uses one text for all three fields, so the ownership test reads the same whichever of them is
// compared.
ProjectDestination drive(const QString& uuid) {
    return {.volumeUUID = uuid, .name = uuid, .physicalIdentity = uuid};
}

TEST_F(ProjectStoreTest, KeepsProjects) {
    QUuid first, second;
    {
        ProjectStore store(path);
        EXPECT_FALSE(store.active());
        first = store.newProject("Eins").id;
        second = store.add(Project("Zwei"), false).id;
        EXPECT_EQ(store.active()->id, first);  // the first one becomes active by itself
        store.setActive(second);
        store.archive(second, true);
        EXPECT_EQ(store.active()->id, second);  // chosen, though archived
        store.setDayPlan({.day = "2026-12-20"}, first);
        // A second plan for the same project and day replaces the first, hence one entry below.
        store.setDayPlan({.day = "2026-12-20", .entries = {{}}}, first);
    }
    // The first store is gone by now, so what this one knows comes from the file.
    ProjectStore store(path);
    EXPECT_EQ(store.active()->id, second);
    EXPECT_EQ(store.dayPlan(first, "2026-12-20")->entries.size(), 1);
    EXPECT_FALSE(store.dayPlan(second, "2026-12-20"));
    store.remove(second);
    EXPECT_EQ(store.active()->id, first);
    store.flush();
    // Removing the active project does not rewrite the stored choice; active() falls back to
    // another project when it is asked.
    EXPECT_EQ(stored().activeProjectID, second);
    EXPECT_EQ(stored().dayPlans.firstKey(), first.toString(QUuid::WithoutBraces).toUpper() + "/2026-12-20");
}

TEST_F(ProjectStoreTest, AddingAKnownProjectChangesNothing) {
    ProjectStore store(path);
    Project project = store.newProject("Alt");
    project.name = "Neu";
    // add() hands back the project it was given, but the store keeps the version it had under that
    // id. Changing it takes update(), which in turn ignores unknown ids.
    EXPECT_EQ(store.add(project, false).name, "Neu");
    EXPECT_EQ(store.project(project.id)->name, "Alt");
    store.update(project);
    EXPECT_EQ(store.project(project.id)->name, "Neu");
    store.update(Project("fremd"));
    EXPECT_EQ(store.projects().size(), 1);
}

TEST_F(ProjectStoreTest, OpeningMendsOldFiles) {
    ProjectsFile file;
    Project old("Alt"), kept("Behalten");
    // This exact list, in this order, is cleared on opening. The same two folders the other way
    // round count as the user's own and stay.
    old.templates.extra = {"{project}/Projektdateien", "{project}/Export"};
    kept.templates.extra = {"{project}/Export", "{project}/Projektdateien"};
    // A copy keeps the id, so the file holds two projects with one id. The first one survives.
    Project twin = old;
    twin.name = "Zwilling";
    file.projects = {old, kept, twin};
    JSONStore::save(file, path);

    ProjectStore store(path);
    store.flush();
    const auto projects = stored().projects;
    ASSERT_EQ(projects.size(), 2);
    EXPECT_EQ(projects[0].name, "Alt");
    EXPECT_TRUE(projects[0].templates.extra.isEmpty());
    EXPECT_EQ(projects[1], kept);
}

TEST_F(ProjectStoreTest, CopiesStartOver) {
    ProjectStore store(path);
    Project original("Film");
    original.archived = true;
    original.dayNumbers = {{"2026-12-20", 4}};
    // Overrides win over counted numbers, so a copy that cleared just dayNumbers would still call
    // this day 4.
    original.dayOverrides = original.dayNumbers;
    original.destinations = {drive("A")};
    original.cameras = {{.letter = "A", .name = "A-Cam", .model = "FX6", .serial = "12"}};
    store.add(original, false);

    const Project copy = *store.duplicate(original.id, "Kopie");
    EXPECT_NE(copy.id, original.id);
    EXPECT_EQ(copy.peekDayNumber("2026-12-20"), 1);
    EXPECT_FALSE(copy.archived);
    EXPECT_EQ(copy.destinations, original.destinations);
    EXPECT_EQ(copy.cameras, original.cameras);
    EXPECT_EQ(store.project(copy.id), copy);
    EXPECT_FALSE(store.duplicate(QUuid::createUuid(), "x"));

    store.saveAsTemplate(original.id, "Vorlage");
    // A template drops the drives that a duplicate keeps, and it is not listed among the projects.
    EXPECT_TRUE(store.file().templates[0].destinations.isEmpty());
    EXPECT_EQ(store.projects().size(), 2);
}

TEST_F(ProjectStoreTest, ExportedProjectsComeBack) {
    ProjectStore store(path);
    const Project project = store.newProject("Film");
    const QByteArray exported = store.exportJSON(project.id);
    // The original is still there, so the import gets a new id. Once the original is removed, the
    // same export brings it back with its old id.
    const Project second = store.importJSON(exported);
    EXPECT_NE(second.id, project.id);
    EXPECT_EQ(second.name, "Film");
    store.remove(project.id);
    EXPECT_EQ(store.importJSON(exported), project);
    EXPECT_THROW(store.importJSON("{\"name\": \"Film\"}"), TMError);
    EXPECT_EQ(store.projects().size(), 2);
    EXPECT_THROW(store.exportJSON(QUuid::createUuid()), TMError);
}

TEST_F(ProjectStoreTest, FindsTheOwnerOfDrives) {
    ProjectStore store(path);
    const auto add = [&](const QList<ProjectDestination>& drives) {
        Project project("Film");
        project.destinations = drives;
        return store.add(project, false);
    };
    // A project without drives must not own every set of drives, though none of its drives is
    // missing.
    add({});
    add({drive("A"), drive("C")});
    const Project owner = add({drive("A")});
    // All drives of the owner must be present, which rules out the project that also needs C.
    // Extra drives such as B do no harm.
    EXPECT_EQ(store.projectOwning({"A", "B"}), owner);
    EXPECT_FALSE(store.projectOwning({"B"}));
    add({drive("B")});
    // Now two projects fit, and with no clear owner there is none.
    EXPECT_FALSE(store.projectOwning({"A", "B"}));
}

TEST_F(ProjectStoreTest, ChangesFromSeveralThreadsAllCount) {
    ProjectStore store(path);
    const QUuid id = store.newProject("Film").id;
    std::vector<std::thread> threads;
    // t is captured by value because the loop goes on counting while the thread runs. The names
    // differ for each thread and step, so 4 times 10 changes must give 40 days.
    for (int t = 0; t < 4; ++t)
        threads.emplace_back([&, t] {
            for (int i = 0; i < 10; ++i)
                store.mutate(id, [&](Project& p) { p.dayNumber(QString("%1-%2").arg(t).arg(i)); });
            // Written before mutate() returned.
            EXPECT_GE(stored().projects[0].dayNumbers.size(), 10);
        });
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(store.project(id)->dayNumbers.size(), 40);
    EXPECT_EQ(stored(), store.file());
    EXPECT_THROW(store.mutate(id,
                              [](Project& p) {
                                  // The callback fails after its change, and the project must keep
                                  // its old name.
                                  p.name = "halb";
                                  throw TMError::cancelled();
                              }),
                 TMError);
    EXPECT_EQ(store.project(id)->name, "Film");
}

TEST_F(ProjectStoreTest, AFailedSaveIsShownAndMadeGood) {
    // A file named like the needed folder makes the save fail, whatever rights the test runs with.
    QFile inTheWay(folder.path("support"));
    ASSERT_TRUE(inTheWay.open(QIODevice::WriteOnly));
    const QString blocked = folder.path("support/projects.json");
    ProjectStore store(blocked);
    const Project project = store.newProject("Film");
    store.flush();
    EXPECT_EQ(store.projects(), QList<Project>{project});
    ASSERT_EQ(SaveProblems::all().size(), 1);
    EXPECT_EQ(SaveProblems::all()[0].path, blocked);

    inTheWay.remove();
    // Nothing has changed since the failure, yet flush() tries again, creates the folder and
    // clears the reported problem.
    store.flush();
    EXPECT_TRUE(SaveProblems::all().isEmpty());
    EXPECT_EQ(JSONStore::load<ProjectsFile>(blocked).projects, QList<Project>{project});
}

}  // namespace
