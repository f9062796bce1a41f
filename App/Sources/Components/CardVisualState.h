#pragma once

#include "Automation/CardStandings.h"
#include "Design/Symbol.h"

// The ten ways in which a card is shown, everywhere: one word, one symbol and one colour each.
struct CardVisualState {
    enum Kind { countdown, copying, verifying, ready, warning, error, safe, locked, known, copiesMissing };

    Kind kind = ready;
    int seconds = 0;      // left of the countdown
    double fraction = 0;  // copied so far, 0 to 1

    static CardVisualState of(const CardStanding& card);

    QString word() const;
    Symbol symbol() const;
    DS::Color color() const;
    bool isSafe() const { return kind == safe || kind == locked; }  // the card may be formatted

    bool operator==(const CardVisualState&) const = default;
};
