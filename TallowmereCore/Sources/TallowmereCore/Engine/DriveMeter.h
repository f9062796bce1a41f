#pragma once

#include <deque>
#include <functional>
#include <mutex>
#include <optional>

// Measures how fast a drive really writes, from the write calls themselves. Several writers may use it at
// once.
class DriveMeter {
public:
    using Uptime = std::function<double()>;  // seconds

    static constexpr double slowSpeed = 45'000'000;  // bytes per second; below it a drive counts as slow

    explicit DriveMeter(Uptime clock = nullptr);

    void begin();             // a write call starts
    void end(quint64 bytes);  // it ended, with so many bytes written

    // The current speed in bytes per second, when the drive is slow right now. A drive that was idle too much
    // of the last seconds is not judged.
    std::optional<double> slowNow() const;

private:
    struct Span {
        double from;
        double to;
        quint64 bytes;
    };

    const Uptime clock;
    mutable std::mutex lock;  // guards what follows
    std::deque<Span> spans;   // of the last 15 s; they never overlap
    int active = 0;           // write calls in progress
    double since = 0;         // start of the time that they have not yet accounted for
    std::optional<double> first;
};
