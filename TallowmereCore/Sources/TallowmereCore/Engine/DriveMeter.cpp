/*
 * Judges a drive by its writes of the last 15 seconds. Each `end` closes a span and moves `since`
 * on, so overlapping writers do not count the same time twice; `slowNow` sums up busy time and
 * bytes from these spans.
 */
#include "Engine/DriveMeter.h"

#include <chrono>

namespace {

constexpr double window = 15;
constexpr double leastTime = 6;
constexpr double leastBusyShare = 0.6;

double uptime() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

}  // namespace

DriveMeter::DriveMeter(Uptime clock) : clock(clock ? std::move(clock) : uptime) {}

void DriveMeter::begin() {
    const std::lock_guard guard(lock);
    const double now = clock();
    if (active++ == 0) since = now;
    if (!first) first = now;
}

void DriveMeter::end(quint64 bytes) {
    const std::lock_guard guard(lock);
    const double now = clock();
    if (active > 0) {
        // Writes running from 0 to 4 and from 1 to 6 give the spans 0–4 and 4–6.
        spans.push_back({since, now, bytes});
        since = now;
        --active;
    }
    while (!spans.empty() && spans.front().to < now - window) spans.pop_front();
}

std::optional<double> DriveMeter::slowNow() const {
    const std::lock_guard guard(lock);
    const double now = clock();
    if (!first || now - *first < leastTime) return std::nullopt;
    const double start = std::max(*first, now - window);
    double busy = active > 0 ? now - std::max(start, since) : 0;  // a hanging write is busy without bytes
    double bytes = 0;
    for (const Span& span : spans) {
        if (span.to <= start) continue;
        // A span that reaches back beyond the window counts in proportion: with 9 of its 12
        // seconds inside, 120 MB count as 90 MB.
        const double inside = span.to - std::max(start, span.from);
        busy += inside;
        bytes +=
            span.to > span.from ? double(span.bytes) * inside / (span.to - span.from) : double(span.bytes);
    }
    // At least 6 seconds have passed here, so `busy` is at least 3.6 below and never zero.
    if (busy < leastBusyShare * (now - start)) return std::nullopt;
    const double speed = bytes / busy;
    return speed < slowSpeed ? std::optional(speed) : std::nullopt;
}
