#pragma once

#include <mutex>

#include "Support/TMError.h"

// A cancel flag, set once by one thread and polled by the workers of an operation. Always shared
// (std::shared_ptr), because an abandoned worker may look at it after everybody else has gone.
class CancelToken {
public:
    void cancel() {
        const std::lock_guard guard(lock);
        cancelled = true;
    }
    bool isCancelled() const {
        const std::lock_guard guard(lock);
        return cancelled;
    }
    void throwIfCancelled() const {
        if (isCancelled()) throw TMError::cancelled();
    }

private:
    mutable std::mutex lock;  // guards what follows
    bool cancelled = false;
};
