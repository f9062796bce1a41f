#pragma once

#include <deque>

#include "Engine/CopyProgress.h"

// Turns byte counts into progress records with speeds: of the last seconds, so that they follow changes but
// do not jump with every block.
class ProgressMeter {
public:
    using Clock = std::chrono::steady_clock;

    // A new phase starts from zero.
    void reset(Clock::time_point now = Clock::now());

    // Whether a record that only brings new byte counts is due.
    bool isDue(Clock::time_point now = Clock::now()) const;

    // Fills in the speeds. Counts as delivered.
    void complete(CopyProgress& progress, Clock::time_point now = Clock::now());

private:
    struct Samples {
        std::deque<std::pair<Clock::time_point, quint64>> list;
        // The speed since the oldest sample, when that is old enough.
        std::optional<double> add(quint64 bytes, Clock::time_point now, double leastAge);
    };

    Clock::time_point start = Clock::now();
    std::optional<Clock::time_point> last;
    Samples phase;
    Samples card;
};
