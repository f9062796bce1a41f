#pragma once

#include <QUuid>
#include <chrono>
#include <memory>
#include <optional>

// Turns the jumpy estimate of the remaining time into one that counts down steadily.
class EtaSmoother {
public:
    using Clock = std::chrono::steady_clock;

    explicit EtaSmoother(Clock::time_point now = Clock::now()) : last(now) {}
    // The one of a card, for as long as anybody shows it: the window and the phones say the same. Main
    // thread.
    static std::shared_ptr<EtaSmoother> of(const QUuid& card);

    // Once a second, with the estimate in seconds.
    void tick(std::optional<double> target, Clock::time_point now = Clock::now());
    // The same for whoever asks more often.
    void follow(std::optional<double> target, Clock::time_point now = Clock::now());
    std::optional<double> shown() const { return seconds; }

private:
    std::optional<double> seconds;
    Clock::time_point last;
};
