#pragma once

#include <memory>
#include <mutex>

#include "Support/TMError.h"

// A cancel flag, set once by one thread and polled by the workers of an operation. Always shared
// (std::shared_ptr), because an abandoned worker may look at it after everybody else has gone.
class CancelToken {
public:
    CancelToken() = default;
    // For a part of a larger operation: whoever cancels that one cancels this one too.
    explicit CancelToken(std::shared_ptr<const CancelToken> whole) : whole(std::move(whole)) {}

    void cancel() {
        const std::lock_guard guard(lock);
        cancelled = true;
    }
    bool isCancelled() const {
        if (whole && whole->isCancelled()) return true;
        const std::lock_guard guard(lock);
        return cancelled;
    }
    void throwIfCancelled() const {
        if (isCancelled()) throw TMError::cancelled();
    }

private:
    const std::shared_ptr<const CancelToken> whole;
    mutable std::mutex lock;  // guards what follows
    bool cancelled = false;
};
