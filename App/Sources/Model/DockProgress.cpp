/*
 * Sums up the queue and today's records in one state for the launcher, and passes it on only when
 * it differs from the last one shown.
 */
#include "Model/DockProgress.h"

DockProgress::DockProgress(const AutomationController& controller, const CardRecords& records)
    : controller(controller), records(records) {}

void DockProgress::updateDock() {
    Notices::LauncherState state;
    const auto isCopied = [](const CardItemPtr& item) {
        const PipelineStage stage = item->state().stage;
        return stage == PipelineStage::copying || stage == PipelineStage::verifying ||
               stage == PipelineStage::secondRead;
    };
    const auto& items = controller.items();
    // The first card in the queue that is copied or read back gives the progress. Without one it
    // stays unset.
    if (const auto item = std::ranges::find_if(items, isCopied); item != items.end())
        if (const auto& progress = (*item)->state().progress) state.progress = progress->fraction();
    for (const CardRecord& record : records.records(CardRecords::today())) {
        const auto kind = records.state(record).kind;
        if (kind == CardVisualState::error || kind == CardVisualState::warning) ++state.count;
    }
    const TrafficLight light = controller.worstStatus();
    // Set only on the step to error: if the light stays at error, the next call clears it again.
    state.urgent = light == TrafficLight::error && lastLight != TrafficLight::error;
    lastLight = light;
    if (state != shown) Notices::showOnLauncher(state);
    shown = state;
}
