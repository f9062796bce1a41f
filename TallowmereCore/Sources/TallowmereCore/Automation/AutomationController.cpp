/*
 * Joins the parts that take a card from its arrival to the finished backup, and gives the rest of
 * the program one object to talk to. The parts share a CardBoard with the cards and the notes on
 * them, and Private wires them together. What the watcher reports goes over the main thread to
 * CardArrival; CardPreparation plans and starts cards, also when a countdown has run out, and
 * CopyScheduler reports the end of a run to ended(). Set the callbacks first, then call start().
 * Many methods only pass a call on, but the rules for holding and releasing countdowns are kept
 * here.
 */
#include "Automation/AutomationController.h"

#include "Automation/CardArrival.h"
#include "Automation/DriveRemounts.h"
#include "Cards/ShootDay.h"
#include "Files/AppLog.h"
#include "Files/JSONStore.h"
#include "Platform/Memory.h"
#include "Platform/Preferences.h"
#include "Support/ScreenshotDemo.h"

// Owns the parts. Some need each other in a circle: the scheduler and the countdowns call the
// preparation, which is built with both of them. The lambdas solve that by reaching for the member
// only when they run, so none may be called before all members are built.
struct AutomationController::Private {
    Private(AutomationController& queue, ContextPtr context, CardSteps steps)
        : queue(queue), board(std::move(context), std::move(steps)) {}

    AutomationController& queue;
    // Has to stay ahead of the parts that are built with it. Members are destroyed in reverse
    // order, so it also outlives them.
    CardBoard board;
    CardStandings standings{board};
    CardList list{board, standings};
    DiskWatcher watcher;
    BackupRechecks backups{board};
    CopyScheduler scheduler{board, [this](const CardItemPtr& card) { ended(card); },
                            [this](const CardItemPtr& card) { preparation.prepare(card); }};
    Countdowns countdowns{board, [this](const CardItemPtr& card) { preparation.start(card); }};
    DestinationDrives drives{board, watcher, [this](const CardItemPtr& card) { preparation.prepare(card); }};
    // Stands below the countdowns, the scheduler and the backups that it is built with, and above
    // the retries and the arrival that are built with it. Moving it would hand out parts that do
    // not exist yet.
    CardPreparation preparation{board, countdowns, scheduler, backups, [this] { drives.projectChanged(); }};
    CopyRetries retries{board, preparation};
    CardArrival arrival{board, watcher, drives, backups, preparation, retries};
    DriveRemounts remounts{board, drives, retries, [this](const DiskInfo& disk) { arrival.mounted(disk); }};

    // The card must have a result, which is read here without a check. The files are forgotten
    // only after the callback and the other parts have had their turn with the card's state.
    void ended(const CardItemPtr& card) {
        backups.records.remove(card->state().result->record.id);  // it is looked at afresh
        arrival.runEnded(card);  // first: nobody shall hear that it is safe when it may hold more by now
        if (queue.onFinished) queue.onFinished(card);
        retries.runEnded(card);
        remounts.look();
        card->change([](CardState& state) { state.forgetFiles(); });
        // The threads of the copy still end.
        QTimer::singleShot(board.steps.pause, &board, [] { std::thread(Memory::giveBack).detach(); });
    }

    // A copy that was cut off when the program ended, however that came, goes on.
    void closeInterrupted() {
        History& history = *board.context->history;
        // Picked by their status before the history closes them. This has to run before the first
        // new copy, which would otherwise be taken for one that was cut off.
        QList<CardRecord> interrupted = history.cards();
        interrupted.removeIf([](const CardRecord& card) { return card.status != CardStatus::copying; });
        preparation.resumeLater(interrupted);
        history.closeInterrupted();
    }

    // Earlier releases forgot cards after a week. What they no longer named stays unnamed.
    void leaveOldCards() {
        History& history = *board.context->history;
        // The flag is set as the very last step, so this happens once for a history, and again
        // from the beginning if the program ends on the way.
        if (history.data().keepsOpen) return;
        // 168 hours back. The whole day on which that moment falls still counts as recent. Days
        // are compared as text, so their form has to sort by date. Where a card has furtherDays,
        // the list must not be empty, and its last entry has to be the latest.
        const Date before = board.context->clock->now() - std::chrono::hours(24 * 7);
        const QString day = ShootDay::day(before);
        const auto active = board.context->projects->active();
        // Gathered first and hidden in one call after the loop, so that the history does not
        // change while its records are walked through.
        QList<QUuid> old;
        const History::Open open = history.open();
        for (const SharedRecord& card : open.needingCard + open.others) {
            const bool isRecent = card->createdAt >= before || card->day >= day ||
                                  (card->furtherDays && card->furtherDays->last() >= day);
            // Such a card stays on show however old it is: it belongs to the active project, does
            // not need its card and was not yet safe to format. Without an active project only the
            // age decides.
            const bool wasNamed =
                active && card->projectID == active->id && !card->needsItsCard() && !card->wasSafeToFormat();
            if (!isRecent && !wasNamed) old << card->id;
        }
        history.hide(old);
        for (const CardSight& sight : history.seen.cards())
            // They named drives with clips that somebody has, and not what is on them.
            if (sight.seenAt < before || (sight.isRead && sight.files.isEmpty()))
                history.seen.takeOff(sight.id, sight.day);
        history.update([](HistoryData& data) { data.keepsOpen = true; });
    }

    // Hands what the watcher tells to the main thread.
    template <class... Values>
    auto told(void (CardArrival::*event)(Values...)) {
        // The values are captured as copies, because the event is handled later than it is told.
        // The QPointer ties the posted call to the board, which goes together with the arrival
        // that the call uses.
        return [this, event, alive = QPointer<CardBoard>(&board)](Values... values) {
            MainThread::post(alive, [this, event, values...] { (arrival.*event)(values...); });
        };
    }
};

AutomationController::AutomationController(ContextPtr context, CardSteps steps)
    : d(std::make_unique<Private>(*this, std::move(context), std::move(steps))) {
    const Date now = this->context()->clock->now();
    // Lost sights of cards weigh more than unsaved data: the loss is noted as unsaved only if no
    // sights were lost and JSONStore lost nothing but what was unsaved.
    const bool hasLostCards = this->context()->history->hasLostSeenCards();
    if (JSONStore::essentialDataLost() || hasLostCards)
        this->context()->history->seen.noteLoss({.day = ShootDay::day(now),
                                                 .noticedAt = now,
                                                 .isUnsaved = !hasLostCards && JSONStore::onlyUnsavedLost()});
    // While a data loss blocks it, the automation begins switched off, whatever the standard value
    // says.
    d->preparation.automationOn = Preferences::automationOn.standard && !blockedByDataLoss();
    connect(&d->board, &Observable::changed, this, &Observable::changed);
    // These lambdas read the callback only when something happens, so it may be set after
    // construction or be missing. onCopied is different: start() hands a copy of it to the
    // scheduler, so it has to be set before.
    d->drives.onProjectChanged = [this] {
        if (onProjectChanged) onProjectChanged();
    };
    d->arrival.onDetected = [this](const CardItemPtr& card) {
        if (onDetected) onDetected(card);
    };
    d->preparation.onBlocked = [this](const CardItemPtr& card, const QList<Issue>& issues) {
        if (onBlocked) onBlocked(card, issues);
    };
}

// Defined here because the unique_ptr can delete Private only where that type is complete.
AutomationController::~AutomationController() = default;

// The order counts. Interrupted copies and old cards are settled and the protected drives
// refreshed before the watcher starts, so that the first disks it reports meet a history that is
// in order.
void AutomationController::start(bool scanExisting) {
    d->scheduler.onCopied = onCopied;
    d->closeInterrupted();
    d->leaveOldCards();
    d->drives.refreshProtected();
    // Takes the raw pointer, as the lambda may run away from the main thread and must not touch
    // the controller there. It only posts; arrival.begin() runs on the main thread, tied to the
    // board.
    const auto begun = [d = d.get(), scanExisting,
                        alive = QPointer<CardBoard>(&d->board)](const QList<DiskInfo>& mounted) {
        MainThread::post(alive, [=] { d->arrival.begin(mounted, scanExisting); });
    };
    d->watcher.start({.begun = begun,
                      .mounted = d->told(&CardArrival::mounted),
                      .unmounted = d->told(&CardArrival::unmounted),
                      .gone = d->told(&CardArrival::gone),
                      .heldBack = d->told(&CardArrival::heldBack)});
    d->remounts.start();
}

const ContextPtr& AutomationController::context() const {
    return d->board.context;
}

DiskWatcher& AutomationController::watcher() {
    return d->watcher;
}

const QList<CardItemPtr>& AutomationController::items() const {
    return d->board.items();
}

CardItemPtr AutomationController::item(const QUuid& id) const {
    return d->board.item(id);
}

CardItemPtr AutomationController::itemOf(const CardRecord& record) const {
    return d->board.itemOf(record);
}

CardItemPtr AutomationController::leftOut(const QUuid& sight) const {
    return d->board.leftOut(sight);
}

qint64 AutomationController::revision() const {
    return d->board.revision();
}

const QMap<QUuid, BackupCheck>& AutomationController::recordChecks() const {
    return d->backups.records;
}

QMap<QString, QString> AutomationController::heldBack() const {
    return d->arrival.heldBack();
}

const std::optional<LText>& AutomationController::destinationNote() const {
    return d->drives.note();
}

bool AutomationController::devicesInUse() const {
    return std::ranges::any_of(items(),
                               [](const CardItemPtr& card) { return isBusy(situationOf(card->state())); });
}

const CardStandings& AutomationController::standings() const {
    return d->standings;
}

const CardList& AutomationController::cards() const {
    return d->list;
}

bool AutomationController::automationOn() const {
    return d->preparation.automationOn;
}

// The new value is stored first, since resumeCountdowns() asks for it. Switching off stops the
// running countdowns and marks their cards with waitsForSwitch; switching on starts exactly the
// marked ones again, if they are still ready. A card that the user has stopped by hand has no mark
// and stays stopped.
void AutomationController::setAutomationOn(bool on) {
    if (std::exchange(d->preparation.automationOn, on) == on) return;
    const QList<QUuid> stopped = on ? QList<QUuid>() : holdCountdowns();
    QList<QUuid> released;
    for (const CardItemPtr& card : items()) {
        // holdCountdowns() went through stopCountdown(), which marks a card as held by the user.
        // Here that is turned round: the switch holds it, not the user.
        CardNotes& notes = d->board.notes(card);
        if (stopped.contains(card->id())) {
            notes.waitsForSwitch = true;
            notes.isHeld = false;
        }
        if (on && std::exchange(notes.waitsForSwitch, false)) released << card->id();
    }
    resumeCountdowns(released);
    d->board.announce();
}

qint64 AutomationController::countdownSeconds() const {
    return d->countdowns.seconds;
}

void AutomationController::setCountdownSeconds(qint64 seconds) {
    if (std::exchange(d->countdowns.seconds, seconds) != seconds) d->board.announce();
}

void AutomationController::setGlobal(const GlobalSettings& settings) {
    // A copy from before the change; a reference could show the new settings and make the
    // comparisons below useless.
    const GlobalSettings before = context()->global();
    context()->setGlobal(settings);
    // Only a higher limit can let waiting cards start at once. A lower one leaves the running
    // copies alone.
    if (settings.parallelCards() > before.parallelCards()) d->scheduler.pump();
    // On bools, > is true only for the step from off to on. The list of excluded drives counts
    // with any change, as drives may drop out or come back.
    if (settings.autoDestinations > before.autoDestinations ||
        settings.neverDestination != before.neverDestination)
        chooseDestinations();  // and plan cards anew that would go elsewhere
}

bool AutomationController::blockedByDataLoss() const {
    return d->preparation.isBlockedByDataLoss();
}

LText AutomationController::dataLossNote() {
    return CardPreparation::dataLossNote();
}

// Both stores have to be told, for each keeps its own loss. The automation is not switched on by
// this; that takes a call of setAutomationOn().
void AutomationController::acceptDataLoss() {
    JSONStore::acceptLoss();
    context()->history->seen.acceptLoss();
    // Whole files take the place of the damaged ones, or the next start would ask again.
    context()->history->save();
    context()->projects->save();
    // Only the note about the loss is cleared. Other messages on cards still hold.
    for (const CardItemPtr& card : items())
        if (card->state().message == dataLossNote())
            card->change([](CardState& state) { state.message.reset(); });
    d->board.announce();
}

// A queued card keeps the plan it was queued with, as long as its project exists. If the project
// is gone, the card is planned anew even in the queue.
void AutomationController::prepare(const CardItemPtr& card) {
    const CardState& state = card->state();
    const bool hasProject = state.prepared && context()->projects->project(state.prepared->projectID);
    if (!state.queued || !hasProject) d->preparation.prepare(card);
}

void AutomationController::startNow(const CardItemPtr& card) {
    d->preparation.start(card);
}

// Works on a copy of the list, so that starting cards cannot disturb the loop. Cards with equal
// sort keys keep the order they have on the board.
void AutomationController::startAll() {
    QList<CardItemPtr> ready = items();
    ready.removeIf([](const CardItemPtr& card) { return !card->state().readyToStart(); });
    std::stable_sort(ready.begin(), ready.end(), [](const CardItemPtr& a, const CardItemPtr& b) {
        return a->state().sortKey() < b->state().sortKey();
    });
    for (const CardItemPtr& card : std::as_const(ready)) startNow(card);
}

// isHeld outlasts the countdown, so that the card does not run off when it is planned anew.
// waitsForSwitch is cleared, or switching the automation on would start a card that the user has
// stopped.
void AutomationController::stopCountdown(const CardItemPtr& card) {
    d->board.notes(card).isHeld = true;
    d->board.notes(card).waitsForSwitch = false;
    d->countdowns.stop(card);
    d->board.change(card, [](CardState& state) { state.countdownStopped = true; });
}

// Does nothing for a card that is running or queued, as its plan is in use. Otherwise the card is
// stopped before the edit and planned anew after it, so that no countdown can start it with
// half-changed details.
void AutomationController::change(const CardItemPtr& card, const std::function<void(PlanOverrides&)>& edit) {
    if (card->state().isRunning() || card->state().queued) return;
    stopCountdown(card);
    d->board.notes(card).whyItWaits =
        text("Du hast Angaben dieser Karte geändert. Bitte prüfen, dann starten.",
             "You changed details of this card. Please check them, then start it.");
    // Earlier wishes to start by itself, also from an interrupted copy, are dropped: they were
    // meant for the old details, and the user is asked to check the new ones.
    d->board.notes(card).startWhenReady = false;
    d->board.notes(card).interrupted.reset();
    card->change([&](CardState& state) { edit(state.overrides); });
    prepare(card);
}

// Unlike change(), this neither stops the countdown nor plans the card anew.
void AutomationController::setOptions(const CardItemPtr& card,
                                      const std::function<void(PipelineOptions&)>& edit) {
    d->board.change(card, [&](CardState& state) { edit(state.options); });
}

void AutomationController::copyAnyway(const CardItemPtr& card) {
    d->preparation.copyAnyway(card);
}

bool AutomationController::isThere(const CardItemPtr& card) const {
    return d->retries.isThere(card);
}

bool AutomationController::canRetry(const CardItemPtr& card) const {
    return d->retries.canRetry(card);
}

void AutomationController::retry(const CardItemPtr& card) {
    d->retries.retry(card);
}

// A running copy is left alone unless stopRunningCopy is true. Stopping it only gives the signal:
// the run ends in its own time and then comes through ended(). A card that is not running is
// cancelled by the preparation.
void AutomationController::cancel(const CardItemPtr& card, bool stopRunningCopy) {
    const CardState& state = card->state();
    if (state.isRunning()) {
        if (!stopRunningCopy) return;
        const CopyProgress progress = state.progress.value_or(CopyProgress());
        AppLog::write(u"card %1 stopped by the user (%2, %3 of %4 files)"_s.arg(
            state.logName(), rawValue(state.stage), QString::number(progress.filesDone),
            QString::number(progress.filesTotal)));
        // userStopped is set before the signal, so that whoever handles the end of the run can
        // already tell the user's wish from a failure. A running card must have a pipeline, which
        // is used here without a check.
        CardNotes& notes = d->board.notes(card);
        notes.userStopped = true;
        notes.pipeline->cancel->cancel();
        return d->board.announce();
    }
    d->preparation.cancel(card);
}

// Uses the same cancel token as cancel(), but leaves userStopped alone. The stage is checked
// because in any other stage the signal would hit the copy instead of the analysis.
void AutomationController::skipAnalysis(const CardItemPtr& card) {
    const auto pipeline = d->board.notes(card).pipeline;
    if (card->state().stage != PipelineStage::analysing || !pipeline) return;
    pipeline->cancel->cancel();
    d->board.change(card, [](CardState& state) {
        state.message = text("Analyse wird übersprungen …", "Skipping analysis …");
    });
}

// Without effect while the card is running; it has to be stopped first.
void AutomationController::remove(const CardItemPtr& card) {
    if (card->state().isRunning()) return;
    d->preparation.cancel(card);
    // A card with a result leaves the board altogether. One without is only marked as cancelled
    // and its sight is taken off, if it has one.
    if (card->state().result) return d->board.remove(card);
    d->board.change(card, [](CardState& state) {
        state.stage = PipelineStage::cancelled;
        state.forgetFiles();
    });
    if (card->state().sight) takeOff(*card->state().sight);
}

void AutomationController::takeOff(const QUuid& sight) {
    d->board.takeOff(sight);
}

void AutomationController::hide(const QList<QUuid>& records) {
    context()->history->hide(records);
    d->board.announce();
}

// Takes off the sights that belong to this record as well, or the card would still show through
// them. A sight of a card that is in the reader stays, because the card is really there.
void AutomationController::hideCard(const QUuid& id) {
    for (const CardSight& sight : context()->history->seen.cards())
        if (const auto record = standings().recordOf(sight);
            record && record->id == id && !standings().isInReader(sight))
            takeOff(sight.id);
    hide({id});
}

void AutomationController::addManually(const QString& folder) {
    d->arrival.addManually(folder);
}

// The arrival has to know first: once the watcher mounts the disk, its report comes back to the
// arrival.
void AutomationController::mountHeldBack(const QString& bsdName) {
    d->arrival.takeHeldBack(bsdName);
    d->watcher.mountNormally(bsdName);
}

void AutomationController::dismissHeldBack(const QString& bsdName) {
    d->arrival.dismissHeldBack(bsdName);
}

void AutomationController::useAsDestination(const VolumeInfo& volume) {
    d->drives.use(volume);
}

void AutomationController::chooseDestinations() {
    d->drives.choose();
}

void AutomationController::refreshProtected() {
    d->drives.refreshProtected();
}

void AutomationController::recheckBackups(double minInterval) {
    d->backups.check(minInterval);
}

// Gives IDs instead of cards, since a card may have left the board by the time resumeCountdowns()
// gets them. Cards without a running countdown are not touched, so one that was stopped earlier is
// not started again by the pair.
QList<QUuid> AutomationController::holdCountdowns() {
    QList<QUuid> held;
    for (const CardItemPtr& card : items()) {
        if (!card->state().countdown) continue;
        stopCountdown(card);
        held << card->id();
    }
    return held;
}

void AutomationController::resumeCountdowns(const QList<QUuid>& cards) {
    for (const QUuid& id : cards) {
        const CardItemPtr card = item(id);
        if (!card) continue;
        d->board.notes(card).isHeld = false;  // also if it is planned anew just now
        // A card that is not ready yet has at least lost its hold above, and one that is already
        // counting does not begin again. If the automation was switched off meanwhile, the card is
        // marked instead, and setAutomationOn(true) takes it up.
        if (!card->state().readyToStart() || card->state().countdown) continue;
        if (automationOn())
            d->countdowns.start(card);
        else
            d->board.notes(card).waitsForSwitch = true;
    }
}

// Replaces all cards on the board, so it does nothing outside the demo.
void AutomationController::showScreenshotDemo(const QList<CardItemPtr>& items) {
    if (ScreenshotDemo::isOn()) d->board.replace(items);
}
