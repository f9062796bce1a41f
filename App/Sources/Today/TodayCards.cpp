/*
 * Puts each listed card into at most one list by the first rule that fits, sorts the lists, and
 * then picks from the finished cards those that count for the day and project. The counting comes
 * last, as it reads `done` in its final order.
 */
#include "Today/TodayCards.h"

#include "Components/CardVisualState.h"
#include "History/CardDays.h"

qsizetype TodayCards::ready() const {
    return std::ranges::count_if(running, &CardState::readyToStart);
}

TodayCards todayCards(const QList<KnownCard>& listed, const QString& day,
                      const std::optional<QUuid>& project) {
    TodayCards cards;
    const CardDays today(day);
    for (const KnownCard& card : listed) {
        // An item with a result is treated as if it had none: from then on its record decides.
        const CardState* state = card.item && !card.item->state().result ? &card.item->state() : nullptr;
        if (state && !state->isFinished())
            cards.running << *state;
        else if (state)
            cards.failed << *state;
        else if (card.record)  // one of an earlier day may have been seen today
            (card.isEarlier || (card.sight && !today.contain(*card.record)) ? cards.open : cards.done)
                << card;
        else if (card.wasNotCopied())
            cards.notCopied << card;
    }
    std::ranges::stable_sort(cards.running, std::less<>(), &CardState::sortKey);
    std::ranges::stable_sort(cards.failed, std::less<>(), &CardState::sortKey);
    // Only cards with a record get into these two lists, so the comparison may read it unchecked.
    // A card with an error from 9:00 comes before one without from 11:00; between equals the newer
    // is first.
    for (QList<KnownCard>* copied : {&cards.open, &cards.done})
        std::ranges::stable_sort(*copied, [](const KnownCard& a, const KnownCard& b) {
            const auto hasError = [](const KnownCard& card) {
                return CardVisualState::of(card.standing).kind == CardVisualState::error;
            };
            return hasError(a) != hasError(b) ? hasError(a) : a.record->createdAt > b.record->createdAt;
        });
    for (const KnownCard& card : std::as_const(cards.done))
        if (card.record->projectID == project && today.contain(*card.record) &&
            card.standing.situation != CardSituation::replaced)
            cards.counted << *card.record;
    return cards;
}
