#pragma once

#include "Automation/CardPipeline.h"

// How cards are prepared and copied, and how long the queue waits for something. Only tests bring their own.
struct CardSteps {
    std::function<PreparedCard(CardPipeline&, const QString& cardRoot,
                               const std::optional<VolumeInfo>& cardVolume, const QUuid& project,
                               const PlanOverrides&)>
        prepare = &CardPipeline::prepare;
    std::function<PipelineResult(CardPipeline&, const PreparedCard&, const PipelineOptions&)> run =
        &CardPipeline::run;

    // Whatever comes so soon after the start was probably there before.
    std::chrono::milliseconds launch = std::chrono::seconds(20);
    // Before a drive is used or asked again that was away, is silent or is being ejected.
    std::chrono::milliseconds pause = std::chrono::seconds(10);
};
