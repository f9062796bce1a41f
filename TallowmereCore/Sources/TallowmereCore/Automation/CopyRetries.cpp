#include "Automation/CopyRetries.h"

#include "Files/AppLog.h"
#include "Support/IssueCode.h"
#include "Volumes/PhysicalIdentity.h"

namespace {

constexpr int mostAutoRetries = 2;

// One that is merely full was there all the time, and would only be full again.
bool lostADrive(const PipelineResult& result) {
    const auto left =
        std::ranges::count_if(result.issues, [](const Issue& issue) { return issue.is("dest-offline"); });
    return left > std::ranges::count_if(result.job.destinations, &DestinationState::ranFull);
}

}  // namespace

bool CopyRetries::isThere(const CardItemPtr& card) const {
    if (!board.item(card->id()) || !board.notes(card).isMounted) return false;
    // The card may have been inserted again, and be in the queue a second time.
    return std::none_of(board.items().begin(), board.items().end(), [&](const CardItemPtr& other) {
        return other != card && other->state().mountPath == card->state().mountPath &&
               !other->state().isFinished() && board.notes(other).isMounted;
    });
}

bool CopyRetries::canRetry(const CardItemPtr& card) const {
    const CardState& state = card->state();
    return state.isFinished() && state.result && isThere(card) &&
           (state.result->record.status != CardStatus::verified || lacksACopy(state.result->record));
}

// It lies on one drive only, and another one of its project has come since.
bool CopyRetries::lacksACopy(const CardRecord& copied) const {
    const CardRecord record = board.context->history->record(copied.id).value_or(copied);
    const auto project = board.context->projects->project(record.projectID);
    if (!project || record.driveCount() >= 2) return false;
    const QList<QString> never = board.context->global().neverDestination;
    return std::ranges::any_of(project->destinations, [&](const ProjectDestination& drive) {
        return !never.contains(drive.volumeUUID) &&
               std::ranges::any_of(
                   board.disks, [&](const DiskInfo& disk) { return disk.volumeUUID == drive.volumeUUID; }) &&
               std::ranges::none_of(record.copies, [&](const VerifiedCopy& copy) {
                   return PhysicalIdentity::shareADrive(copy.physicalIdentity, drive.physicalIdentity);
               });
    });
}

void CopyRetries::retry(const CardItemPtr& card) {
    if (!canRetry(card)) return;
    AppLog::write(u"card %1 resumed"_s.arg(card->state().logName()));
    scheduled.remove(card->id());
    board.notes(card).startWhenReady = true;
    card->change([](CardState& state) {
        // Also an attempt that was to be a new copy goes on as what it is.
        state.overrides.recordID = state.result->record.id;
        state.result.reset();
        state.progress.reset();
        state.progressAt.reset();
        state.message.reset();  // it may have said that this comes
        state.countdownStopped = true;
        state.allowDuplicate = true;
        // What is missing is added to the folder that the last attempt has begun.
        state.overrides.existingFolder = ExistingFolderChoice::addMissing;
        if (std::exchange(state.overrides.freshCopy, std::nullopt).value_or(false))
            state.overrides.folderName.reset();
    });
    preparation.prepare(card);
}

void CopyRetries::runEnded(const CardItemPtr& card) {
    if (waitsForADrive(card) && !mayRetryByItself(card))
        board.change(card, [](CardState& state) {
            state.message =
                text("Die Kopie geht nicht mehr von selbst weiter. Sie wartet auf „Kopie fortsetzen“.",
                     "The copy no longer goes on by itself. It waits for “Resume copy”.");
        });
    offer(card, text("Eine Platte war kurz weg. Die Kopie setzt in 10 Sekunden selbst fort.",
                     "A drive dropped out for a moment. The copy resumes by itself in 10 seconds."));
}

void CopyRetries::driveCame() {
    const auto cards = board.items();
    // It may be what an interrupted copy waits for, also one of another project.
    for (const CardItemPtr& card : cards)
        if (board.notes(card).interrupted && board.notes(card).isMounted &&
            card->state().stage != PipelineStage::cancelled)
            preparation.prepare(card);
    for (const CardItemPtr& card : cards)
        offer(card, text("Die Platte ist wieder da. Die Kopie setzt in 10 Sekunden selbst fort.",
                         "The drive is back. The copy resumes by itself in 10 seconds."));
}

void CopyRetries::askFor(const DiskInfo& drive, const LText& message) {
    for (const CardItemPtr& card : board.items()) {
        if (!mayRetryByItself(card) || card->state().message == message) continue;
        const auto& planned = card->state().prepared->destinations;
        if (std::ranges::any_of(planned, [&](const MountedDestination& one) {
                return one.volume.uuid && one.volume.uuid == drive.volumeUUID;
            }))
            board.change(card, [&](CardState& state) { state.message = message; });
    }
}

bool CopyRetries::waitsForADrive(const CardItemPtr& card) {
    return canRetry(card) && lostADrive(*card->state().result) && card->state().prepared;
}

bool CopyRetries::mayRetryByItself(const CardItemPtr& card) {
    const CardNotes& notes = board.notes(card);
    // What became of a card that was inserted again is up to the user.
    return waitsForADrive(card) && !board.successor(card) && !notes.userStopped &&
           notes.autoRetries < mostAutoRetries;
}

// Once all its drives are there, wherever they are mounted now.
void CopyRetries::offer(const CardItemPtr& card, const LText& message) {
    if (!mayRetryByItself(card) || scheduled.contains(card->id())) return;
    QSet<QString> drives;
    for (const MountedDestination& drive : card->state().prepared->destinations)
        drives << drive.volume.uuid.value_or(QString());
    const auto allThere = [volumes = board.context->volumes, drives]() mutable {
        for (const VolumeInfo& volume : volumes->mountedVolumes())
            if (volume.uuid) drives.remove(*volume.uuid);
        return drives.isEmpty();
    };
    inBackground(&board, allThere, [this, id = card->id(), message](bool areThere) {
        const CardItemPtr card = board.item(id);
        if (!areThere || !card || !mayRetryByItself(card) || scheduled.contains(id)) return;
        ++board.notes(card).autoRetries;
        board.change(card, [&](CardState& state) { state.message = message; });
        // When the user goes on with it before, nothing is left to do.
        const auto timer = std::make_shared<QTimer>();
        timer->setSingleShot(true);
        QObject::connect(timer.get(), &QTimer::timeout, &board, [this, id] {
            const auto timer = scheduled.take(id);  // outlives its own signal
            if (const CardItemPtr card = board.item(id)) retry(card);
        });
        timer->start(board.steps.pause);
        scheduled[id] = timer;
    });
}
