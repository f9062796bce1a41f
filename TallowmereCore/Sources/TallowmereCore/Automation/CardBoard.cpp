#include "Automation/CardBoard.h"

#include "Cards/ShootDay.h"
#include "History/FileDates.h"

namespace {

CardSight sightOf(const std::optional<VolumeInfo>& volume, const QString& name, Date now) {
    CardSight sight{.name = name, .day = ShootDay::day(now, QTimeZone::systemTimeZone()), .seenAt = now};
    if (!volume) return sight;
    sight.volumeUUID = volume->uuid;
    sight.usedBytes = volume->capacity - std::min(volume->available, volume->capacity);
    return sight;
}

}  // namespace

QSet<QString> QueueFacts::cardPaths() const {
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

void CardBoard::insert(const CardItemPtr& card, const std::optional<CardMedium>& medium) {
    cards.prepend(card);
    notes(card).medium = medium;
    publish();
}

void CardBoard::remove(const CardItemPtr& card) {
    const CardItemPtr kept = card;  // the argument may be the list's own
    cards.removeAll(kept);
    notesByID.remove(kept->id());
    publish();
}

void CardBoard::replace(const QList<CardItemPtr>& items) {
    cards = items;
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
        return !notes.wasPulled && (!notes.medium || !medium || notes.medium->isSameAs(*medium));
    });
}

CardItemPtr CardBoard::successor(const CardItemPtr& card) const {
    for (const CardItemPtr& other : cards) {
        if (other == card) break;
        if (other->state().mountPath == card->state().mountPath) return other;
    }
    return nullptr;
}

void CardBoard::see(const CardItemPtr& card) {
    const CardState& state = card->state();
    const CardSight sight = sightOf(state.volume, state.volumeName(), context->clock->now());
    card->change([&](CardState& state) { state.sight = sight.id; });
    context->history->seen.see(sight);
}

QUuid CardBoard::see(const std::optional<QString>& volumeUUID, const QString& name) {
    CardSight sight = sightOf(std::nullopt, name, context->clock->now());
    sight.volumeUUID = volumeUUID;
    context->history->seen.see(sight);
    return sight.id;
}

void CardBoard::see(const VolumeInfo& drive) {
    CardSight sight = sightOf(drive, drive.name, context->clock->now());
    sight.isRead = true;  // there are clips, and that is all that anybody has to know
    for (const CardSight& known : context->history->seen.cards())
        if (known.volumeUUID == sight.volumeUUID && known.fate == CardFate::leftOut &&
            known.usedBytes == sight.usedBytes)
            return;
    context->history->seen.see(sight);
    announce();
}

std::optional<CardRecord> CardBoard::recordOf(const CardPlan& plan, const CardSight& sight) const {
    if (plan.isUnchanged()) return plan.previous;
    const auto same = context->history->recordOf(sight.volumeUUID, sight.name, plan.fingerprint);
    return same ? same : context->history->backupOf(sight);
}

void CardBoard::noteContent(const CardItemPtr& card) {
    const CardState& state = card->state();
    const PreparedCard& prepared = *state.prepared;
    const CardPlan& plan = prepared.plan;
    CardSight sight = sightOf(state.volume, state.volumeName(), context->clock->now());
    sight.id = state.sight.value_or(state.id);
    sight.isRead = prepared.scan.unreadable.isEmpty();
    sight.files = prepared.scan.sizes();
    sight.fileDates = FileDates::pack(FileDates::of(prepared.scan));
    sight.fingerprint = plan.fingerprint;
    if (sight.isRead && sight.files.isEmpty()) return settle(card);
    // Whatever is wrong with its copies, its record knows, if only that of another project.
    if (const auto record = sight.isRead ? recordOf(plan, sight) : std::nullopt) {
        if (record->seenOn != sight.day)
            context->history->modify(record->id, [&](CardRecord& card) { card.seenOn = sight.day; });
        return settle(card);
    }
    sight.projectID = prepared.projectID;
    sight.roll = plan.roll;
    sight.cameraName = plan.cameraName;
    context->history->seen.see(sight);
}

void CardBoard::noteFate(const CardItemPtr& card, CardFate fate) {
    if (card->state().sight)
        context->history->seen.change(*card->state().sight, [&](CardSight& sight) { sight.fate = fate; });
}

void CardBoard::putAway(const QUuid& sight) {
    context->history->seen.change(sight, [](CardSight& sight) {
        sight.fate = CardFate::leftOut;
        sight.isPutAway = true;
    });
    announce();
}

void CardBoard::settle(const CardItemPtr& card) {
    if (card->state().sight) context->history->seen.settle(*card->state().sight);
}

void CardBoard::change(const CardItemPtr& card, const std::function<void(CardState&)>& edit) {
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
        if (notes(card).isThere) paths << card->state().mountPath;  // else another volume may be there
    facts->setCardPaths(paths);
    announce();
}
