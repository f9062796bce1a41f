#include "Model/ProjectActions.h"

#include <gtest/gtest.h>

#include "Kit/Eventually.h"
#include "Kit/TestQueue.h"

TEST(ProjectActions, PlansWaitingCardsAgain) {
    TestQueue queue;
    ProjectActions projects(queue.controller);
    const CardItemPtr waiting = queue.add({.name = "A001"}), unreadable = queue.add({.name = "A002"});
    unreadable->change([](CardState& card) { card.stage = PipelineStage::failed; });
    const auto isPlannedAgain = [&](const CardItemPtr& card, int times) {
        return happens([&] { return queue.preparations(card) == times; });
    };
    projects.setLocation("  Köln ", "2026-12-31");
    EXPECT_EQ(projects.active()->locationFor("2026-12-31"), "Köln");
    EXPECT_TRUE(isPlannedAgain(waiting, 2));
    queue.settled(waiting);
    projects.setActive(queue.context->projects->newProject("Next").id);
    EXPECT_TRUE(isPlannedAgain(waiting, 3));
    EXPECT_TRUE(isPlannedAgain(unreadable, 2));
    projects.planAgain();  // also what is being planned just now
    EXPECT_TRUE(isPlannedAgain(waiting, 4));
}

TEST(ProjectActions, ANewProjectTakesNoDrivesOver) {
    TestQueue queue;
    queue.context->projects->mutate(queue.project.id, [](Project& project) {
        project.destinations = {{.volumeUUID = "ONE"}};
        project.targets.fps = "25";
    });
    ProjectActions projects(queue.controller);
    const Project next = projects.newProject("Next", queue.project.id);
    EXPECT_EQ(projects.active(), next);
    EXPECT_EQ(next.targets.fps, "25");
    EXPECT_TRUE(next.destinations.isEmpty());
}
