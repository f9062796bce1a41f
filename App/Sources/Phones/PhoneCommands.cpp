/*
 * Carries out what phones ask of the queue. Each command finds its card or job by the id that
 * PhoneCards gave it, checks whether the request fits the state, and then calls the controller.
 * Refusals are thrown as RemoteError with a text for the phone. After a start the state is read
 * once more, because the queue may have declined.
 */
#include "Phones/PhoneCommands.h"

#include "Phones/PhoneCards.h"
#include "Support/Text.h"

namespace {

RemoteError cardNotFound() {
    return RemoteError::notFound(RL(u"Karte nicht gefunden."_s, u"Card not found."_s));
}

RemoteError notReady() {
    return RemoteError::rejected(RL(u"Die Karte ist noch nicht bereit."_s, u"The card is not ready yet."_s));
}

// Looks through finished items as well, so that a stopped job can be found and retried.
CardItemPtr findJob(const PhoneParts& app, const QString& id) {
    for (const CardItemPtr& item : app.controller.items())
        if (PhoneCards::textOf(item->id()) == id) return item;
    return nullptr;
}

CardItemPtr job(const PhoneParts& app, const QString& id) {
    if (const CardItemPtr item = findJob(app, id)) return item;
    throw RemoteError::notFound(RL(u"Job nicht gefunden."_s, u"Job not found."_s));
}

// Ids are made from the present queue, just as for the tiles. Finished items are passed over,
// since an earlier item of the same volume could have the same id.
CardItemPtr openCard(const PhoneParts& app, const QString& id) {
    const QList<CardItemPtr>& queue = app.controller.items();
    for (const CardItemPtr& item : queue)
        if (!item->state().isFinished() && PhoneCards::idOf(item->state(), queue) == id) return item;
    throw cardNotFound();
}

// The queue starts nothing while the history or the projects are damaged.
void refuseAfterDataLoss(const PhoneParts& app) {
    if (app.controller.blockedByDataLoss())
        throw RemoteError::rejected(RL(AutomationController::dataLossNote()));
}

// A phone must not hear that it worked when the queue has refused.
void expectStart(const CardState& card) {
    // Still waiting and not queued means that nothing has begun. The card's message tells why, if
    // it has one.
    if (card.stage != PipelineStage::waiting || card.queued) return;
    throw card.message ? RemoteError::rejected(RL(*card.message)) : notReady();
}

// The same three conditions under which startLabel() offers something other than "Start now", so
// pressing that button is the consent.
bool needsConsent(const CardState& card) {
    return card.knownBackup() || card.checkingExisting || card.hasCopies();
}

bool wasStopped(const CardItemPtr& item) {
    const PipelineStage stage = item->state().stage;
    return stage == PipelineStage::failed || stage == PipelineStage::cancelled;
}

}  // namespace

void PhoneCommands::startCard(const PhoneParts& app, const QString& id, const RemoteStartOptions& options) {
    AutomationController& queue = app.controller;
    const CardItemPtr item = openCard(app, id);
    const CardState& card = item->state();
    if (card.stage != PipelineStage::waiting || !card.prepared || card.prepared->blocking()) throw notReady();

    // Comes before the look at `queued`, so that a card that waits for its turn can still get
    // other options. An option that the phone left out keeps its value.
    if (options.lock || options.eject)
        queue.setOptions(item, [&](PipelineOptions& chosen) {
            if (options.lock) chosen.lockCard = options.lock;
            if (options.eject) chosen.ejectCard = options.eject;
        });
    if (card.queued) return;  // it is started already
    // Keyboards of phones end a word with a space. A plan may add something to a name that it was given.
    const QString camera = Text::trimmed(options.cameraName.value_or(QString()));
    // Compared with both names: if "Cam" was given and the plan made "Cam 2" of it, sending "Cam"
    // again is no change. With the plan's name alone, each attempt would change the card and be
    // refused again.
    if (!camera.isEmpty() && camera != card.prepared->plan.cameraName &&
        camera != card.overrides.cameraName) {
        queue.change(item, [&](PlanOverrides& overrides) { overrides.cameraName = camera; });
        throw RemoteError::rejected(
            RL(u"Kameraname geändert, die Karte wird neu geprüft. Bitte gleich nochmal starten."_s,
               u"Camera name changed, the card is re-checked. Please start again in a moment."_s));
    }
    if (card.prepared->plan.unknownCamera)
        throw RemoteError::rejected(RL(u"Kamera unbekannt, bitte am Mac benennen."_s,
                                       u"Unknown camera, please name it on the Mac."_s));
    if (card.knownBackup() && !card.backup)
        throw RemoteError::rejected(
            RL(u"Vasterline schaut noch nach den Kopien. Bitte gleich nochmal versuchen."_s,
               u"Vasterline is still looking at the copies. Please try again in a moment."_s));
    refuseAfterDataLoss(app);
    if (needsConsent(card))
        queue.copyAnyway(item);
    else
        queue.startNow(item);
    expectStart(card);
}

void PhoneCommands::cancelJob(const PhoneParts& app, const QString& id) {
    const CardItemPtr item = job(app, id);
    // A phone can cancel only what isn't copying yet or has stopped running.
    if (item->state().isRunning())
        throw RemoteError::rejected(RL(u"Die Kopie läuft. Abbrechen geht nur am Mac."_s,
                                       u"The copy is running. It can only be cancelled at the Mac."_s));
    app.controller.cancel(item, false);
}

void PhoneCommands::stopCountdown(const PhoneParts& app, const QString& id) {
    app.controller.stopCountdown(job(app, id));
}

void PhoneCommands::startNow(const PhoneParts& app, const QString& id) {
    const CardItemPtr item = job(app, id);
    if (item->state().stage != PipelineStage::waiting)
        throw RemoteError::rejected(RL(u"Läuft schon."_s, u"Already running."_s));
    refuseAfterDataLoss(app);
    app.controller.startNow(item);
    expectStart(item->state());
}

void PhoneCommands::retryJob(const PhoneParts& app, const QString& id) {
    const CardItemPtr item = job(app, id);
    // Nothing to do for a job that didn't stop, such as at a second tap; the phone gets no error.
    if (!wasStopped(item)) return;
    if (!app.controller.isThere(item)) throw cardNotFound();
    // Without a result no copy was begun, so the card is prepared again from the start.
    if (!item->state().result) return app.controller.prepare(item);
    // A copy that was begun goes on where it stopped.
    refuseAfterDataLoss(app);
    app.controller.retry(item);
}

// Follows retryJob(): with a result the queue decides, without one the card only has to be there.
// Change both together.
bool PhoneCommands::canRetry(const PhoneParts& app, const CardItemPtr& item) {
    if (!wasStopped(item)) return false;
    return item->state().result ? app.controller.canRetry(item) : app.controller.isThere(item);
}

QList<RemoteBrowseRoot> PhoneCommands::browseRoots(const PhoneParts& app) {
    QList<RemoteBrowseRoot> roots;
    const QList<CardItemPtr>& queue = app.controller.items();
    for (const CardItemPtr& item : queue) {
        const CardState& card = item->state();
        // Only cards that can be read now are offered.
        if (card.isFinished() || !app.controller.isThere(item)) continue;
        const QString name = card.prepared || card.result ? card.roll() : card.volumeName();
        // The prefix keeps cards and drives apart, even if their UUIDs were the same.
        roots << RemoteBrowseRoot{u"card-"_s + PhoneCards::idOf(card, queue), name,
                                  RemoteBrowseRoot::Kind::card, card.mountPath};
    }
    const auto project = app.controller.context()->projects->active();
    if (!project) return roots;
    // A drive of the project that isn't connected has no volume and is left out.
    for (const ProjectDestination& drive : project->destinations)
        if (const auto volume = app.drives.volume(drive.volumeUUID))
            roots << RemoteBrowseRoot{u"target-"_s + drive.volumeUUID, drive.name,
                                      RemoteBrowseRoot::Kind::target, volume->mountPath};
    return roots;
}

QList<QString> PhoneCommands::reportFiles(const PhoneParts& app, const QString& jobID) {
    // A card from before a restart is known by its record.
    const CardItemPtr item = findJob(app, jobID);
    // With a result, the record's own id is used, which needn't be the job's. Otherwise the job's
    // id is taken for that of a record; a text that is no UUID becomes a null one.
    const QUuid id = item && item->state().result ? item->state().result->record.id : QUuid(jobID);
    const auto record = app.controller.context()->history->record(id);
    return record ? record->reportFiles : QList<QString>();
}
