#include "Shell/TrayContent.h"

TrayCard TrayCard::of(const CardState& card, const CardStanding& standing) {
    const auto state = CardVisualState::of(standing);
    TrayCard shown{.id = card.id,
                   .symbol = state.symbol(),
                   .color = state.color(),
                   .roll = card.roll(),
                   .camera = card.cameraName()};
    if (card.countdown)
        shown.seconds = QString::number(*card.countdown) + u" s"_s;
    else
        shown.word = state.word();
    if (card.progress) shown.copied = card.progress->fraction();
    return shown;
}

TrayCard TrayCard::of(const CardRecord& record, const CardVisualState& state) {
    return {.id = record.id,
            .symbol = state.symbol(),
            .color = state.color(),
            .roll = record.roll,
            .camera = record.cameraName,
            .word = state.word()};
}

TrayCard TrayCard::of(const KnownCard& notCopied) {
    const auto state = CardVisualState::of(notCopied.standing);
    return {.id = notCopied.sight->id,
            .symbol = state.symbol(),
            .color = state.color(),
            .roll = notCopied.name(),
            .camera = notCopied.sight->cameraName.value_or(QString()),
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
    return Symbol::copies;
}
