#pragma once

#include "Model/AppModel.h"

// What the menus do with the cards. An action that finds nothing to act on does nothing.
namespace MenuActions {

void toggleAutomation(AppModel& model);
void startFirstWaiting(AppModel& model);
void stopAllCountdowns(AppModel& model);
void openLastReport(AppModel& model);  // of the card whose details are open, else of the newest
void revealLast(AppModel& model);      // the copies of the newest card, in the file manager
void ejectLastCard(AppModel& model);
void showLog();

// The card that finished last, else one that waits, as it is mounted now. By now another card may be mounted
// at its place, which must stay.
std::optional<VolumeInfo> cardToEject(const QList<CardItemPtr>& items, const QList<VolumeInfo>& volumes);

}  // namespace MenuActions
