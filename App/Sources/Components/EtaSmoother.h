#pragma once

#include <chrono>
#include <optional>

// Turns the jumpy estimate of the remaining time into one that counts down steadily.
class EtaSmoother {
public:
    using Clock = std::chrono::steady_clock;

    explicit EtaSmoother(Clock::time_point now = Clock::now()) : last(now) {}

    // Once a second, with the estimate in seconds.
    void tick(std::optional<double> target, Clock::time_point now = Clock::now());
    std::optional<double> shown() const { return seconds; }

private:
    std::optional<double> seconds;
    Clock::time_point last;
};
