#include "Automation/CardPreparation.h"

#include <deque>

#include "Automation/AutoDestinations.h"
#include "Automation/QueueThreads.h"
#include "Files/AppLog.h"
#include "Files/JSONStore.h"
#include "Platform/DriveReader.h"
#include "Support/ByteFormat.h"

namespace {

QString recognized(const CardState& state) {
    const PreparedCard& card = *state.prepared;
    QStringList drives, codes;
    for (const MountedDestination& drive : card.destinations) drives << drive.destination.name;
    for (const Issue& issue : card.preflight.issues) codes << u" [%1]"_s.arg(issue.code);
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
    const auto project = projectOf(card);
    if (!project) {
        fail(card, text("Kein Projekt angelegt. Bitte zuerst ein Projekt mit zwei Zielplatten anlegen.",
                        "No project. Create a project with two destinations first."));
        return;
    }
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
    const quint64 need = state.prepared ? state.prepared->scan.totalBytes() : 0;
    QSet<QUuid> others;
    for (const CardItemPtr& other : board.items())
        if (other != card && !other->state().isFinished()) others << other->id();

    const auto work = [context = board.context, steps = board.steps, facts = board.facts, planned = planned,
                       pipeline, others, need, project = project->id, id = card->id(), root = state.mountPath,
                       volume = state.volume, overrides = state.overrides] {
        Outcome outcome;
        outcome.projectChanged = AutoDestinations::assign(*context, *facts, project, need);
        planned->removeIf([&](const auto& entry) { return !others.contains(entry.key()); });
        try {
            outcome.card =
                steps.prepare(*pipeline, root, volume, project, withReserved(overrides, *planned, project));
            const CardPlan& plan = outcome.card->plan;
            planned->insert(id, {project, plan.roll, plan.rollPath(), plan.fingerprint});
        } catch (const std::exception& error) {
            outcome.error = errorText(error);
        }
        return outcome;
    };
    QueueThreads::prepare().async(
        [this, alive = QPointer<CardBoard>(&board), id = card->id(), pipeline, work] {
            if (pipeline->cancel->isCancelled()) return;
            const Outcome outcome = work();
            MainThread::post(alive, [this, id, pipeline, outcome] {
                if (outcome.projectChanged) projectChanged();
                const CardItemPtr card = board.item(id);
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
    const bool isStarted = state.queued || board.notes(card).startWhenReady;
    const auto own = isStarted && state.prepared ? projects.project(state.prepared->projectID) : std::nullopt;
    return own ? own : projects.active();
}

void CardPreparation::cancel(const CardItemPtr& card) {
    stop(card);
    board.notes(card).startWhenReady = false;
    board.change(card, [](CardState& state) {
        state.queued = false;
        if (!state.isFinished()) state.stage = PipelineStage::cancelled;
    });
    board.noteFate(card, CardFate::leftOut);
    scheduler.remove(card);
}

void CardPreparation::stop(const CardItemPtr& card) {
    countdowns.stop(card);
    endSearch(card);
    const auto pipeline = board.notes(card).pipeline;
    if (pipeline && card->state().stage == PipelineStage::detected) pipeline->cancel->cancel();
}

// No two unfinished cards get the same roll in a project, or the same folder on a drive.
PlanOverrides CardPreparation::withReserved(PlanOverrides overrides, const PlannedCards& planned,
                                            const QUuid& project) {
    QList<QString> rolls;
    QMap<QString, QString> folders;
    for (const Planned& other : planned) {
        if (other.project == project) rolls << other.roll;
        folders[other.folder] = other.fingerprint;
    }
    overrides.reservedRolls = rolls;
    overrides.reservedFolders = folders;
    return overrides;
}

void CardPreparation::finish(const CardItemPtr& card, const Outcome& outcome) {
    if (!outcome.card) {
        AppLog::write(u"card %1 not readable: %2"_s.arg(card->state().logName(), outcome.error.en));
        fail(card, text("Karte nicht lesbar: %1", "card not readable: %1", outcome.error));
        if (onBlocked) onBlocked(card, {});
        return;
    }
    card->change([&](CardState& state) { state.prepared = outcome.card; });
    board.noteContent(card);
    AppLog::write(recognized(card->state()));

    if (outcome.card->blocking()) {
        QList<Issue> errors = outcome.card->preflight.issues;
        errors.removeIf([](const Issue& issue) { return issue.severity != Severity::error; });
        fail(card, errors.first().message);
        if (onBlocked) onBlocked(card, errors);
        return;
    }
    board.change(card, [](CardState& state) {
        state.stage = PipelineStage::waiting;
        state.message.reset();
    });
    if (card->state().queued)
        scheduler.pump();
    else if (std::exchange(board.notes(card).startWhenReady, false) && card->state().readyToStart())
        start(card);
    else if (!outcome.card->plan.previous && !card->state().allowDuplicate)
        search(card);
    else
        decide(card);
}

// It counts down again when it is prepared with success.
void CardPreparation::fail(const CardItemPtr& card, const LText& message) {
    const bool wasQueued = card->state().queued;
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
    board.notes(card).search = cancel;
    board.change(card, [](CardState& state) { state.checkingExisting = 0; });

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
        std::deque<DriveReader> readers;
        const auto letGo = [cancel] { cancel->cancel(); };
        readers.emplace_back(prepared.cardRoot, letGo);
        for (const auto& drive : drives) readers.emplace_back(drive.root, letGo);
        const auto result = ExistingCopies::check(
            prepared.scan, prepared.cardRoot, drives, cancel, [&](qint64 done, qint64 total) {
                const double share = double(done) / double(std::max<qint64>(total, 1));
                ifCurrent([this, share](const CardItemPtr& card) {
                    board.change(card, [&](CardState& state) { state.checkingExisting = share; });
                });
            });
        ifCurrent([this, result, cancel](const CardItemPtr& card) {
            if (!cancel->isCancelled()) return finishSearch(card, result);
            // Somebody ejects one of the drives. Once it has gone, the others are searched.
            QTimer::singleShot(board.steps.pause, &board, [this, id = card->id(), cancel] {
                const CardItemPtr card = board.item(id);
                if (card && board.notes(card).search == cancel) search(card);
            });
        });
    };
    QueueThreads::existing().async(work);
}

void CardPreparation::endSearch(const CardItemPtr& card) {
    if (const auto search = std::exchange(board.notes(card).search, nullptr)) search->cancel();
    if (card->state().checkingExisting)
        card->change([](CardState& state) { state.checkingExisting.reset(); });
}

void CardPreparation::finishSearch(const CardItemPtr& card, const ExistingCopies::Result& result) {
    endSearch(card);
    board.change(card, [&](CardState& state) { state.existing = result; });
    if (card->state().stage != PipelineStage::waiting || card->state().queued) return;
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
    const bool waits = isKnown || state.countdownStopped || !automationOn || isBlockedByDataLoss() ||
                       plan.unknownCamera || !plan.autoStart || state.foundAtLaunch;
    if (!waits) return countdowns.start(card);
    board.change(card, [](CardState& state) { state.countdownStopped = true; });
    if (isKnown) backups.check(0);
}

void CardPreparation::start(const CardItemPtr& card) {
    countdowns.stop(card);
    const CardState& state = card->state();
    // It was edited right before, and is planned again.
    if (state.stage == PipelineStage::detected && state.prepared) board.notes(card).startWhenReady = true;
    if (!state.prepared || !board.notes(card).pipeline || state.stage != PipelineStage::waiting ||
        state.queued)
        return;
    const ScanResult& scan = state.prepared->scan;
    if (scan.files.isEmpty() && scan.unreadable.isEmpty()) {
        board.change(card, [](CardState& state) {
            state.message = text("Die Karte ist leer, es gibt nichts zu kopieren.",
                                 "The card is empty, there is nothing to copy.");
        });
        return;
    }
    const bool isLost = isBlockedByDataLoss();
    if (isLost || (!state.allowDuplicate && (state.hasCopies() || state.checkingExisting))) {
        board.change(card, [&](CardState& state) {
            state.countdownStopped = true;
            if (isLost) state.message = dataLossNote();
        });
        return;
    }
    scheduler.add(card);
}

void CardPreparation::copyAnyway(const CardItemPtr& card) {
    const CardState& state = card->state();
    const auto isComplete = [&] {
        const QSet<QString> complete = state.backup->completeVolumes();
        const auto& drives = state.prepared->destinations;
        return !drives.isEmpty() &&
               std::all_of(drives.begin(), drives.end(), [&](const MountedDestination& drive) {
                   return drive.volume.uuid && complete.contains(*drive.volume.uuid);
               });
    };
    // The card lies on all these drives already: only a new folder makes another copy.
    const bool isAfresh = state.stage == PipelineStage::waiting && !state.queued && state.knownBackup() &&
                          state.backup && isComplete();
    card->change([&](CardState& state) {
        state.allowDuplicate = true;
        if (!isAfresh) return;
        state.overrides.freshCopy = true;
        state.overrides.existingFolder = ExistingFolderChoice::newFolder;
    });
    if (isAfresh) {
        board.notes(card).startWhenReady = true;
        prepare(card);
    } else {
        endSearch(card);
        start(card);
    }
}
