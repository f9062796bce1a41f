#include "Today/TodayCards.h"

namespace {

// The record that the card is writing just now, or will go on with.
bool isInWork(const CardState& card, const CardRecord& record) {
    if (card.isFinished() || !card.prepared) return false;
    const CardPlan& plan = card.prepared->plan;
    if (card.overrides.recordID == record.id) return true;
    if (plan.resumed && plan.previous && plan.previous->id == record.id) return true;
    // While its reports are written, a card's record already says how it ended.
    return card.isRunning() && plan.fingerprint == record.fingerprint && plan.roll == record.roll;
}

}  // namespace

qsizetype TodayCards::ready() const {
    return std::ranges::count_if(running, &CardState::readyToStart);
}

TodayCards todayCards(const QList<CardState>& queue, const QList<RecordOnToday>& records) {
    TodayCards cards;
    for (const CardState& card : queue) {
        if (!card.isFinished()) cards.running += card;
        if (card.stage == PipelineStage::failed && !card.result) cards.failed += card;
    }
    std::ranges::stable_sort(cards.running, std::less<>(), &CardState::sortKey);
    std::ranges::stable_sort(cards.failed, std::less<>(), &CardState::sortKey);

    QList<RecordOnToday> done;
    for (const RecordOnToday& one : records)
        if (one.record.status != CardStatus::copying &&
            std::ranges::none_of(queue, [&](const CardState& card) { return isInWork(card, one.record); }))
            done += one;
    std::ranges::stable_sort(done, [](const RecordOnToday& a, const RecordOnToday& b) {
        return a.hasError != b.hasError ? a.hasError : a.record.createdAt > b.record.createdAt;
    });
    for (const RecordOnToday& one : done) {
        cards.done += one.record;
        if (!one.isReplaced && one.isOfToday) cards.counted += one.record;
    }
    return cards;
}
