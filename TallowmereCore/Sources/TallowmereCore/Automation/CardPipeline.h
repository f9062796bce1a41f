#pragma once

#include "Automation/PipelineRecords.h"
#include "Automation/TallowmereContext.h"
#include "Planning/PlanOverrides.h"
#include "Support/CancelToken.h"
#include "Support/TimedCall.h"

// One card from its preparation to its result. The card queue makes a new pipeline for every preparation.
class CardPipeline {
public:
    explicit CardPipeline(ContextPtr context) : context(std::move(context)) {}

    const ContextPtr context;
    // Ends a copy. Once everything is copied, it only skips the analysis of the clips.
    const std::shared_ptr<CancelToken> cancel = std::make_shared<CancelToken>();
    // Called on threads of the run.
    std::function<void(const PipelineEvent&)> onEvent;
    // How long a card or a drive may go without a sign of life.
    std::chrono::duration<double> patience{devicePatience};

    // Scans and plans the card and looks at the drives. Throws when there is no project or the card can't be
    // read.
    PreparedCard prepare(const QString& cardRoot, const std::optional<VolumeInfo>& cardVolume,
                         const QUuid& projectID, const PlanOverrides& overrides);

    // Copies, proves, lists, tests, reports and locks. Blocks until the card is through, and never throws.
    PipelineResult run(const PreparedCard& card, const PipelineOptions& options);

    // What the card's first clip is recorded in; none when it can't be told.
    static std::optional<QString> mediaFormat(const CardPlan& plan, const QString& cardRoot);
};
