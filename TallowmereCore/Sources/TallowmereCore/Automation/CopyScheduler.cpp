/*
 * Keeps the queue of started cards and runs each card's pipeline on a thread of its own. add(),
 * remove(), finish() and the step into analysing lead to pump(), which walks the queue from its
 * head, reserves room on the drives and hands what may start to run(). Free room is measured in
 * the background, and the answer comes back through a second pump(). A run's thread touches
 * neither the queue nor the card: its events and its result are posted to the main thread, where
 * take() and finish() apply them as long as that run is still the card's current one.
 */
#include "Automation/CopyScheduler.h"

#include "Automation/CopyLog.h"
#include "Files/AppLog.h"
#include "Reports/DayClose.h"

namespace {

// Stays free on a drive.
constexpr double reserve = 0.02;

// What a running card will still write on each of its drives. The others have their room already.
quint64 bytesToWrite(const CardState& card) {
    // With 100 GB in all and 62 GB done, 38 GB are still to come; before any progress, the whole
    // card counts. The minimum keeps the unsigned difference from wrapping when more is reported
    // than the scan found.
    const quint64 total = card.prepared->scan.totalBytes();
    if (card.stage == PipelineStage::preflight) return total;
    if (card.stage != PipelineStage::copying) return 0;
    return total - std::min(total, card.progress ? card.progress->bytesDone : 0);
}

// A card is written in full to each destination, so its bytes count once per drive. A drive
// without a UUID has no key to be counted under.
void addTo(QMap<QString, quint64>& reserved, const PreparedCard& card, quint64 bytes) {
    for (const MountedDestination& drive : card.destinations)
        if (drive.volume.uuid) reserved[*drive.volume.uuid] += bytes;
}

// Speed and current file are left out, so that a copy that stands still does not count as moving.
bool isNewProgress(const std::optional<CopyProgress>& before, const CopyProgress& now) {
    return !before || before->phase != now.phase || before->bytesDone != now.bytesDone ||
           before->filesDone != now.filesDone || before->cardBytesDone != now.cardBytesDone;
}

}  // namespace

CopyScheduler::CopyScheduler(CardBoard& board, std::function<void(const CardItemPtr&)> ended,
                             std::function<void(const CardItemPtr&)> prepareAgain)
    : board(board), ended(std::move(ended)), prepareAgain(std::move(prepareAgain)) {}

void CopyScheduler::add(const CardItemPtr& card) {
    board.change(card, [](CardState& state) {
        state.queued = true;
        state.message.reset();
    });
    waiting << card;
    pump();
}

void CopyScheduler::remove(const CardItemPtr& card) {
    if (waiting.removeAll(card)) pump();  // it may have held up others
}

void CopyScheduler::pump() {
    // Comes without a measurement: once a card has run, the walk stops at the next one and asks
    // for it first.
    pump(std::nullopt);
}

// A card that can't start holds up all behind it: none overtakes another.
void CopyScheduler::pump(const std::optional<Room>& room) {
    // One that is planned again keeps its place.
    waiting.removeIf([](const CardItemPtr& card) {
        // A detected card stays in line, but it stops the walk below until its stage is waiting
        // again.
        const PipelineStage stage = card->state().stage;
        return !card->state().queued || (stage != PipelineStage::waiting && stage != PipelineStage::detected);
    });

    // Clips are analysed on the drives while the next card is copied.
    qint64 running = 0;
    Bytes reserved;
    for (const CardItemPtr& card : board.items()) {
        if (!board.notes(card).isRunning || card->state().stage == PipelineStage::analysing) continue;
        ++running;
        addTo(reserved, *card->state().prepared, bytesToWrite(card->state()));
    }

    QList<CardItemPtr> next;
    CardItemPtr outdated;
    for (const CardItemPtr& card : std::as_const(waiting)) {
        if (running >= board.context->global().parallelCards() ||
            card->state().stage != PipelineStage::waiting)
            break;
        const PreparedCard& prepared = *card->state().prepared;
        // Before the first run, the room found at planning is relied on and `room` may be empty.
        // Afterwards lacksRoom and isThere read *room, so nothing may get past this check without
        // a full measurement.
        if (hasRun && !isMeasured(prepared, room)) {
            measureRoom();
            break;
        }
        const auto lacksRoom = [&](const MountedDestination& drive) {
            return !fits(drive, prepared, reserved, *room);
        };
        const qsizetype lacking = hasRun ? std::ranges::count_if(prepared.destinations, lacksRoom) : 0;
        // `running` includes the cards picked in this pass. The card stays at the head, and
        // finish() pumps again.
        if (running > 0 && lacking > 0) break;
        // Planned again, it goes to the drives that have room, or it is told that there are too few, before
        // anything is written. Where a single one is left, a copy there is better than none. One that has
        // gone has none.
        const auto isThere = [&](const MountedDestination& drive) {
            return room->value(drive.volume.mountPath).has_value();
        };
        // Of three drives with one full, two are left, so the card is planned again. Of two with
        // one full, a single one is left and the card starts. It also starts when no drive is
        // there or when it was planned again before.
        if (lacking > 0 && prepared.destinations.size() - lacking != 1 &&
            std::ranges::any_of(prepared.destinations, isThere) && !plannedAgain.contains(card->id())) {
            outdated = card;
            break;
        }
        // Counted at once, so that fits() sees it for the next card: where 500 GB are free and
        // this card takes 300 GB, another of 300 GB no longer fits.
        addTo(reserved, prepared, prepared.scan.totalBytes());
        ++running;
        next << card;
    }
    // Started after the walk, because taking cards out of `waiting` inside that loop would
    // invalidate its iterators.
    for (const CardItemPtr& card : std::as_const(next)) {
        waiting.removeAll(card);
        run(card);
    }

    const LText message = text("Startet, sobald die laufende Kopie fertig ist.",
                               "Starts as soon as the running copy has finished.");
    for (qsizetype i = 0; i < waiting.size(); ++i)
        waiting[i]->change([&](CardState& state) {
            // With nothing running, the head of the queue waits for a measurement or a new plan
            // and not for a copy, so it gets no such message.
            state.message = i > 0 || running > 0 ? std::optional(message) : std::nullopt;
        });
    board.announce();
    if (!outdated) return;
    // run() empties this set, so between two starts a card is sent back at most once.
    plannedAgain << outdated->id();
    prepareAgain(outdated);
}

// A drive that is away has its key without a value and counts as measured. Otherwise pump() and
// measureRoom() would call each other without end.
bool CopyScheduler::isMeasured(const PreparedCard& card, const std::optional<Room>& room) {
    return room && std::all_of(card.destinations.begin(), card.destinations.end(),
                               [&](const MountedDestination& drive) {
                                   return room->contains(drive.volume.mountPath);
                               });
}

bool CopyScheduler::fits(const MountedDestination& drive, const PreparedCard& card, const Bytes& reserved,
                         const Room& room) {
    // On a drive of 4 TB, 80 GB stay free: a card of 100 GB beside 60 GB still to come from others
    // needs 240 GB. A drive that is away counts as having 0.
    const quint64 others = drive.volume.uuid ? reserved.value(*drive.volume.uuid) : 0;
    return room.value(drive.volume.mountPath).value_or(0) >=
           card.scan.totalBytes() + others + quint64(double(drive.volume.capacity) * reserve);
}

// Drives may take their time to answer. The queue is looked at anew when they have.
void CopyScheduler::measureRoom() {
    // One measurement at a time. A card added meanwhile with other drives fails isMeasured() when
    // the answer comes, and that asks for the next one.
    if (std::exchange(isMeasuring, true)) return;
    QSet<QString> paths;
    for (const CardItemPtr& card : std::as_const(waiting))
        if (card->state().prepared)
            for (const MountedDestination& drive : card->state().prepared->destinations)
                paths << drive.volume.mountPath;
    inBackground(
        &board,
        [context = board.context, paths] {
            Room room;
            for (const QString& path : paths) {
                const auto volume = context->volumes->info(path);
                room[path] = volume ? std::optional(volume->available) : std::nullopt;
            }
            return room;
        },
        [this](const Room& room) {
            // Reset before pump(), which may need another measurement. With the flag still set,
            // measureRoom() would return at once and the queue would stand still.
            isMeasuring = false;
            pump(room);
        });
}

void CopyScheduler::run(const CardItemPtr& card) {
    hasRun = true;
    // A new copy changes the room on the drives, so cards that were sent back before it may be
    // sent back once more.
    plannedAgain.clear();
    CardNotes& notes = board.notes(card);
    notes.isRunning = true;
    notes.userStopped = false;
    AppLog::write(u"card %1 copy started"_s.arg(card->state().logName()));
    board.change(card, [](CardState& state) {
        state.queued = false;
        state.stage = PipelineStage::preflight;
        state.message.reset();
        state.progress.reset();
    });

    const auto pipeline = notes.pipeline;
    // What comes after the result belongs to a thread that was given up.
    const auto whileRunning = [this, alive = QPointer<CardBoard>(&board), id = card->id(),
                               run = pipeline.get()](const std::function<void(const CardItemPtr&)>& then) {
        // The card is looked up by its id when the call arrives, since it may have gone or begun
        // another run by then. `run` is compared and never dereferenced.
        MainThread::post(alive, [this, id, run, then] {
            const CardItemPtr card = board.item(id);
            if (card && board.notes(card).isRunning && board.notes(card).pipeline.get() == run) then(card);
        });
    };
    pipeline->onEvent = [this, whileRunning](const PipelineEvent& event) {
        whileRunning([this, event](const CardItemPtr& card) { take(card, event); });
    };
    // The thread gets copies of plan, options and volume, so later changes to the card's state do
    // not reach a run under way.
    std::thread([this, whileRunning, pipeline, steps = board.steps, prepared = *card->state().prepared,
                 options = card->state().options, volume = card->state().volume, onCopied = onCopied] {
        const PipelineResult result = steps.run(*pipeline, prepared, options);
        // Told whatever the result is, and also for a run that was given up, since it does not
        // pass through whileRunning.
        if (onCopied && volume && !volume->isDiskImage) onCopied(*volume, result.job);
        whileRunning([this, result](const CardItemPtr& card) { finish(card, result); });
    }).detach();
}

void CopyScheduler::take(const CardItemPtr& card, const PipelineEvent& event) {
    const PipelineStage before = card->state().stage;
    if (event.progress) CopyLog::slowDrives(card->state(), *event.progress);
    board.change(card, [&](CardState& state) {
        // Only the result ends a run.
        if (event.stage < PipelineStage::done) state.stage = event.stage;
        // Compared before the new progress replaces the old. progressAt thus keeps the time of the
        // last real advance.
        if (event.progress && isNewProgress(state.progress, *event.progress))
            state.progressAt = board.context->clock->now();
        if (event.progress) state.progress = event.progress;
        // What was said on the way is over at the end.
        if (event.message || event.stage >= PipelineStage::done) state.message = event.message;
    });
    // pump() no longer counts a card that is being analysed, so the next may start. The stage from
    // before limits this to the first such event.
    if (event.stage == PipelineStage::analysing && before != event.stage) pump();
}

void CopyScheduler::finish(const CardItemPtr& card, const PipelineResult& result) {
    CardNotes& notes = board.notes(card);
    // Cleared first: late events of this run are dropped from here on, and the pump() at the end
    // no longer counts the card.
    notes.isRunning = false;
    CopyLog::result(result, notes.userStopped);
    board.change(card, [&](CardState& state) {
        state.result = result;
        state.stage =
            result.record.status == CardStatus::failed ? PipelineStage::failed : PipelineStage::done;
    });
    board.settle(card);
    // Reads the result from the card's state, so it has to come after the change above.
    eject(card);
    ended(card);
    pump();
}

// Only a card that may be formatted, and only the medium that was copied. One that was away meanwhile may
// hold more by now.
void CopyScheduler::eject(const CardItemPtr& card) {
    const CardState& state = card->state();
    const CardRecord& record = state.result->record;
    const CardNotes& notes = board.notes(card);
    if (!state.options.ejectCard.value_or(board.context->global().ejectCards) ||
        record.status != CardStatus::verified || !record.safeToFormat() || !notes.medium || notes.wasPulled ||
        !state.volume || state.volume->isDiskImage)
        return;
    // Runs beside the main thread on copies of its own. A failure is logged and changes nothing
    // about the card's result.
    std::thread([medium = *notes.medium, name = state.logName()] {
        if (!medium.isMounted()) return;
        if (const auto failure = DayClose::eject(medium.mountPath))
            AppLog::write(u"card %1 cannot be ejected: %2"_s.arg(name, *failure));
    }).detach();
}
