#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <exception>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <type_traits>

#include "Support/CancelToken.h"

// How long a card or a drive may be silent before nobody waits for it any longer.
inline constexpr std::chrono::seconds devicePatience(60);

// Signs of life that long work gives, so that it is only given up when it is stuck.
class Heartbeat {
public:
    using Clock = std::chrono::steady_clock;

    void beat() { last = Clock::now().time_since_epoch().count(); }
    Clock::time_point lastBeat() const { return Clock::time_point(Clock::duration(last)); }

private:
    std::atomic<Clock::rep> last = Clock::now().time_since_epoch().count();
};

// Runs `work` on a thread of its own and waits for it for as long as its heart beats at least once within the
// limit. Gives its value (true for void) or nothing. What `work` throws is thrown here. With a token, a
// cancel ends the wait with TMError::cancelled.
//
// A thread that is stuck in a dead device cannot be ended: it is left behind and may finish much later. So
// `work` must own everything it touches (capture values and std::shared_ptr, never references to the caller).
template <class Work>
auto callWhileAlive(std::chrono::duration<double> limit, Work work, const CancelToken* cancel = nullptr) {
    using Result = std::invoke_result_t<Work&, Heartbeat&>;
    using Value = std::conditional_t<std::is_void_v<Result>, bool, Result>;
    using Clock = Heartbeat::Clock;
    struct Shared {
        Heartbeat heart;
        std::mutex lock;
        std::condition_variable done;
        std::optional<Value> value;  // this and the error are guarded by the lock
        std::exception_ptr error;
    };
    const auto shared = std::make_shared<Shared>();
    std::thread([shared, work = std::move(work)]() mutable {
        std::optional<Value> value;
        std::exception_ptr error;
        try {
            if constexpr (std::is_void_v<Result>) {
                work(shared->heart);
                value = true;
            } else {
                value = work(shared->heart);
            }
        } catch (...) {
            error = std::current_exception();
        }
        const std::lock_guard guard(shared->lock);
        shared->value = std::move(value);
        shared->error = error;
        shared->done.notify_all();
    }).detach();

    std::unique_lock guard(shared->lock);
    const auto finished = [&] { return shared->value || shared->error; };
    while (!finished()) {
        const auto now = Clock::now();
        const auto deadline = shared->heart.lastBeat() + std::chrono::duration_cast<Clock::duration>(limit);
        if (now >= deadline) return std::optional<Value>();
        if (cancel && cancel->isCancelled()) throw TMError::cancelled();
        const auto wake = cancel ? std::min(deadline, now + std::chrono::milliseconds(50)) : deadline;
        shared->done.wait_until(guard, wake, finished);
    }
    if (shared->error) std::rethrow_exception(shared->error);
    return std::move(shared->value);
}

// The same for short work, which has to end within the limit.
template <class Work>
auto callWithin(std::chrono::duration<double> limit, Work work, const CancelToken* cancel = nullptr) {
    return callWhileAlive(
        limit, [work = std::move(work)](Heartbeat&) mutable { return work(); }, cancel);
}
