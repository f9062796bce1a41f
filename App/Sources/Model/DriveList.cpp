/*
 * Keeps the list of mounted volumes and tells which of them may take backups. refreshVolumes()
 * gathers a Listing in the background from copies of the state, and apply() merges it into the
 * members, where a drive that went missing is kept for a while. The queries for free drives filter
 * the merged list by the active project, the cards at hand and the cards seen before. forget()
 * marks a listing still under way as outdated, so that it cannot bring back an ejected drive.
 */
#include "Model/DriveList.h"

#include "Planning/DestinationPicker.h"
#include "Platform/Disks.h"
#include "Platform/FailedMounts.h"
#include "Support/InBackground.h"

namespace {

// A drive that has vanished from the list is dropped when it is missing for the third time.
constexpr int mostMissed = 2;

// What screens show of the list as a whole. Redrawing all drives for anything less costs too much.
bool looksSame(const QList<VolumeInfo>& a, const QList<VolumeInfo>& b) {
    // A field that screens show must be named here: when only others differ, apply() can keep the
    // old list and stay silent. Order counts too, and lists of different length are never the
    // same.
    const auto shown = [](const VolumeInfo& volume) {
        return std::tie(volume.mountPath, volume.uuid, volume.sharedUUID, volume.bsdName, volume.available,
                        volume.isReadOnly);
    };
    return std::equal(
        a.begin(), a.end(), b.begin(), b.end(),
        [&](const VolumeInfo& one, const VolumeInfo& other) { return shown(one) == shown(other); });
}

}  // namespace

DriveList::DriveList(AutomationController& controller) : controller(controller) {}

std::optional<VolumeInfo> DriveList::volume(const QString& uuid) const {
    const auto found = std::find_if(volumes_.begin(), volumes_.end(),
                                    [&](const VolumeInfo& volume) { return volume.uuid == uuid; });
    return found == volumes_.end() ? std::nullopt : std::optional(*found);
}

QList<VolumeInfo> DriveList::otherDrives() const {
    QList<VolumeInfo> others = freeDrives();
    others.removeIf([](const VolumeInfo& volume) { return !volume.uuid; });
    return others;
}

// refreshVolumes() also makes candidates of drives that lack an id of their own, so the free ones
// hold both kinds: otherDrives() keeps those with a uuid, this one those with a sharedUUID.
QList<VolumeInfo> DriveList::twins() const {
    QList<VolumeInfo> twins = freeDrives();
    twins.removeIf([](const VolumeInfo& volume) { return !volume.sharedUUID; });
    return twins;
}

// Starts from the backup candidates and takes away destinations of the active project, mount paths
// of cards in use, and volumes that may be a card by what the history has seen.
QList<VolumeInfo> DriveList::freeDrives() const {
    QSet<QString> taken;
    if (const auto project = controller.context()->projects->active())
        for (const ProjectDestination& destination : project->destinations) taken << destination.volumeUUID;
    QSet<QString> cards;
    for (const CardItemPtr& item : controller.items()) {
        const CardState& card = item->state();
        // A card that failed without a result and is still there keeps its mount path reserved,
        // even if isFinished() holds.
        const bool isBlocked =
            card.stage == PipelineStage::failed && !card.result && controller.isThere(item);
        if (!card.isFinished() || isBlocked) cards << card.mountPath;
    }
    // A card that was pulled stays in the list for a moment. What has just come may be one: nobody is asked
    // to format it before it was read, or somebody has said that it is not to be copied.
    const QList<CardSight> seen = controller.context()->history->seen.cards();
    const auto mayBeCard = [&](const VolumeInfo& volume) {
        return std::ranges::any_of(seen, [&](const CardSight& sight) {
            return sight.volumeUUID == volume.writtenUUID() &&
                   ((sight.wasPulled() && !controller.standings().isOfEarlierVisit(sight, volume)) ||
                    (sight.isInserted() && !sight.isRead));
        });
    };
    QList<VolumeInfo> others;
    for (const VolumeInfo& volume : volumes_)
        if (backupCandidates_.contains(volume.id()) && !taken.contains(volume.id()) &&
            !cards.contains(volume.mountPath) && !mayBeCard(volume))
            others << volume;
    return others;
}

bool DriveList::cardInserted(const CardRecord& record) const {
    return record.cardVolumeUUID && volume(*record.cardVolumeUUID);
}

// Divides the free space by the average size of the project's cards: 32 GB and 64 GB average 48
// GB, so 200 GB free gives 4. Cards of zero bytes would pull the average down and are skipped.
std::optional<qint64> DriveList::cardsLeft(const VolumeInfo& volume) const {
    const auto project = controller.context()->projects->active();
    if (!project) return std::nullopt;
    quint64 sum = 0;
    quint64 count = 0;
    const QList<CardRecord> cards = controller.context()->history->cards();
    for (const CardRecord& card : cards) {
        if (card.projectID != project->id || card.totalBytes == 0) continue;
        sum += card.totalBytes;
        ++count;
    }
    // With sum < count the average would round to 0, and the division would fail.
    return sum < count || count == 0 ? std::nullopt : std::optional(qint64(volume.available / (sum / count)));
}

void DriveList::refreshVolumes() {
    if (std::exchange(refreshing, true)) return;
    const ContextPtr context = controller.context();
    const auto list = [context, known = volumes_, never = context->global().neverDestination] {
        Listing listing{.volumes = context->volumes->mountedVolumes()};
        QSet<QString> paths;
        for (const VolumeInfo& volume : listing.volumes) {
            paths << volume.mountPath;
            const bool allowDiskImages = context->treatDiskImagesAsSeparateDevices();
            if (DestinationPicker::isCandidate(volume, allowDiskImages, never) ||
                DestinationPicker::lacksOwnID(volume, allowDiskImages, never))
                listing.candidates << volume.id();
            if (listing.candidates.contains(volume.id()) && DestinationPicker::needsClick(volume) &&
                DestinationPicker::isBlank(volume))
                listing.blank << volume.id();
        }
        // Drives that were known but did not turn up are looked up singly, so that apply() can
        // tell a busy one from one that is gone.
        for (const VolumeInfo& volume : known) {
            if (paths.contains(volume.mountPath)) continue;
            const auto mount = Mounts::holding(volume.mountPath);
            // One that could not write something can still be ejected.
            if ((mount && FailedMounts::contains(*mount)) ||
                Disks::current()->isMounted(volume.mountPath, volume.writtenUUID()))
                listing.stillMounted << volume.mountPath;
        }
        return listing;
    };
    inBackground(this, list, [this](Listing listing) {
        // Cleared first, or the repeated refreshVolumes() below would return at once.
        refreshing = false;
        // It may hold a drive that was ejected meanwhile.
        if (std::exchange(isOutdated, false)) return refreshVolumes();
        apply(std::move(listing));
        isListed = true;
        // The list is emptied before the calls, so that a later listing does not call the same
        // functions again.
        for (const auto& [receiver, then] : std::exchange(waiting, {}))
            if (receiver) then();
    });
}

void DriveList::whenListed(QObject* receiver, const std::function<void()>& then) {
    if (isListed) return then();
    waiting.emplace_back(receiver, then);
}

void DriveList::apply(Listing listing) {
    QSet<QString> listed;
    for (const VolumeInfo& volume : listing.volumes) {
        listed << volume.mountPath;
        missedRefreshes.remove(volume.mountPath);
    }
    // A missing drive is carried over into the new listing. Its count goes to 1 and 2 while it
    // stays; the third miss makes 3 > 2 and drops it. Any sign of it in between, listed or still
    // mounted, starts the count anew.
    for (const VolumeInfo& volume : volumes_) {
        if (listed.contains(volume.mountPath)) continue;
        if (listing.stillMounted.contains(volume.mountPath)) {
            missedRefreshes.remove(volume.mountPath);
        } else if (++missedRefreshes[volume.mountPath] > mostMissed) {
            missedRefreshes.remove(volume.mountPath);
            continue;
        }
        listing.volumes << volume;
        // The listing judged only what it found, so the earlier verdict goes along.
        if (backupCandidates_.contains(volume.id())) listing.candidates << volume.id();
    }
    if (looksSame(volumes_, listing.volumes) && backupCandidates_ == listing.candidates &&
        blankDrives_ == listing.blank && busyDrives_ == listing.stillMounted)
        return;
    volumes_ = listing.volumes;
    backupCandidates_ = listing.candidates;
    blankDrives_ = listing.blank;
    busyDrives_ = listing.stillMounted;
    emit changed();
}

void DriveList::forget(const QString& mountPath) {
    // A listing under way may have been read before the ejection; refreshVolumes() then throws it
    // away and makes another.
    isOutdated = refreshing;
    missedRefreshes.remove(mountPath);
    if (volumes_.removeIf([&](const VolumeInfo& volume) { return volume.mountPath == mountPath; }))
        emit changed();
}

void DriveList::showScreenshotDemo(const QList<VolumeInfo>& drives) {
    volumes_ = drives;
    isListed = true;
    for (const VolumeInfo& drive : drives) backupCandidates_ << *drive.uuid;
    emit changed();
}
