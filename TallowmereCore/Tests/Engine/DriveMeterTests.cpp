/*
 * Replays timed writes into a DriveMeter and checks which speed, if any, it reports as slow. The
 * meter reads a fake clock, so each case turns its writes into begin and end events, sorts them,
 * and sets the clock before each event and before the final question. No real time passes.
 */
#include "Engine/DriveMeter.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

struct Write {
    double from;
    double to;  // after the moment of the question: still under way
    quint64 bytes;
};

struct Case {
    const char* name;
    std::vector<Write> writes;
    double now;
    std::optional<double> speed;
};

// Back-to-back writes of one second each: steady(0, 5, 1000) gives five writes and 5,000 bytes.
std::vector<Write> steady(double from, double to, quint64 bytesPerSecond) {
    std::vector<Write> writes;
    for (double second = from; second < to; ++second) writes.push_back({second, second + 1, bytesPerSecond});
    return writes;
}

// An empty speed means the drive is not judged slow. In the half-write case 15 s count, from 5 to
// 20, so the first write adds half of its 1,000 bytes.
const Case cases[] = {
    {"never wrote", {}, 100, std::nullopt},
    {"too early to judge", steady(0, 5, 1000), 5.9, std::nullopt},
    {"slow", steady(0, 10, 16'777'216), 10, 16'777'216},
    {"fast enough", steady(0, 10, 45'000'000), 10, std::nullopt},
    {"idle for too long", steady(0, 11, 1000), 20, std::nullopt},
    {"hangs", {{0, 100, 0}}, 20, 0},
    {"half of a write inside the window", {{0, 10, 1000}, {10, 20, 500}}, 20, (500 + 500) / 15.0},
    // Together they wrote 3,000 bytes in 10 s, the first of which had 5 s to itself.
    {"two writers at once", {{0, 10, 2000}, {5, 8, 1000}}, 10, 300},
};

}  // namespace

TEST(DriveMeter, JudgesOnlyABusyDrive) {
    for (const Case& test : cases) {
        double time = 0;
        DriveMeter meter([&] { return time; });
        std::vector<std::pair<double, std::function<void()>>> events;
        for (const Write& write : test.writes) {
            events.emplace_back(write.from, [&] { meter.begin(); });
            if (write.to <= test.now) events.emplace_back(write.to, [&] { meter.end(write.bytes); });
        }
        // Stable, so a write that ends at the moment the next begins is still ended first.
        std::stable_sort(events.begin(), events.end(), [](auto& a, auto& b) { return a.first < b.first; });
        for (const auto& [moment, event] : events) {
            time = moment;
            event();
        }
        time = test.now;
        const auto speed = meter.slowNow();
        EXPECT_EQ(speed.has_value(), test.speed.has_value()) << test.name;
        EXPECT_NEAR(speed.value_or(0), test.speed.value_or(0), 0.001) << test.name;
    }
}
