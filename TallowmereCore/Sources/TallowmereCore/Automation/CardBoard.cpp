/*
 * Keeps the queue's cards, with a CardNotes for each, and passes what happens to them on to what
 * the history keeps of seen cards. Whatever alters the list ends in publish(), which hands the
 * paths of mounted cards to QueueFacts; its lock lets other threads read them without touching the
 * list. Edits of one card go through change(). Both ways end in announce(), which raises the
 * revision and emits changed(). Some of the methods that only write to the history, such as
 * leaveOut() and settle(), don't announce anything themselves.
 */
#include "Automation/CardBoard.h"

#include "Cards/MediaTypes.h"
#include "Cards/ShootDay.h"
#include "History/CardComparison.h"
#include "History/FileDates.h"

namespace {

CardSight sightOf(const VolumeInfo& volume, const QList<ScannedFile>& files, const QUuid& id,
                  const TallowmereContext& context) {
    const ScanResult scan{.files = files};
    // isRead starts as true, so a caller that has read nothing, or only a part, must set it to
    // false afterwards. Without a capacity, usedBytes stays empty instead of claiming a number.
    return {.id = id,
            .volumeUUID = volume.uuid,
            .name = volume.name,
            .day = ShootDay::today(*context.clock),
            .seenAt = context.clock->now(),
            .isRead = true,
            .files = scan.sizes(),
            .fileDates = FileDates::pack(FileDates::of(scan)),
            .usedBytes = volume.capacity ? std::optional(volume.used()) : std::nullopt,
            .seenAs = context.history->nextEvent()};
}

}  // namespace

QSet<QString> QueueFacts::cardPaths() const {
    // The copy is made while the lock is held, so the caller can go through it afterwards without
    // the lock.
    const std::lock_guard guard(lock);
    return paths;
}

void QueueFacts::setCardPaths(const QSet<QString>& paths) {
    const std::lock_guard guard(lock);
    this->paths = paths;
}

QList<QString> QueueFacts::freshDrives() const {
    const std::lock_guard guard(lock);
    return fresh;
}

void QueueFacts::addFreshDrive(const QString& uuid) {
    const std::lock_guard guard(lock);
    // Each drive is listed once, at its latest connection: A, B and then A again gives B, A.
    fresh.removeAll(uuid);
    fresh << uuid;
}

CardBoard::CardBoard(ContextPtr context, CardSteps steps)
    : context(std::move(context)), steps(std::move(steps)) {}

CardItemPtr CardBoard::item(const QUuid& id) const {
    for (const CardItemPtr& card : cards)
        if (card->id() == id) return card;
    return nullptr;
}

CardItemPtr CardBoard::itemOf(const CardRecord& record) const {
    const auto belongs = [&](const CardItemPtr& item) {
        const CardState& card = item->state();
        // Once there is a result, its record alone decides, whatever the plan said.
        if (card.result) return card.result->record.id == record.id;
        if (!card.prepared || card.stage == PipelineStage::cancelled) return false;
        // A further copy of an unchanged card gets a record of its own.
        const CardPlan& plan = card.prepared->plan;
        // Two empty fingerprints would be equal and tie unrelated cards together, so an empty one
        // never matches.
        return plan.recordID == record.id ||
               (!plan.fingerprint.isEmpty() && plan.fingerprint == record.fingerprint);
    };
    // The first match wins, and insert() puts new cards in front, so that is the one inserted
    // last.
    const auto item = std::ranges::find_if(cards, belongs);
    return item == cards.end() ? nullptr : *item;
}

CardItemPtr CardBoard::leftOut(const QUuid& sight) const {
    // Where one was pulled, its twin may be by now.
    for (const CardItemPtr& item : cards)
        if (item->state().sight == sight && item->state().stage == PipelineStage::cancelled &&
            isMounted(item) && !notesByID.value(item->id()).wasPulled)
            return item;
    return nullptr;
}

void CardBoard::insert(const CardItemPtr& card, const std::optional<CardMedium>& medium) {
    cards.prepend(card);
    // Set before publish(), so that whoever reacts to changed() finds the medium already there.
    notes(card).medium = medium;
    publish();
}

void CardBoard::remove(const CardItemPtr& card) {
    const CardItemPtr kept = card;  // the argument may be the list's own
    cards.removeAll(kept);
    // The list may have held the last other reference, so kept is also what keeps the id readable
    // here.
    notesByID.remove(kept->id());
    publish();
}

void CardBoard::replace(const QList<CardItemPtr>& items) {
    cards = items;
    // Cards that were in the old list lose their notes, too. publish() then creates default ones,
    // by which each card counts as mounted.
    notesByID.clear();
    publish();
}

bool CardBoard::hasOpen(const QString& path, const std::optional<CardMedium>& medium) const {
    return std::any_of(cards.begin(), cards.end(), [&](const CardItemPtr& card) {
        const CardState& state = card->state();
        if (state.mountPath != path || state.stage == PipelineStage::done ||
            state.stage == PipelineStage::cancelled)
            return false;
        const CardNotes notes = notesByID.value(card->id());
        // A medium that is unknown on either side counts as the same one: a failed card without a
        // medium still blocks its path, while one with a different known medium or one that was
        // pulled does not.
        return !notes.wasPulled && (!notes.medium || !medium || notes.medium->isSameAs(*medium));
    });
}

CardItemPtr CardBoard::successor(const CardItemPtr& card) const {
    for (const CardItemPtr& other : cards) {
        // New cards go in front, so only those before this one came later. Reaching the card
        // itself means that nothing has followed it.
        if (other == card) break;
        if (other->state().mountPath == card->state().mountPath) return other;
    }
    return nullptr;
}

QString CardBoard::today() const {
    return ShootDay::today(*context->clock);
}

QUuid CardBoard::see(const VolumeInfo& volume, const QUuid& id) {
    CardSight sight = sightOf(volume, {}, id.isNull() ? QUuid::createUuid() : id, *context);
    // The file list is empty because nobody has looked, and this keeps it from being taken for an
    // empty card.
    sight.isRead = false;
    context->history->seen.see(sight);
    return sight.id;
}

QUuid CardBoard::see(const VolumeInfo& drive, const QList<ScannedFile>& clips, const QUuid& id) {
    SeenCards& seen = context->history->seen;
    CardSight sight = sightOf(drive, clips, id.isNull() ? QUuid::createUuid() : id, *context);
    sight.isDrive = true;
    // What was left out on this drive stays as it is if its content is unknown or it shares a clip
    // with what is there now. The caller then gets the old id, which may differ from the one
    // passed in, and nothing is announced.
    const auto known = seen.leftOut(drive);
    if (known && (known->isUnknown() || CardComparison::shareClip({known->files, known->fileDates},
                                                                  {sight.files, sight.fileDates}))) {
        if (known->id != id) seen.settle(id);
        return known->id;
    }
    // With a backup, the new sight is not stored, though its id is still returned.
    if (context->history->backupOf(sight))
        seen.settle(id);
    else
        seen.see(sight);
    announce();
    return sight.id;
}

std::optional<CardRecord> CardBoard::recordOf(const CardPlan& plan, const CardSight& sight) const {
    // From the surest to the broadest: the plan's own earlier record, then one with the same
    // volume, name and fingerprint, then any backup that the history finds for the sight.
    if (plan.isUnchanged()) return plan.previous;
    const auto same = context->history->recordOf(sight.volumeUUID, sight.name, plan.fingerprint);
    return same ? same : context->history->backupOf(sight);
}

void CardBoard::noteContent(const CardItemPtr& card) {
    const CardState& state = card->state();
    // The card must have been prepared; this is not checked here.
    const PreparedCard& prepared = *state.prepared;
    const CardPlan& plan = prepared.plan;
    CardSight sight = sightOf(state.volume.value_or(VolumeInfo{.name = state.volumeName()}),
                              prepared.scan.files, state.sight.value_or(state.id), *context);
    sight.isRead = prepared.scan.unreadable.isEmpty();
    // Without any clip, what could be read tells nothing.
    if (!sight.isRead && std::none_of(sight.files.keyBegin(), sight.files.keyEnd(), MediaTypes::isFootage)) {
        // Sizes and dates go together, so that neither describes files that the other lacks.
        sight.files.clear();
        sight.fileDates.reset();
    }
    sight.fingerprint = plan.fingerprint;
    sight.projectID = prepared.projectID;
    sight.roll = plan.roll;
    sight.cameraName = plan.cameraName;
    // Stored before it may be settled below. A card with even one unreadable file is not settled
    // here, since a record can't vouch for what nobody could read.
    context->history->seen.see(sight);  // also ends what was known of the same card
    // Whatever is wrong with its copies, its record knows, if only that of another project.
    if (sight.isRead && (MediaTypes::areOfEmptyCard(sight.files) || recordOf(plan, sight))) settle(card);
}

void CardBoard::leaveOut(const CardItemPtr& card) {
    // A card without a sight has nothing in the history to mark, so this does nothing.
    if (card->state().sight) context->history->seen.leaveOut(*card->state().sight, today());
}

void CardBoard::pull(const CardItemPtr& card) {
    if (card->state().sight) context->history->seen.pull(*card->state().sight);
}

void CardBoard::takeOff(const QUuid& sight) {
    context->history->seen.takeOff(sight, today());
    announce();
}

void CardBoard::settle(const CardItemPtr& card) {
    if (card->state().sight) context->history->seen.settle(*card->state().sight);
}

void CardBoard::change(const CardItemPtr& card, const std::function<void(CardState&)>& edit) {
    // The card's own changed() comes first, then the board's. An edit made on the item directly
    // would leave the board's revision as it was.
    card->change(edit);
    announce();
}

void CardBoard::announce() {
    ++revision_;
    emit changed();
}

void CardBoard::publish() {
    QSet<QString> paths;
    for (const CardItemPtr& card : std::as_const(cards))
        if (notes(card).isMounted) paths << card->state().mountPath;  // else another volume may be there
    // The facts are replaced as a whole and before the announcement, so whoever reacts to it finds
    // paths that fit the list.
    facts->setCardPaths(paths);
    announce();
}
