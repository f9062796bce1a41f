#include "Automation/CardBoard.h"

#include "Cards/ShootDay.h"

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
    const Date now = context->clock->now();
    const CardSight sight{.volumeUUID = state.volume ? state.volume->uuid : std::nullopt,
                          .name = state.volumeName(),
                          .day = ShootDay::day(now, QTimeZone::systemTimeZone()),
                          .seenAt = now};
    card->change([&](CardState& state) { state.sight = sight.id; });
    context->history->seen.see(sight);
}

void CardBoard::noteContent(const CardItemPtr& card) {
    const CardState& state = card->state();
    const PreparedCard& prepared = *state.prepared;
    const CardPlan& plan = prepared.plan;
    const bool isRead = prepared.scan.unreadable.isEmpty();
    // Whatever is wrong with its copies, its record knows.
    if (isRead && (prepared.scan.files.isEmpty() || plan.isUnchanged())) return settle(card);
    const Date now = context->clock->now();
    context->history->seen.see({.id = state.sight.value_or(state.id),
                                .volumeUUID = state.volume ? state.volume->uuid : std::nullopt,
                                .name = state.volumeName(),
                                .day = ShootDay::day(now, QTimeZone::systemTimeZone()),
                                .seenAt = now,
                                .isRead = isRead,
                                .files = prepared.scan.sizes(),
                                .fingerprint = plan.fingerprint,
                                .projectID = prepared.projectID,
                                .roll = plan.roll,
                                .cameraName = plan.cameraName});
}

void CardBoard::noteFate(const CardItemPtr& card, CardFate fate) {
    if (card->state().sight)
        context->history->seen.change(*card->state().sight, [&](CardSight& sight) { sight.fate = fate; });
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
    for (const CardItemPtr& card : std::as_const(cards)) paths << card->state().mountPath;
    facts->setCardPaths(paths);
    announce();
}
