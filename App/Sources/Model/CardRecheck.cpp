/*
 * Takes one card through a new check of its copies. start() claims the reading, sends the check to
 * the background with copies of the card and the volume list, and back on the main thread turns
 * the outcome into a text for people. What is found goes into the history while still in the
 * background.
 */
#include "Model/CardRecheck.h"

#include "Design/Fmt.h"
#include "Model/Maintenance.h"
#include "Reports/DayClose.h"
#include "Support/InBackground.h"

namespace {

// Findings about single copies are noted even if the check as a whole fails, but the date of the
// last check is set only when it passed.
DayCloseResult check(const CardRecord& card, const QList<VolumeInfo>& volumes, History& history) {
    const DayCloseResult result = DayClose::check({card}, volumes, nullptr, std::nullopt);
    for (const DayCloseResult::CopyCheck& copy : result.checks)
        if (copy.forHistory) history.noteCheck(*copy.forHistory);
    if (result.passed())
        history.modify(card.id, [](CardRecord& stored) { stored.lastMHLCheck = currentDate(); });
    return result;
}

QString textOf(const DayCloseResult& result) {
    if (result.complete()) return ui(u"✓ Alle Kopien sind unverändert."_s, u"✓ All copies are unchanged."_s);
    QStringList messages;
    if (result.isStopped)
        messages << ui(u"Nicht zu Ende geprüft: Eine Platte wurde ausgeworfen."_s,
                       u"Not checked to the end: a drive was ejected."_s);
    for (const Issue& issue : result.issues) messages << issue.message.current();
    return messages.join(u'\n');
}

}  // namespace

CardRecheck::CardRecheck(const ContextPtr& context, const DriveList& drives, BackgroundWork& backgroundWork,
                         Maintenance& maintenance)
    : context(context), drives(drives), backgroundWork(backgroundWork), maintenance(maintenance) {}

// The check that runs while nobody uses the computer gives way.
bool CardRecheck::canStart() const {
    return !running_ && (!backgroundWork.isReading() || maintenance.idleCheckRunning());
}

void CardRecheck::start(const CardRecord& card) {
    if (!canStart()) return;
    maintenance.stopIdleCheck();
    running_ = card.id;
    result_.reset();
    work = backgroundWork.beginReading();
    emit changed();
    const auto read = [context = context, card, volumes = drives.volumes()] {
        return check(card, volumes, *context->history);
    };
    inBackground(this, read, [this, id = card.id](const DayCloseResult& result) {
        // Both are released before the signal, so that whoever asks canStart() on hearing it is no
        // longer held back by this check.
        running_.reset();
        work.reset();
        result_ = Result{id, textOf(result), result.complete()};
        emit changed();
    });
}
