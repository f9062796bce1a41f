#pragma once

#include "Automation/CardPipeline.h"

// How cards are prepared and copied. Only tests bring their own.
struct CardSteps {
    std::function<PreparedCard(CardPipeline&, const QString& cardRoot,
                               const std::optional<VolumeInfo>& cardVolume, const QUuid& project,
                               const PlanOverrides&)>
        prepare = &CardPipeline::prepare;
    std::function<PipelineResult(CardPipeline&, const PreparedCard&, const PipelineOptions&)> run =
        &CardPipeline::run;
};
