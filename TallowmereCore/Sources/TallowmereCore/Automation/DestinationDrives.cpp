/*
 * Picks the drives a project is backed up to as volumes come and go, and has cards planned again
 * when that changes what they could use. Work that asks the stores or the disks goes through
 * run(), which does it on the preparation queue and hands an Outcome to finish() on the main
 * thread. choose() has drives assigned automatically, use() takes the user's pick or refuses it
 * with a note, and projectChanged() just lists what is mounted. After a change, finish() renews
 * the protected volumes before it sends cards back to be planned.
 */
#include "Automation/DestinationDrives.h"

#include "Automation/AutoDestinations.h"
#include "Automation/BackupLook.h"
#include "Automation/QueueThreads.h"
#include "Planning/DestinationPicker.h"
#include "Platform/Disks.h"
#include "Preflight/Preflight.h"
#include "Volumes/PhysicalIdentity.h"

namespace {

// A drive with room for the card is there that it was planned without, or at another place.
bool lacksOne(const PreparedCard& card, const QList<MountedDestination>& drives) {
    // A drive counts as planned when both volume UUID and mount path agree. With two or more
    // destinations, another drive must also have room to matter; with fewer it counts even when
    // full. A card planned for A alone gives true once B is mounted as well.
    return std::any_of(drives.begin(), drives.end(), [&](const MountedDestination& drive) {
        // A drive without an entry in `missing` is taken to need the whole card.
        const quint64 bytes = card.missing.value(drive.destination.volumeUUID, card.scan.totalBytes());
        const bool hasRoom = drive.volume.available >= Preflight::roomFor(drive.volume, bytes, {});
        return (hasRoom || card.destinations.size() < 2) &&
               std::none_of(card.destinations.begin(), card.destinations.end(),
                            [&](const MountedDestination& planned) {
                                return planned.volume.uuid == drive.volume.uuid &&
                                       planned.volume.mountPath == drive.volume.mountPath;
                            });
    });
}

// Since the card was planned for a drive, it was excluded, or has turned out to be a camera's.
bool usesOneOf(const PreparedCard& card, const QList<QString>& never) {
    return std::any_of(card.destinations.begin(), card.destinations.end(),
                       [&](const MountedDestination& drive) {
                           return never.contains(drive.volume.uuid.value_or(QString()));
                       });
}

// No card could be copied any more with two volumes of one drive.
std::optional<LText> onSameDrive(const TallowmereContext& context, const QUuid& id,
                                 const VolumeInfo& volume) {
    const PreflightOptions separate{.treatDiskImagesAsSeparateDevices =
                                        context.treatDiskImagesAsSeparateDevices()};
    // Both keys are made with the same options, so the setting for disk images holds on either
    // side of the comparison.
    const QString drive = Preflight::physicalKey(volume, separate);
    const auto project = context.projects->project(id);
    if (!project) return std::nullopt;
    for (const MountedDestination& other : context.mountedDestinations(*project)) {
        // The project may already have the chosen volume, which must not be refused because of
        // itself. Project drives that are not mounted are not compared.
        if (other.volume.uuid == volume.uuid ||
            !PhysicalIdentity::shareADrive(drive, Preflight::physicalKey(other.volume, separate)))
            continue;
        const LText reason = Preflight::onOneDrive(other.volume, volume);
        return Preflight::areTwins(other.volume, volume) ? reason
                                                         : text("%1 Bitte eine andere Platte anschließen.",
                                                                "%1 Please connect another drive.", reason);
    }
    return std::nullopt;
}

// Somebody who chooses a new drive while others are full has done what Today asks for.
QStringList fullDrives(const TallowmereContext& context, const QUuid& id, const VolumeInfo& volume) {
    QStringList full;
    const auto project = context.projects->project(id);
    // A chosen drive that is full itself replaces no other.
    if (!project || DestinationPicker::isFull(volume, 0)) return full;
    for (const MountedDestination& drive : context.mountedDestinations(*project))
        if (DestinationPicker::isFull(drive.volume, 0)) full << drive.destination.volumeUUID;
    return full;
}

// What a drive was in the project before somebody formatted it: that volume never comes back.
QStringList formattedVolumes(const TallowmereContext& context, const QUuid& id, const VolumeInfo& volume) {
    QStringList formatted;
    const auto project = context.projects->project(id);
    const QList<DiskInfo> disks = Disks::current()->all();
    for (const ProjectDestination& drive : project ? project->destinations : QList<ProjectDestination>())
        if (BackupLook::isOnDriveOf(volume, drive.volumeUUID, drive.name, drive.physicalIdentity) &&
            !BackupLook::mayHold(volume, drive.volumeUUID, disks))
            formatted << drive.volumeUUID;
    return formatted;
}

}  // namespace

DestinationDrives::DestinationDrives(CardBoard& board, DiskWatcher& watcher,
                                     std::function<void(const CardItemPtr&)> prepareAgain)
    : board(board), watcher(watcher), prepareAgain(std::move(prepareAgain)) {}

// `uuids` ends up as the watcher's protected volumes, which are not mounted read-only as cards.
// `former` goes to DestinationPicker alone.
void DestinationDrives::refreshProtected() {
    QSet<QString> uuids, former;
    for (const Project& project : board.context->projects->projects()) {
        for (const ProjectDestination& drive : project.destinations) uuids << drive.volumeUUID;
        for (const ProjectDestination& drive : project.allDrives()) former << drive.volumeUUID;
    }
    // Whoever takes a drive has been told of the clips there, but not of those that are no longer on it.
    SeenCards& seen = board.context->history->seen;
    // Done before the volumes with old copies join `uuids`, so that sightings are settled for the
    // projects' present drives only. One that was pulled stays open unless it is unknown.
    for (const CardSight& sight : seen.cards())
        if (sight.volumeUUID && uuids.contains(*sight.volumeUUID) &&
            (!sight.wasPulled() || sight.isUnknown()))
            seen.settle(sight.id);
    // Also those whose copies no longer count. A camera may have recorded there since.
    const QSet<QString> ofCameras = board.context->cameraDrives->found();
    const auto copies = board.context->history->copyPathsByVolume();
    // A volume with copies that is also a camera's goes to `former`: the picker hears of it, but
    // it can still be mounted read-only as a card, unless a project has it as a destination now.
    for (auto volume = copies.begin(); volume != copies.end(); ++volume)
        (ofCameras.contains(volume.key()) ? former : uuids) << volume.key();
    uuids.remove(QString());
    DestinationPicker::noteDrives(uuids + former);
    // This replaces the watcher's whole set, so it has to be complete each time.
    watcher.setProtectedVolumes(uuids);
}

void DestinationDrives::connected(const QString& volumeUUID) {
    // Noted even if automatic choice is off, and before choose(), whose work is given the same
    // facts.
    board.facts->addFreshDrive(volumeUUID);
    if (board.context->global().autoDestinations) choose();
}

void DestinationDrives::returned(const QString& volumeUUID) {
    const auto project = board.context->projects->active();
    if (!project) return;
    const QList<ProjectDestination> drives = project->allDrives();
    if (std::ranges::find(drives, volumeUUID, &ProjectDestination::volumeUUID) != drives.end()) choose();
}

// It could not be prepared, and another drive may help.
bool DestinationDrives::lacksDrive(const CardItemPtr& card) const {
    const CardState& state = card->state();
    return state.stage == PipelineStage::failed && !state.result && !board.notes(card).isUnreadable;
}

// Cards that wait for a drive, or for room on it, may go to another one.
void DestinationDrives::gone() {
    // If no card waits for a drive, the loss of one starts no new choice.
    const bool isAnyWaiting = std::ranges::any_of(board.items(), [&](const CardItemPtr& card) {
        return card->state().stage == PipelineStage::waiting || lacksDrive(card);
    });
    if (isAnyWaiting) choose();
}

// A full reader that is unplugged is many disks at once, and the cards that are planned next have to wait.
void DestinationDrives::choose() {
    // Calls made while a choice is queued fold into it: if eight volumes go before it begins, it
    // runs once.
    if (isQueued->exchange(true)) return;
    run([context = board.context, facts = board.facts, isQueued = isQueued] {
        // Cleared before anything is read. A drive that comes from here on queues another choice;
        // if this were cleared at the end, that call would be dropped.
        isQueued->store(false);
        // Asked when the work begins and not when it is queued, so a switch of project in between
        // is followed.
        const auto active = context->projects->active();
        const QUuid id = active ? active->id : QUuid();
        Outcome outcome;
        outcome.hasChanged = AutoDestinations::assign(*context, *facts, id, 0);
        // Read after assign(), so that the list reflects what it changed.
        if (const auto project = context->projects->project(id))
            outcome.drives = context->mountedDestinations(*project);
        return outcome;
    });
}

void DestinationDrives::use(const VolumeInfo& volume) {
    const auto project = board.context->projects->active();
    if (!project) return setNote(text("Zuerst ein Projekt anlegen.", "Create a project first."));
    setNote(std::nullopt);
    // Unlike in choose(), the project is fixed at the time of the call: the drive goes to the one
    // that was active when the user chose, even if another is active by the time this runs.
    run([context = board.context, facts = board.facts, id = project->id, volume] {
        Outcome outcome;
        if (!DestinationPicker::isCandidate(volume, context->treatDiskImagesAsSeparateDevices(),
                                            context->global().neverDestination)) {
            outcome.refusal = text(
                "„%1“ kann kein Ziel sein: Karte, Kameraordner, schreibgeschützt, zu klein oder in den Einstellungen gesperrt.",
                "“%1” cannot be a destination: card, camera folders, read-only, too small or blocked in Settings.",
                volume.name);
            return outcome;
        }
        outcome.refusal = onSameDrive(*context, id, volume);
        if (outcome.refusal) return outcome;
        const QStringList formatted = formattedVolumes(*context, id, volume);
        // Formatted volumes go first: if the chosen drive held one of them, full drives stay in
        // the project. With A formatted and B full, only A is handed to add() as left.
        const QStringList left = formatted.isEmpty() ? fullDrives(*context, id, volume) : formatted;
        context->projects->mutate(id, [&](Project& stored) { AutoDestinations::add(volume, stored, left); });
        AutoDestinations::assign(*context, *facts, id, 0);
        outcome.hasChanged = true;
        if (const auto project = context->projects->project(id))
            outcome.drives = context->mountedDestinations(*project);
        return outcome;
    });
}

// One after the other, and before the cards that are prepared next.
void DestinationDrives::run(const std::function<Outcome()>& work) {
    // work() runs while the inner lambda is being built, so still on the queue; just finish() runs
    // on the main thread. The work captures what it needs by value and does not touch this object.
    QueueThreads::prepare().async([this, alive = QPointer<CardBoard>(&board), work] {
        MainThread::post(alive, [this, outcome = work()] { finish(outcome); });
    });
}

void DestinationDrives::finish(const Outcome& outcome) {
    if (outcome.refusal) return setNote(outcome.refusal);
    // Cards are gone through even without a change: a known drive that is plugged in again alters
    // nothing in the project, but a card planned without it can use it now.
    if (outcome.hasChanged) tellOfChange();
    const QList<QString> never =
        board.context->global().neverDestination + board.context->cameraDrives->found().values();
    // A list of its own, so the loop keeps to the same cards even if prepareAgain changes the
    // board.
    const auto cards = board.items();
    for (const CardItemPtr& card : cards) {
        const CardState& state = card->state();
        // A waiting card without a plan is passed over, as there is nothing to compare with the
        // drives.
        const bool waits = state.stage == PipelineStage::waiting && state.prepared;
        if (lacksDrive(card) ||
            (waits && (lacksOne(*state.prepared, outcome.drives) || usesOneOf(*state.prepared, never))))
            prepareAgain(card);
    }
}

void DestinationDrives::projectChanged() {
    tellOfChange();
    const auto project = board.context->projects->active();
    if (!project) return;
    run([context = board.context, project = *project] {
        // `hasChanged` stays false, since projectChanged() has already told of the change;
        // finish() then just checks the cards.
        return Outcome{.drives = context->mountedDestinations(project)};
    });
}

void DestinationDrives::tellOfChange() {
    refreshProtected();
    if (onProjectChanged) onProjectChanged();
}

// Announces a real change only: clearing a note that is not there stays silent.
void DestinationDrives::setNote(const std::optional<LText>& note) {
    if (std::exchange(note_, note) != note) board.announce();
}
