#pragma once

#include "Automation/CardItem.h"

// How far a card's whole backup is: the first half is the copy, the second half reads everything back.
struct CardProgress {
    double fraction = 0;
    QString phase;                      // what happens now
    std::optional<double> secondsLeft;  // as it is measured, with all its jumps
    std::optional<double> analysis;     // 0 to 1, only while clips are checked

    static CardProgress of(const CardState& card);
    bool operator==(const CardProgress&) const = default;
};
