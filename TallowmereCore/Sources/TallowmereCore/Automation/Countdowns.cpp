/*
 * Runs one timer per card that lowers the card's countdown each second and calls atEnd when the
 * time is up; stop() or a card that has left the board ends it without that call.
 */
#include "Automation/Countdowns.h"

#include "Platform/Preferences.h"

Countdowns::Countdowns(CardBoard& board, std::function<void(const CardItemPtr&)> atEnd)
    : seconds(Preferences::automationCountdown.standard), board(board), atEnd(std::move(atEnd)) {}

void Countdowns::start(const CardItemPtr& card) {
    card->change([this](CardState& state) {
        state.countdownStopped = false;
        state.countdown = seconds;
    });
    // Without any seconds to wait, the card starts within this call.
    if (seconds < 1) return atEnd(card);
    const auto timer = std::make_shared<QTimer>();
    QObject::connect(timer.get(), &QTimer::timeout, &board, [this, id = card->id()] { tick(id); });
    timer->start(std::chrono::seconds(1));
    timers[card->id()] = timer;
    board.announce();
}

void Countdowns::stop(const CardItemPtr& card) {
    timers.remove(card->id());
    if (card->state().countdown) card->change([](CardState& state) { state.countdown.reset(); });
}

void Countdowns::tick(const QUuid& id) {
    const auto timer = timers.value(id);  // outlives its own signal
    const CardItemPtr card = board.item(id);
    // From 3, two ticks lead to 2 and 1, and the third starts the card.
    if (card && card->state().countdown.value_or(0) > 1) {
        board.change(card, [](CardState& state) { --*state.countdown; });
        return;
    }
    timers.remove(id);
    if (card && card->state().countdown) atEnd(card);
}
