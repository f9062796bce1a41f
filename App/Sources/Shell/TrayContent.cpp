/*
 * Turns the state of cards and of the whole queue into what the tray displays. Symbol, color and
 * word of a card come from CardVisualState, for cards in work and for known ones alike.
 */
#include "Shell/TrayContent.h"

TrayCard TrayCard::of(const CardState& card, const CardStanding& standing) {
    const auto state = CardVisualState::of(standing);
    TrayCard shown{.id = card.id,
                   .symbol = state.symbol(),
                   .color = state.color(),
                   .roll = card.roll(),
                   .camera = card.cameraName()};
    // Fills either the seconds or the word, never both: a countdown at 12 gives “12 s” and leaves
    // the word empty.
    if (card.countdown)
        shown.seconds = QString::number(*card.countdown) + u" s"_s;
    else
        shown.word = state.word();
    if (card.progress) shown.copied = card.progress->fraction();
    return shown;
}

TrayCard TrayCard::of(const KnownCard& card) {
    const auto state = CardVisualState::of(card.standing);
    // A card without a record must have a sight, which is then read unchecked.
    return {.id = card.record ? card.record->id : card.sight->id,
            .symbol = state.symbol(),
            .color = state.color(),
            .roll = card.name(),
            .camera = card.record ? card.record->cameraName : card.sight->cameraName.value_or(QString()),
            .word = state.word()};
}

Symbol traySymbol(TrafficLight worst) {
    switch (worst) {
        case TrafficLight::idle:
            return Symbol::copies;
        case TrafficLight::safe:
            return Symbol::safe;
        case TrafficLight::countdown:
            return Symbol::countdown;
        case TrafficLight::running:
            return Symbol::running;
        case TrafficLight::warning:
            return Symbol::warning;
        case TrafficLight::error:
            return Symbol::error;
    }
    // Reached by a value that no case names.
    return Symbol::copies;
}
