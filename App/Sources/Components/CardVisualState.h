#pragma once

#include "Automation/CardItem.h"
#include "Design/Symbol.h"

// The ten ways in which a card is shown, everywhere: one word, one symbol and one colour each.
struct CardVisualState {
    enum Kind { countdown, copying, verifying, ready, warning, error, safe, locked, known, copiesMissing };

    Kind kind = ready;
    int seconds = 0;      // left of the countdown
    double fraction = 0;  // copied so far, 0 to 1

    // Of a card in the queue.
    static CardVisualState of(const CardState& card);
    // Of a card in the history, with what is known of its copies by now.
    static CardVisualState of(const CardRecord& record, const std::optional<BackupCheck>& check);

    QString word() const;
    Symbol symbol() const;
    DS::Color color() const;
    bool isSafe() const { return kind == safe || kind == locked; }  // the card may be formatted

    bool operator==(const CardVisualState&) const = default;
};

// Why a card of the history may not be formatted, as its state tells. Empty when it may.
QString reasonNotToFormat(const CardRecord& record, const CardVisualState& state);
