/*
 * Checks what a change of projects does to the cards in the queue: which are planned again, for
 * which project, and whether they may still start by themselves. Each test puts ProjectActions on
 * the controller of a TestQueue and changes projects through it. It then compares the cards' state
 * and, in several tests, how often queue.preparations says a card was prepared. Planning goes on
 * after a call returns, so the tests wait with happens or queue.settled before they read its
 * outcome.
 */
#include "Model/ProjectActions.h"

#include <gtest/gtest.h>

#include "Kit/Eventually.h"
#include "Kit/TestQueue.h"

TEST(ProjectActions, PlansWaitingCardsAgain) {
    TestQueue queue;
    ProjectActions projects(queue.controller);
    const CardItemPtr waiting = queue.add({.name = "A001"}), unreadable = queue.add({.name = "A002"});
    // Set by hand, to show that a failed card is planned again just like a waiting one.
    unreadable->change([](CardState& card) { card.stage = PipelineStage::failed; });
    const auto isPlannedAgain = [&](const CardItemPtr& card, int times) {
        return happens([&] { return queue.preparations(card) == times; });
    };
    // The spaces around the name are cut off before it is stored.
    projects.setLocation("  Köln ", "2026-12-31");
    EXPECT_EQ(projects.active()->locationFor("2026-12-31"), "Köln");
    EXPECT_TRUE(isPlannedAgain(waiting, 2));
    EXPECT_TRUE(isPlannedAgain(unreadable, 2));
    queue.settled(waiting);
    // Set to failed once more after the new planning, so that the switch of projects meets a
    // failed card, too.
    queue.settled(unreadable)->change([](CardState& card) { card.stage = PipelineStage::failed; });
    projects.setActive(queue.context->projects->newProject("Next").id);
    EXPECT_TRUE(isPlannedAgain(waiting, 3));
    EXPECT_TRUE(isPlannedAgain(unreadable, 3));
    projects.planAgain();  // also what is being planned just now
    EXPECT_TRUE(isPlannedAgain(waiting, 4));
}

TEST(ProjectActions, ACardThatWaitsFollowsTheProjectThatCardsGoTo) {
    TestQueue queue;
    ProjectActions projects(queue.controller);
    const QUuid film = queue.project.id, next = queue.context->projects->newProject("Next").id;
    queue.context->projects->setActive(film);
    const CardItemPtr waiting = queue.add({.name = "A001"});
    int times = queue.preparations(waiting);
    // Reads the stage right after the change, before settled lets the planning finish: a card to
    // be planned again must be back at detected by then. The count is compared in both cases, so a
    // preparation that nobody expected fails the test even if the stage didn't show it.
    const auto isPlannedAgain = [&](const std::function<void()>& change) {
        change();
        const bool isAgain = waiting->state().stage == PipelineStage::detected;
        queue.settled(waiting);
        times += isAgain;
        EXPECT_EQ(queue.preparations(waiting), times);
        return isAgain;
    };
    const auto rename = [](Project& project) { project.name = "Other"; };
    // The same edit is made to both projects. It matters only for the active one, which the card
    // is planned for.
    EXPECT_TRUE(isPlannedAgain([&] { projects.edit(film, rename); }));
    EXPECT_FALSE(isPlannedAgain([&] { projects.edit(next, rename); }));
    EXPECT_FALSE(isPlannedAgain([&] { projects.duplicate(*projects.active()); }));
    EXPECT_FALSE(isPlannedAgain([&] { projects.archive(film, true); }));  // it stays the active one
    EXPECT_TRUE(isPlannedAgain([&] { projects.remove(film); }));
    EXPECT_EQ(projects.active()->id, next);
}

TEST(ProjectActions, OnlyACardThatSomebodyHeldWaitsInTheNextProject) {
    TestQueue queue;
    ProjectActions projects(queue.controller);
    queue.controller.setAutomationOn(true);
    // Long enough that no card starts by itself while the test runs.
    queue.controller.setCountdownSeconds(1000);
    projects.remove(queue.project.id);
    const CardItemPtr early = queue.add({.name = "A001"});
    EXPECT_EQ(early->state().stage, PipelineStage::failed);  // there is no project
    projects.newProject("Film");
    EXPECT_TRUE(happens([&] { return early->state().countdown == 1000; }));

    const CardItemPtr held = queue.add({.name = "B001"}), corrected = queue.add({.name = "C001"});
    // One countdown is stopped by hand, one card gets another letter. Both count as held, so the
    // new project gives them no countdown, while the untouched early gets its 1000 seconds again.
    queue.controller.stopCountdown(held);
    queue.controller.change(corrected, [](PlanOverrides& overrides) { overrides.letter = "D"; });
    projects.setActive(queue.context->projects->newProject("Next").id);
    for (const CardItemPtr& card : {early, held, corrected}) queue.settled(card);
    EXPECT_EQ(early->state().countdown, 1000);
    EXPECT_FALSE(held->state().countdown);
    EXPECT_FALSE(corrected->state().countdown);
    EXPECT_TRUE(corrected->state().message);  // says why
}

TEST(ProjectActions, ACardThatWasStartedForADeletedProjectWaits) {
    TestQueue queue;
    ProjectActions projects(queue.controller);
    const CardItemPtr running = queue.add({.name = "A001"}), queued = queue.add({.name = "A002"});
    queue.controller.startNow(running);
    queue.controller.startNow(queued);
    const QUuid next = queue.context->projects->newProject("Next").id;
    // A card that was already started keeps its project when another becomes active: it is still
    // prepared once, for the old one. Only the removal below plans it anew and takes it out of the
    // queue.
    projects.setActive(next);
    EXPECT_EQ(queued->state().prepared->projectID, queue.project.id);
    EXPECT_EQ(queue.preparations(queued), 1);
    projects.remove(queue.project.id);
    EXPECT_EQ(queue.settled(queued)->state().prepared->projectID, next);
    EXPECT_FALSE(queued->state().queued);
    EXPECT_TRUE(queued->state().message);  // says why
    queue.finish(running, CardStatus::verified);
    // The running card has made room, so a card still in the queue would start now. Proving that
    // it doesn't takes the whole second.
    EXPECT_FALSE(happens([&] { return queue.isCopying(queued); }, std::chrono::seconds(1)));
    queue.controller.startNow(queued);
    queue.finish(queued, CardStatus::verified);
}

TEST(ProjectActions, ANewProjectTakesNoDrivesOver) {
    TestQueue queue;
    queue.context->projects->mutate(queue.project.id, [](Project& project) {
        project.destinations = {{.volumeUUID = "ONE"}};
        project.targets.fps = "25";
    });
    ProjectActions projects(queue.controller);
    // The second argument names the project whose settings are taken over. The frame rate comes
    // along, the destinations don't.
    const Project next = projects.newProject("Next", queue.project.id);
    EXPECT_EQ(projects.active(), next);
    EXPECT_EQ(next.targets.fps, "25");
    EXPECT_TRUE(next.destinations.isEmpty());
}
