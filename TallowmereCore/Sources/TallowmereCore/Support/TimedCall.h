#pragma once

#include <chrono>
#include <condition_variable>
#include <exception>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <type_traits>

#include "Support/CancelToken.h"

// Runs `work` on a thread of its own and waits for it at most `limit`. Gives its value (true for void) or,
// when the time ran out, nothing. What `work` throws is thrown here. With a token, a cancel ends the wait
// with TMError::cancelled.
//
// A thread that is stuck in a dead device cannot be ended: it is left behind and may finish much later. So
// `work` must own everything it touches (capture values and std::shared_ptr, never references to the caller).
template <class Work>
auto callWithin(std::chrono::duration<double> limit, Work work, const CancelToken* cancel = nullptr) {
    using Result = std::invoke_result_t<Work&>;
    using Value = std::conditional_t<std::is_void_v<Result>, bool, Result>;
    struct Shared {
        std::mutex lock;
        std::condition_variable done;
        std::optional<Value> value;
        std::exception_ptr error;
    };
    const auto shared = std::make_shared<Shared>();
    std::thread([shared, work = std::move(work)]() mutable {
        std::optional<Value> value;
        std::exception_ptr error;
        try {
            if constexpr (std::is_void_v<Result>) {
                work();
                value = true;
            } else {
                value = work();
            }
        } catch (...) {
            error = std::current_exception();
        }
        const std::lock_guard guard(shared->lock);
        shared->value = std::move(value);
        shared->error = error;
        shared->done.notify_all();
    }).detach();

    const auto deadline = std::chrono::steady_clock::now() +
                          std::chrono::duration_cast<std::chrono::steady_clock::duration>(limit);
    std::unique_lock guard(shared->lock);
    const auto finished = [&] { return shared->value || shared->error; };
    while (!finished()) {
        const auto now = std::chrono::steady_clock::now();
        if (now >= deadline) return std::optional<Value>();
        if (cancel && cancel->isCancelled()) throw TMError::cancelled();
        const auto wake = cancel ? std::min(deadline, now + std::chrono::milliseconds(50)) : deadline;
        shared->done.wait_until(guard, wake, finished);
    }
    if (shared->error) std::rethrow_exception(shared->error);
    return std::move(shared->value);
}
