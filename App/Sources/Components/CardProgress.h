#pragma once

#include "Automation/CardItem.h"

// How far a card's whole backup is: the first half is the copy, the second half reads everything back.
struct CardProgress {
    double fraction = 0;
    QString phase;                      // what happens now
    std::optional<double> secondsLeft;  // as it is measured, with all its jumps
    std::optional<double> analysis;     // 0 to 1, only while clips are checked
    QUuid card;

    static CardProgress of(const CardState& card);
    // How much of the card was really copied, and how much of it was read back, from 0 to 1: a card that is
    // pulled goes through the same stages.
    static double copied(const CardState& card);
    static double checked(const CardState& card);
    bool operator==(const CardProgress&) const = default;
};
