/*
 * Takes a card from its detection to the copy queue. prepare() plans it on another thread;
 * finish() takes the result on the main thread and sends the card on to the queue, to an
 * interrupted copy, to the search for existing copies or to decide(), and start() gives it to the
 * scheduler. The stage is "detected" during the preparation and then "waiting" or "failed". The
 * card's notes hold the current pipeline and search, and a late result counts only if it comes
 * from these. Drives that are connected but silent delay the planning for a limited time.
 */
#include "Automation/CardPreparation.h"

#include <deque>

#include "Automation/AutoDestinations.h"
#include "Automation/QueueThreads.h"
#include "Files/AppLog.h"
#include "Files/JSONStore.h"
#include "Platform/DriveReader.h"
#include "Platform/FailedMounts.h"
#include "Support/ByteFormat.h"
#include "Support/IssueCode.h"

namespace {

QString recognized(const CardState& state) {
    const PreparedCard& card = *state.prepared;
    QStringList drives, codes;
    for (const MountedDestination& drive : card.destinations) drives << drive.destination.name;
    for (const Issue& issue : card.preflight.issues) codes << u" [%1]"_s.arg(issue.code);
    // A resumed copy is named first, and `previous` is asked only when there is none, so the log
    // shows the more telling of the two.
    const QString history = card.plan.resumed ? u", continues a stopped copy (%1 of %2 files there)"_s
                                                    .arg(card.plan.resumed->matchedFiles)
                                                    .arg(card.plan.resumed->totalFiles)
                            : card.plan.previous ? u", known card"_s
                                                 : QString();
    return u"card %1 recognized: %2 files, %3, folder %4, destinations %5"_s.arg(
               state.logName(), QString::number(card.scan.files.size()),
               ByteFormat::string(card.scan.totalBytes()), card.plan.rollPath(), drives.join(u", "_s)) +
           history + codes.join(QString());
}

QList<Issue> errorsOf(const PreparedCard& card) {
    QList<Issue> errors = card.preflight.issues;
    errors.removeIf([](const Issue& issue) { return issue.severity != Severity::error; });
    return errors;
}

// And nothing else is wrong.
bool lacksDrives(const PreparedCard& card) {
    // True for an empty list as well, so finish() asks only once it knows that something blocks
    // the card.
    return std::ranges::all_of(errorsOf(card), [](const Issue& issue) { return issue.is("no-destination"); });
}

}  // namespace

CardPreparation::CardPreparation(CardBoard& board, Countdowns& countdowns, CopyScheduler& scheduler,
                                 BackupRechecks& backups, std::function<void()> projectChanged)
    : board(board),
      countdowns(countdowns),
      scheduler(scheduler),
      backups(backups),
      projectChanged(std::move(projectChanged)) {}

bool CardPreparation::isBlockedByDataLoss() const {
    return board.context->history->seen.loss().has_value();
}

LText CardPreparation::dataLossNote() {
    return text("Verlauf oder Projekte waren beschädigt. Bitte oben entscheiden, bevor kopiert wird.",
                "History or projects were damaged. Please decide at the top before copying.");
}

void CardPreparation::prepare(const CardItemPtr& card) {
    if (card->state().isRunning()) return;
    // These two come before projectOf(), which goes by what they change: the queued and
    // startWhenReady flags, and the interrupted record.
    leaveDeletedProject(card);
    findInterrupted(card);
    const auto project = projectOf(card);
    if (!project) {
        fail(card, text("Kein Projekt angelegt. Bitte zuerst ein Projekt mit zwei Zielplatten anlegen.",
                        "No project. Create a project with two destinations first."));
        return;
    }
    // Has to run while the notes still hold the former pipeline, since that is the one it cancels.
    stop(card);
    board.change(card, [](CardState& state) {
        state.stage = PipelineStage::detected;
        state.existing.reset();
        state.backup.reset();
    });

    // Tells this preparation from earlier ones, whose results no longer count.
    const auto pipeline = std::make_shared<CardPipeline>(board.context);
    board.notes(card).pipeline = pipeline;
    board.notes(card).wasPulled = false;

    const CardState& state = card->state();
    // The size found by the last preparation, and 0 before the first. finish() prepares a second
    // time if this turns out to matter.
    const quint64 need = board.notes(card).bytes;
    const auto missing = state.prepared ? state.prepared->missing : QMap<QString, quint64>();
    const bool wasInterrupted = board.notes(card).interrupted.has_value();
    // The unfinished cards besides this one, whose planned rolls and folders have to be respected.
    QSet<QUuid> others;
    for (const CardItemPtr& other : board.items())
        if (other != card && !other->state().isFinished()) others << other->id();

    // The work runs on another thread, so what it needs of the card's state is copied here.
    // givenUp() too is evaluated now, while still on the calling thread.
    const auto work = [context = board.context, steps = board.steps, facts = board.facts, planned = planned,
                       pipeline, others, need, missing, project = project->id, id = card->id(),
                       root = state.mountPath, volume = state.volume, overrides = state.overrides,
                       wasInterrupted, givenUp = givenUp()] {
        Outcome outcome;
        // An interrupted copy goes on to its own drives.
        if (wasInterrupted) {
            outcome.projectChanged = AutoDestinations::leaveToCameras(*context, *facts, project);
        } else {
            outcome.silentDrives = silentDrives(*context, project);
            const auto isGivenUp = [&](const QString& uuid) { return givenUp.contains(uuid); };
            // One silent drive that is not given up is enough to wait. With none silent, all_of is
            // true and the planning goes on.
            outcome.waits = !std::ranges::all_of(outcome.silentDrives.keys(), isGivenUp);
            // Returns before the project gets drives assigned: a choice made now would pass over a
            // drive that is only slow to wake.
            if (outcome.waits) return outcome;
            outcome.projectChanged = AutoDestinations::assign(*context, *facts, project, need, missing);
        }
        // Drops the plans of cards that are finished or gone, and this card's own earlier one.
        // Otherwise its roll would count as taken, and the card would get another one each time it
        // is prepared.
        planned->removeIf([&](const auto& entry) { return !others.contains(entry.key()); });
        try {
            outcome.card =
                steps.prepare(*pipeline, root, volume, project, withReserved(overrides, *planned, project));
            const CardPlan& plan = outcome.card->plan;
            // Entered as soon as the plan exists, so that the next card planned finds this roll
            // and folder taken.
            planned->insert(id, {project, plan.roll, plan.rollPath(), plan.fingerprint});
            if (wasInterrupted) outcome.missingDrives = missingDrives(*context, *outcome.card);
        } catch (const std::exception& error) {
            // Whatever the preparation throws ends up here, and finish() shows it as the reason
            // why the card can't be read.
            outcome.error = errorText(error);
        }
        return outcome;
    };
    QueueThreads::prepare().async(
        [this, alive = QPointer<CardBoard>(&board), id = card->id(), pipeline, work] {
            // Cancelled while it was still queued: no work is done and no result is posted.
            if (pipeline->cancel->isCancelled()) return;
            const Outcome outcome = work();
            MainThread::post(alive, [this, id, pipeline, outcome] {
                // Told before the card is looked at: the project has changed even if this result
                // no longer counts.
                if (outcome.projectChanged) projectChanged();
                const CardItemPtr card = board.item(id);
                // The stage has moved on if the card was cancelled, and the pipeline is another
                // one if it was prepared again. In both cases the outcome is dropped.
                if (card && card->state().stage == PipelineStage::detected &&
                    board.notes(card).pipeline == pipeline)
                    finish(card, outcome);
            });
        });
}

// A card that was started stays in the project that it was started for, also when it goes on after a drive
// was away. All others go to the active one.
std::optional<Project> CardPreparation::projectOf(const CardItemPtr& card) const {
    const ProjectStore& projects = *board.context->projects;
    const CardState& state = card->state();
    const CardNotes& notes = board.notes(card);
    const auto record = notes.interrupted ? board.context->history->record(*notes.interrupted) : std::nullopt;
    // The record of an interrupted copy decides first, then the project that a started card was
    // planned for.
    const bool isStarted = state.queued || notes.startWhenReady;
    const auto own = record                        ? projects.project(record->projectID)
                     : isStarted && state.prepared ? projects.project(state.prepared->projectID)
                                                   : std::nullopt;
    // If that project no longer exists, the active one takes its place.
    return own ? own : projects.active();
}

// Nobody has said that the card shall go to another project.
void CardPreparation::leaveDeletedProject(const CardItemPtr& card) {
    const CardState& state = card->state();
    // A card that was never prepared is not tied to a project yet.
    if (!state.prepared || board.context->projects->project(state.prepared->projectID)) return;
    CardNotes& notes = board.notes(card);
    notes.startWhenReady = false;
    // This reason keeps decide() from starting the card. Only a start that goes through clears it.
    notes.whyItWaits =
        text("Das Projekt, für das die Karte vorgesehen war, wurde gelöscht. Sie startet nur auf Klick.",
             "The project that the card was meant for was deleted. It only starts on click.");
    card->change([](CardState& state) {
        state.queued = false;
        state.overrides.recordID.reset();
    });
    scheduler.remove(card);
}

void CardPreparation::resumeLater(const QList<CardRecord>& records) {
    interrupted = records;
}

void CardPreparation::findInterrupted(const CardItemPtr& card) {
    const CardState& state = card->state();
    // Without a UUID the card can't be matched with a record, and one inserted later is a new
    // matter that goes the usual way.
    if (!state.foundAtLaunch || !state.volume || !state.volume->uuid) return;
    const auto record = std::ranges::find(interrupted, state.volume->uuid, &CardRecord::cardVolumeUUID);
    if (record == interrupted.end()) return;
    board.notes(card).interrupted = record->id;
    // Taken out of the list, so that no second card can claim the same interrupted copy.
    interrupted.erase(record);
    card->change([](CardState& state) { state.foundAtLaunch = false; });  // it needs no click
}

// The names of those of the project's drives to which the copy was made, and that are not connected yet.
QStringList CardPreparation::missingDrives(const TallowmereContext& context, const PreparedCard& card) {
    const CardPlan& plan = card.plan;
    const auto project = context.projects->project(card.projectID);
    // The last job of the record tells which drives the copy went to. Without a job, each drive of
    // the project counts as meant.
    const auto job = plan.previous && !plan.previous->jobIDs.isEmpty()
                         ? context.jobs->load(plan.previous->jobIDs.last())
                         : std::nullopt;
    const QList<QString> never = context.global().neverDestination;
    // One that is too full for the card is there.
    const auto connected = project ? context.mountedDestinations(*project) : QList<MountedDestination>();
    QStringList names;
    for (const ProjectDestination& drive : project ? project->destinations : QList<ProjectDestination>()) {
        const bool isThere = std::ranges::any_of(connected, [&](const MountedDestination& mounted) {
            return mounted.destination.volumeUUID == drive.volumeUUID;
        });
        const bool isMeant = !job || std::ranges::any_of(job->destinations, [&](const DestinationState& one) {
            return one.volumeUUID == drive.volumeUUID;
        });
        // If the project has A, B and C, the job went to A and B, and only A is connected, then B
        // is named. C was not part of that copy.
        if (!isThere && isMeant && !never.contains(drive.volumeUUID)) names << drive.name;
    }
    return names;
}

// Those of the project's drives that are connected and do not answer: they are asleep, or busy.
QMap<QString, QString> CardPreparation::silentDrives(const TallowmereContext& context, const QUuid& id) {
    const auto project = context.projects->project(id);
    if (!project) return {};
    const QList<QString> never = context.global().neverDestination;
    QMap<QString, QString> silent;
    // Starts with the drives that the project wants and strikes out those that are mounted and
    // answer. What is left is either away or silent, and the disks tell which.
    for (const ProjectDestination& drive : project->destinations)
        if (!never.contains(drive.volumeUUID)) silent[drive.volumeUUID] = drive.name;
    for (const MountedDestination& drive : context.mountedDestinations(*project))
        silent.remove(drive.destination.volumeUUID);
    if (silent.isEmpty()) return silent;
    const QList<DiskInfo> disks = Disks::current()->all();
    silent.removeIf([&](const auto& drive) {
        return std::ranges::none_of(disks, [&](const DiskInfo& disk) {
            // A drive stays in the list only if a disk with its UUID is mounted and its volume
            // gives no information.
            if (disk.volumeUUID != drive.key() || !disk.mountPath) return false;
            if (context.volumes->info(*disk.mountPath)) return false;  // it answers, and is another disk
            const auto mount = Mounts::holding(*disk.mountPath);
            // Waiting does not help with a mount that is noted as failed. If the mount itself
            // can't be found, the drive still counts as silent.
            return !mount || !FailedMounts::contains(*mount);
        });
    });
    return silent;
}

// Those for which cards have waited long enough.
QSet<QString> CardPreparation::givenUp() const {
    constexpr int mostPauses = 6;  // a minute
    QSet<QString> drives;
    for (auto drive = silentSince.begin(); drive != silentSince.end(); ++drive)
        if (std::chrono::steady_clock::now() - *drive >= mostPauses * board.steps.pause)
            drives << drive.key();
    return drives;
}

void CardPreparation::waitFor(const QMap<QString, QString>& drives, const CardItemPtr& card) {
    // Only the first wait sets the time. If each retry set it anew, the drive would never be given
    // up.
    for (const QString& uuid : drives.keys())
        if (!silentSince.contains(uuid)) silentSince[uuid] = std::chrono::steady_clock::now();
    board.change(card, [&](CardState& state) {
        state.message = text("Wartet auf %1: Die Platte antwortet noch nicht.",
                             "Waiting for %1: the drive does not answer yet.",
                             QStringList(drives.values()).join(u", "_s));
    });
    // Tries the whole preparation again after a pause. The check keeps a card that was cancelled
    // or prepared anew in the meantime from being prepared twice.
    QTimer::singleShot(board.steps.pause, &board,
                       [this, id = card->id(), pipeline = board.notes(card).pipeline] {
                           const CardItemPtr card = board.item(id);
                           if (card && card->state().stage == PipelineStage::detected &&
                               board.notes(card).pipeline == pipeline)
                               prepare(card);
                       });
}

// Its user has started it before the program ended.
void CardPreparation::goOn(const CardItemPtr& card, const QStringList& missingDrives) {
    CardNotes& notes = board.notes(card);
    // The new plan has to continue the very record that was interrupted. A plan for another record
    // means that this is no longer the same copy.
    const bool isSame = notes.interrupted == card->state().prepared->plan.recordID;
    // `interrupted` stays set while the card waits, so the next preparation again keeps to the
    // drives and the project of that copy.
    if (isSame && !missingDrives.isEmpty()) {
        board.change(card, [&](CardState& state) {
            state.countdownStopped = true;
            state.message =
                text("Die unterbrochene Kopie geht weiter, sobald diese Platten angeschlossen sind: %1.",
                     "The interrupted copy goes on as soon as these drives are connected: %1.",
                     missingDrives.join(u", "_s));
        });
        return;
    }
    notes.interrupted.reset();
    if (!isSame || !card->state().readyToStart()) {
        // Takes back what findInterrupted() did: the card counts as found at launch again, and
        // decide() leaves it waiting for a click.
        card->change([](CardState& state) { state.foundAtLaunch = true; });
        return decide(card);
    }
    AppLog::write(u"card %1 resumed after a restart"_s.arg(card->state().logName()));
    start(card);
}

void CardPreparation::cancel(const CardItemPtr& card) {
    // Comes before the change of stage, because stop() cancels the pipeline only while the stage
    // is still "detected".
    stop(card);
    board.notes(card).startWhenReady = false;
    board.notes(card).interrupted.reset();
    board.change(card, [](CardState& state) {
        state.queued = false;
        // A card that has already finished keeps its result.
        if (!state.isFinished()) state.stage = PipelineStage::cancelled;
        if (state.stage == PipelineStage::cancelled) state.forgetFiles();
    });
    board.leaveOut(card);
    scheduler.remove(card);
}

void CardPreparation::stop(const CardItemPtr& card) {
    countdowns.stop(card);
    endSearch(card);
    const auto pipeline = board.notes(card).pipeline;
    // After the preparation the pipeline is left alone: start() needs it for the copy.
    if (pipeline && card->state().stage == PipelineStage::detected) pipeline->cancel->cancel();
}

// No two unfinished cards get the same roll in a project, or the same folder on a drive.
PlanOverrides CardPreparation::withReserved(PlanOverrides overrides, const PlannedCards& planned,
                                            const QUuid& project) {
    QList<QString> rolls;
    QMap<QString, QString> folders;
    for (const Planned& other : planned) {
        // Rolls have to differ only within a project, but folders are kept apart across projects,
        // since two of them can lead to the same path on a drive.
        if (other.project == project) rolls << other.roll;
        folders[other.folder] = other.fingerprint;
    }
    overrides.reservedRolls = rolls;
    overrides.reservedFolders = folders;
    return overrides;
}

void CardPreparation::finish(const CardItemPtr& card, const Outcome& outcome) {
    // A drive that is no longer silent is forgotten, so that it gets the full time again if it
    // falls silent later.
    silentSince.removeIf([&](const auto& drive) { return !outcome.silentDrives.contains(drive.key()); });
    if (outcome.waits) return waitFor(outcome.silentDrives, card);
    board.notes(card).isUnreadable = !outcome.card;
    if (!outcome.card) {
        AppLog::write(u"card %1 not readable: %2"_s.arg(card->state().logName(), outcome.error.en));
        fail(card, text("Karte nicht lesbar: %1", "card not readable: %1", outcome.error));
        // The empty list tells the receiver that there are no issues to show, in contrast to
        // block().
        if (onBlocked) onBlocked(card, {});
        return;
    }
    card->change([&](CardState& state) { state.prepared = outcome.card; });
    CardNotes& notes = board.notes(card);
    // A former value of 0 means that the drives were chosen without knowing how much has to fit.
    const bool isSizeNew = std::exchange(notes.bytes, outcome.card->scan.totalBytes()) == 0;
    board.noteContent(card);
    AppLog::write(recognized(card->state()));

    // A card whose copies are known needs no drive.
    if (outcome.card->blocking() && !(card->state().knownBackup() && lacksDrives(*outcome.card))) {
        // Other drives may have the room that it is now known to need.
        const bool lacksRoom = std::ranges::any_of(errorsOf(*outcome.card),
                                                   [](const Issue& issue) { return issue.is("space"); });
        // The first scan finds 64 GB and a drive lacks the room: the card is prepared once more,
        // now with 64 GB as its need. The second time the size is no longer new, so it is blocked
        // instead of going round again.
        return isSizeNew && notes.bytes > 0 && lacksRoom ? prepare(card) : block(card);
    }
    board.change(card, [&](CardState& state) {
        state.stage = PipelineStage::waiting;
        state.message = notes.whyItWaits;
    });
    // The order of these cases counts. A queued card was started before and just goes on, and an
    // interrupted copy comes before a noted start. The search is left out for a card with an
    // earlier record, or if another copy is wanted anyway.
    if (card->state().queued)
        scheduler.pump();
    else if (notes.interrupted)
        goOn(card, outcome.missingDrives);
    else if (std::exchange(notes.startWhenReady, false) && card->state().readyToStart())
        start(card);
    else if (!outcome.card->plan.previous && !card->state().allowDuplicate)
        search(card);
    else
        decide(card);
}

void CardPreparation::block(const CardItemPtr& card) {
    // There has to be at least one error, as the first one becomes the message. Both callers ask
    // blocking() beforehand.
    QList<Issue> errors = errorsOf(*card->state().prepared);
    fail(card, errors.first().message);
    if (onBlocked) onBlocked(card, errors);
}

// It counts down again when it is prepared with success.
void CardPreparation::fail(const CardItemPtr& card, const LText& message) {
    // Read before the flag is cleared below, otherwise the queue would not be set going again.
    const bool wasQueued = card->state().queued;
    board.notes(card).isHeld = false;
    board.change(card, [&](CardState& state) {
        state.stage = PipelineStage::failed;
        state.message = message;
        state.queued = false;
        state.countdownStopped = false;
    });
    if (wasQueued) scheduler.pump();  // those behind it
}

void CardPreparation::search(const CardItemPtr& card) {
    const auto cancel = std::make_shared<CancelToken>();
    // The token is also the mark of this search: whatever an earlier one still posts no longer
    // matches it.
    board.notes(card).search = cancel;
    // Even 0 counts as a running search, and until endSearch() clears it, start() holds the card
    // back unless a duplicate is allowed.
    board.change(card, [](CardState& state) { state.checkingExisting = 0; });

    // Brings a step to the main thread and runs it there only if the card still exists and this
    // search is its current one.
    const auto ifCurrent = [this, alive = QPointer<CardBoard>(&board), id = card->id(),
                            cancel](const std::function<void(const CardItemPtr&)>& then) {
        MainThread::post(alive, [this, id, cancel, then] {
            const CardItemPtr card = board.item(id);
            if (card && board.notes(card).search == cancel) then(card);
        });
    };
    const auto work = [this, context = board.context, prepared = *card->state().prepared, cancel, ifCurrent] {
        if (cancel->isCancelled()) return;
        const auto drives = AutoDestinations::toSearch(*context, prepared);
        // A deque leaves its elements where they are when more are added. The readers last until
        // the check is through, one for the card and one for each drive, and letting go of one of
        // them cancels the whole search.
        std::deque<DriveReader> readers;
        const auto letGo = [cancel] { cancel->cancel(); };
        readers.emplace_back(prepared.cardRoot, letGo);
        for (const auto& drive : drives) readers.emplace_back(drive.root, letGo);
        const auto result = ExistingCopies::check(
            prepared.scan, prepared.cardRoot, drives, cancel, [&](qint64 done, qint64 total) {
                // The 1 avoids a division by zero when there is nothing to read. 25 of 100 GB
                // gives 0.25.
                const double share = double(done) / double(std::max<qint64>(total, 1));
                ifCurrent([this, share](const CardItemPtr& card) {
                    board.change(card, [&](CardState& state) { state.checkingExisting = share; });
                });
            });
        ifCurrent([this, result, cancel](const CardItemPtr& card) {
            // endSearch() would have taken the token out of the notes, and this would not run.
            // Being cancelled and still current therefore means that a reader has let go.
            if (!cancel->isCancelled()) return finishSearch(card, result);
            // Somebody ejects one of the drives. Once it has gone, the others are searched.
            QTimer::singleShot(board.steps.pause, &board, [this, id = card->id(), cancel] {
                const CardItemPtr card = board.item(id);
                // search() sets a new token, so the comparison with the old one makes sure that
                // nobody has begun or ended a search during the pause.
                if (card && board.notes(card).search == cancel) search(card);
            });
        });
    };
    QueueThreads::existing().async(work);
}

void CardPreparation::endSearch(const CardItemPtr& card) {
    // The token leaves the notes as well as being cancelled, so results already on their way are
    // dropped.
    if (const auto search = std::exchange(board.notes(card).search, nullptr)) search->cancel();
    if (card->state().checkingExisting)
        card->change([](CardState& state) { state.checkingExisting.reset(); });
}

void CardPreparation::finishSearch(const CardItemPtr& card, const ExistingCopies::Result& result) {
    endSearch(card);
    board.change(card, [&](CardState& state) { state.existing = result; });
    // The result is kept for display, but a card that is queued or has moved on is not decided
    // again.
    if (card->state().stage != PipelineStage::waiting || card->state().queued) return;
    // The card lies somewhere already, so it waits for its user and does not start by itself.
    if (card->state().hasCopies() && !card->state().allowDuplicate)
        board.change(card, [](CardState& state) { state.countdownStopped = true; });
    else
        decide(card);
}

// Whether the card starts by itself.
void CardPreparation::decide(const CardItemPtr& card) {
    const CardState& state = card->state();
    const CardPlan& plan = state.prepared->plan;
    const bool isKnown = !state.allowDuplicate && plan.unchangedSafeRecord();
    CardNotes& notes = board.notes(card);
    // A single one of these reasons is enough to keep the card from starting without a click.
    const bool waits = isKnown || notes.isHeld || isBlockedByDataLoss() || plan.unknownCamera ||
                       !plan.autoStart || state.foundAtLaunch || notes.whyItWaits;
    // Set only if the automation being off is the sole reason, so that a card held back for
    // another one is not taken for it.
    notes.waitsForSwitch = !waits && !automationOn;
    if (!waits && automationOn) return countdowns.start(card);
    board.change(card, [](CardState& state) { state.countdownStopped = true; });
    if (isKnown) backups.check(0);
}

void CardPreparation::start(const CardItemPtr& card) {
    countdowns.stop(card);
    const CardState& state = card->state();
    // Nothing can be copied without a plan. finish() finds this note and calls start() again.
    if (state.stage == PipelineStage::detected)
        board.notes(card).startWhenReady = true;  // once it is planned
    if (!state.prepared || !board.notes(card).pipeline || state.stage != PipelineStage::waiting ||
        state.queued)
        return;
    const ScanResult& scan = state.prepared->scan;
    // A card with unreadable entries is not called empty even if no file was found: something is
    // there.
    if (scan.files.isEmpty() && scan.unreadable.isEmpty()) {
        board.change(card, [](CardState& state) {
            state.message = text("Die Karte ist leer, es gibt nichts zu kopieren.",
                                 "The card is empty, there is nothing to copy.");
        });
        return;
    }
    const bool isLost = isBlockedByDataLoss();
    // Damaged data stops each start. Copies that were found, or a search that is still running,
    // stop it only if no duplicate was asked for.
    if (isLost || (!state.allowDuplicate && (state.hasCopies() || state.checkingExisting))) {
        board.change(card, [&](CardState& state) {
            state.countdownStopped = true;
            if (isLost) state.message = dataLossNote();
        });
        return;
    }
    if (state.prepared->blocking()) return block(card);
    // Cleared only now that nothing holds the card back any more. The returns above leave the
    // reasons in place.
    board.notes(card).whyItWaits.reset();
    board.notes(card).interrupted.reset();
    board.notes(card).waitsForSwitch = false;
    scheduler.add(card);
}

void CardPreparation::copyAnyway(const CardItemPtr& card) {
    const CardState& state = card->state();
    const auto isComplete = [&] {
        const QSet<QString> complete = state.backup->completeVolumes();
        const auto& drives = state.prepared->destinations;
        // all_of is true for an empty list, and a card without drives must not count as complete
        // on all of them.
        return !drives.isEmpty() &&
               std::all_of(drives.begin(), drives.end(), [&](const MountedDestination& drive) {
                   return drive.volume.uuid && complete.contains(*drive.volume.uuid);
               });
    };
    // The card lies on all these drives already: only a new folder makes another copy.
    const bool isAfresh = state.stage == PipelineStage::waiting && !state.queued && state.knownBackup() &&
                          state.backup && isComplete();
    // isAfresh is worked out before this, since the change affects the state that it is read from.
    card->change([&](CardState& state) {
        state.allowDuplicate = true;
        if (!isAfresh) return;
        state.overrides.freshCopy = true;
        state.overrides.existingFolder = ExistingFolderChoice::newFolder;
    });
    // The overrides take effect in the planning, so the card has to be prepared again, and the
    // note makes it start afterwards. In the other case the existing plan will do, and the search
    // is ended because its result no longer matters.
    if (isAfresh) {
        board.notes(card).startWhenReady = true;
        prepare(card);
    } else {
        endSearch(card);
        start(card);
    }
}
