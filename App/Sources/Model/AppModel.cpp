#include "Model/AppModel.h"

bool AppModel::copiesBusy() const {
    const auto& cards = controller.items();
    return std::any_of(cards.begin(), cards.end(),
                       [](const CardItemPtr& item) {
                           const CardState& card = item->state();
                           return card.isRunning() || card.queued || card.countdown;
                       }) ||
           backgroundWork.isRunning() || proxies.isBusy() || maintenance.idleCheckRunning();
}

void AppModel::select(SidebarItem item) {
    if (std::exchange(selection_, item) != item) emit changed();
}
