#pragma once

#include "Automation/CardPipeline.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"

// A production whose cards take the road through the whole core, as in the application. Its drives are disk
// images that stand for real ones.
//
//     TestProduction film;
//     TestProduction::shoot(card, "A001C001_260301AB");
//     const PipelineResult result = film.offload(card, {&driveA, &driveB});
class TestProduction {
public:
    using Drives = QList<const TestDrive*>;
    using OnEvent = std::function<void(CardPipeline&, const PipelineEvent&)>;

    TestProduction();
    ~TestProduction();
    TestProduction(const TestProduction&) = delete;
    TestProduction& operator=(const TestProduction&) = delete;

    // A clip of a Sony camera that can be played, 10 kB to 3 MB for each second. Clips with different seeds
    // have different pictures.
    static void shoot(const TestDrive& card, const QString& clip, int seed = 0, int megabits = 4);

    Project project() const { return *context->projects->project(projectID); }
    CardRecord record(const QUuid& id) const { return *context->history->record(id); }

    PreparedCard prepare(const TestDrive& card, const Drives& drives, const PlanOverrides& overrides = {});
    PipelineResult run(const PreparedCard& card, const PipelineOptions& options = {},
                       const OnEvent& onEvent = nullptr);
    PipelineResult offload(const TestDrive& card, const Drives& drives, const OnEvent& onEvent = nullptr);

    // What a new start of the application finds.
    void restart();

    std::chrono::duration<double> patience{devicePatience};
    ContextPtr context;

private:
    const TemporaryFolder support;
    const QUuid projectID;
};
