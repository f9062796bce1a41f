#pragma once

#include <chrono>
#include <mutex>

// Adds up the time in which at least one of several calls was under way.
class BusyTime {
public:
    void begin() {
        const std::lock_guard guard(lock);
        if (calls++ == 0) since = Clock::now();
    }
    void end() {
        const std::lock_guard guard(lock);
        if (--calls == 0) sum += Seconds(Clock::now() - since);
    }
    // The seconds since the last time somebody asked.
    double take() {
        const std::lock_guard guard(lock);
        if (calls > 0) {
            const auto now = Clock::now();
            sum += Seconds(now - since);
            since = now;
        }
        return std::exchange(sum, Seconds(0)).count();
    }

private:
    using Clock = std::chrono::steady_clock;
    using Seconds = std::chrono::duration<double>;

    std::mutex lock;  // guards what follows
    Clock::time_point since;
    Seconds sum{0};
    int calls = 0;
};
