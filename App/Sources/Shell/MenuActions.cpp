/*
 * Carries out the menu commands by asking the parts of AppModel: the controller for cards, the
 * records for reports and copies, the ejector for volumes. Each command reads the current state
 * when it is called and keeps none of its own. If its search finds no match, it ends without a
 * message.
 */
#include "Shell/MenuActions.h"

#include <QFile>
#include <thread>

#include "Files/AppLog.h"
#include "Platform/Desktop.h"

std::optional<VolumeInfo> MenuActions::cardToEject(const QList<CardItemPtr>& items,
                                                   const QList<VolumeInfo>& volumes) {
    // The stage is the outer loop, so a done card at the end of the list still beats a waiting one
    // at its start.
    for (const auto stage : {PipelineStage::done, PipelineStage::waiting})
        for (const CardItemPtr& item : items) {
            const CardState& card = item->state();
            if (card.stage != stage || !card.volume) continue;
            // A mount path can be reused by the next card, so uuid and device name must match as
            // well.
            for (const VolumeInfo& volume : volumes)
                if (volume.mountPath == card.mountPath && volume.uuid == card.volume->uuid &&
                    volume.bsdName == card.volume->bsdName)
                    return volume;
        }
    return std::nullopt;
}

// The switch shows whether cards start by themselves, which lost data prevents although the user wants it.
void MenuActions::toggleAutomation(AppModel& model) {
    // Inverts what the controller reports, not the stored wish, so while it reports off the wish
    // is set to on.
    model.settings.setAutomationOn(!model.controller.automationOn());
    if (model.controller.blockedByDataLoss()) model.select(SidebarItem::today);  // where that is decided
}

void MenuActions::startFirstWaiting(AppModel& model) {
    const QList<CardItemPtr> items = model.controller.items();
    for (const CardItemPtr& item : items)
        if (item->state().readyToStart() && item->state().prepared->preflight.ok())
            return model.controller.startNow(item);
}

void MenuActions::stopAllCountdowns(AppModel& model) {
    // Held here, so that the loop keeps its own list even if stopping a countdown changes the
    // controller's.
    const QList<CardItemPtr> items = model.controller.items();
    for (const CardItemPtr& item : items)
        if (item->state().countdown) model.controller.stopCountdown(item);
}

void MenuActions::openLastReport(AppModel& model) {
    std::optional<CardRecord> last;
    // If the history has no record of the opened card, `last` stays empty and the search below
    // decides.
    if (const auto opened = model.records.opened()) last = model.context->history->record(*opened);
    if (last) return model.records.openReport(*last, [](bool) {});
    const QList<CardRecord> records = model.records.records();
    // Of records with the same time the first in the list stays, since the comparison is strict.
    for (const CardRecord& record : records)
        if (!record.noReportReason() && (!last || record.createdAt > last->createdAt)) last = record;
    if (last) model.records.openReport(*last, [](bool) {});
}

void MenuActions::revealLast(AppModel& model) {
    if (const auto record = model.records.lastRecord()) model.records.showCopies(record->copies);
}

void MenuActions::ejectLastCard(AppModel& model) {
    if (const auto volume = cardToEject(model.controller.items(), model.drives.volumes()))
        model.ejector.requestEject(*volume);
}

void MenuActions::showLog() {
    // Flushing and looking for the file happen off the calling thread. The lambda captures
    // nothing, so it may outlive the caller.
    std::thread([] {
        AppLog::flush();
        if (QFile::exists(AppLog::path())) Desktop::show({AppLog::path()});
    }).detach();
}
