/*
 * Tests the draft that keeps unsaved edits apart from the ProjectStore. The draft sees changes in
 * the store only when follow() is called, which shown() does before it reads the name. Saving
 * takes two steps in this order: carryInto() inside store.mutate() puts the edits into the stored
 * project, then noteSaved() ends their unsaved state. Edits are kept for each project, so opening
 * another one does not lose them.
 */
#include "Model/ProjectDraft.h"

#include <gtest/gtest.h>

#include "Kit/TestFolder.h"
#include "Projects/ProjectStore.h"

namespace {

class ProjectDraftTests : public testing::Test {
protected:
    ProjectDraftTests() { draft.follow(store); }

    void rename(const QString& name) {
        draft.edit([&](Project& project) { project.name = name; });
    }
    QString shown() {
        draft.follow(store);
        return draft.project() ? draft.project()->name : QString();
    }

    // The order of these members counts: the store has to be there before the two projects are
    // added to it, and they before the constructor follows it.
    ProjectStore store{TestFolder::unused("projects")};
    const QUuid film = store.add(Project("Film"), true).id;
    const QUuid serial = store.add(Project("Serial"), false).id;
    ProjectDraft draft;
};

}  // namespace

TEST_F(ProjectDraftTests, TakesOverWhatIsStoredAndKeepsTheEdits) {
    rename("Northern Light");
    // The name was edited in both places, and the draft's wins. The other fields were changed only
    // here, so they come through.
    store.mutate(film, [](Project& project) {
        project.name = "Elsewhere";
        project.dayNumbers["2026-12-31"] = 1;
        project.destinations = {{.volumeUUID = "ONE"}};
    });
    EXPECT_EQ(shown(), "Northern Light");
    EXPECT_EQ(draft.project()->destinations.size(), 1);
    EXPECT_TRUE(draft.isDirty());

    store.mutate(film, [](Project& project) { project.production = "Nordfilm"; });  // not told yet
    // The draft has not seen the new production yet, so it may write only what was edited.
    // Carrying over its whole project would wipe out Nordfilm.
    store.mutate(film, [&](Project& stored) { draft.carryInto(stored); });
    draft.noteSaved();
    EXPECT_EQ(store.project(film)->name, "Northern Light");
    EXPECT_EQ(store.project(film)->production, "Nordfilm");
    EXPECT_EQ(store.project(film)->dayNumbers.size(), 1);
    EXPECT_EQ(shown(), "Northern Light");
    EXPECT_EQ(draft.project(), store.project(film));
}

TEST_F(ProjectDraftTests, OpensTheActiveProjectUntilThereIsSomethingToLose) {
    EXPECT_EQ(shown(), "Film");
    store.setActive(serial);
    EXPECT_EQ(shown(), "Serial");
    rename("Serial");  // any edit counts, also one back to the same
    EXPECT_TRUE(draft.isDirty());
    // With unsaved edits the draft stays with its project, even when another becomes the active
    // one.
    store.setActive(film);
    EXPECT_EQ(shown(), "Serial");

    draft.select(film);
    EXPECT_EQ(shown(), "Film");
    EXPECT_FALSE(draft.isDirty());
    store.setActive(serial);
    // Ends the choice made with select(), so the next follow() opens the active project again.
    draft.leave();
    EXPECT_EQ(shown(), "Serial");
}

TEST_F(ProjectDraftTests, KeepsWhatWasTypedWhicheverPageOrProjectIsOpened) {
    rename("Northern Light");
    draft.select(serial);
    EXPECT_EQ(shown(), "Serial");
    EXPECT_FALSE(draft.isDirty());
    rename("Second Season");
    store.mutate(film, [](Project& project) { project.production = "Nordfilm"; });
    draft.select(film);
    EXPECT_EQ(shown(), "Northern Light");
    EXPECT_EQ(draft.project()->production, "Nordfilm");
    draft.leave();  // another page
    EXPECT_EQ(shown(), "Northern Light");
    // Named as in the draft: in the store they are still Film and Serial.
    EXPECT_EQ(draft.unsaved(), QStringList({"Northern Light", "Second Season"}));

    // Drops only the edits of the open project. Those of the other one are still there below.
    draft.discard();
    EXPECT_EQ(shown(), "Film");
    EXPECT_EQ(draft.project(), store.project(film));
    draft.select(serial);
    EXPECT_EQ(shown(), "Second Season");
    store.mutate(serial, [&](Project& stored) { draft.carryInto(stored); });
    draft.noteSaved();
    EXPECT_TRUE(draft.unsaved().isEmpty());
    EXPECT_EQ(store.project(serial)->name, "Second Season");
}

TEST_F(ProjectDraftTests, ClosesADeletedProject) {
    draft.select(serial);
    EXPECT_EQ(shown(), "Serial");
    rename("Gone");
    store.remove(serial);
    // Drops the edits along with the project. Without edits, as with the film below, follow()
    // alone notices that it is gone.
    draft.forget(serial);
    EXPECT_EQ(shown(), "Film");
    store.remove(film);
    EXPECT_EQ(shown(), "");
    EXPECT_FALSE(draft.project());
}
