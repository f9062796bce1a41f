#pragma once

#include "Automation/CardPipeline.h"
#include "Kit/TemporaryFolder.h"

// A production whose cards take the road through the whole core, as in the application. Its drives are disk
// images that stand for real ones.
//
//     TestProduction film;
//     film.shoot(card.path(), "A001C001_260301AB");
//     const PipelineResult result = film.offload(card.path(), {driveA.path(), driveB.path()});
class TestProduction {
public:
    using OnEvent = std::function<void(CardPipeline&, const PipelineEvent&)>;

    // Without a folder, the application starts for the first time.
    explicit TestProduction(const QString& supportFolder = {});
    ~TestProduction();
    TestProduction(const TestProduction&) = delete;
    TestProduction& operator=(const TestProduction&) = delete;

    // A clip of a Sony camera that can be played: two seconds. Another seed gives other pictures.
    static void shoot(const QString& card, const QString& clip, int seed = 0, int megabits = 4);

    Project project() const { return *context->projects->project(projectID); }
    CardRecord record(const QUuid& id) const { return *context->history->record(id); }

    PreparedCard prepare(const QString& card, const QStringList& drives, const PlanOverrides& overrides = {});
    PipelineResult run(const PreparedCard& card, const PipelineOptions& options = {},
                       const OnEvent& onEvent = nullptr);
    PipelineResult offload(const QString& card, const QStringList& drives, const OnEvent& onEvent = nullptr);

    // What the application finds when it starts again.
    void restart();
    // From now on reports have no PDF, which takes longer than all else.
    void leaveOutPDF();

    std::chrono::duration<double> patience{devicePatience};
    ContextPtr context;

private:
    const TemporaryFolder ownSupport;
    const QString support;
    QUuid projectID;
};
