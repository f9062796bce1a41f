#include "Projects/ProjectDraft.h"

#include <gtest/gtest.h>

TEST(ProjectDraft, TakesOverWhatIsStoredAndKeepsTheEdits) {
    Project stored("Northern Light");
    ProjectDraft draft;
    draft.open(stored);
    EXPECT_FALSE(draft.isDirty());
    draft.edit([](Project& project) { project.production = "Film"; });

    stored.dayNumbers["2026-12-31"] = 1;
    stored.name = "Südwind";
    draft.takeOver(stored);
    EXPECT_TRUE(draft.isDirty());
    EXPECT_EQ(draft.project().production, "Film");
    EXPECT_EQ(draft.project().name, "Südwind");

    stored.dayNumbers["2027-01-01"] = 2;  // nobody has told the draft yet
    draft.carryInto(stored);
    EXPECT_EQ(stored.production, "Film");
    EXPECT_EQ(stored.name, "Südwind");
    EXPECT_EQ(stored.dayNumbers.size(), 2);
}

TEST(ProjectDraft, IsDirtyAfterAnyEdit) {
    ProjectDraft draft;
    draft.open(Project("Northern Light"));
    draft.edit([](Project& project) { project.name = "Northern Light"; });
    EXPECT_TRUE(draft.isDirty());
    draft.open(draft.project());
    EXPECT_FALSE(draft.isDirty());
}
