#pragma once

#include <QHash>
#include <QScopeGuard>
#include <QString>

#include "Support/TimedCall.h"

// For how long a device that hangs is left alone.
inline constexpr std::chrono::seconds memoryOfSilence(300);

// Questions to devices that may hang. A device that did not answer in time is not asked again before that
// question has ended, or for `memory` at most: every new one would only leave one more thread behind.
template <class Value>
class TimedProbe {
public:
    explicit TimedProbe(std::chrono::duration<double> memory) : memory(memory) {}

    // Nothing when the probe gives nothing, runs out of time (then `timedOut` is called) or is not tried.
    // With a token, a cancel ends the wait with TMError::cancelled.
    std::optional<Value> ask(const QString& device, std::chrono::duration<double> limit,
                             std::function<std::optional<Value>()> probe,
                             const std::function<void()>& timedOut = {},
                             const CancelToken* cancel = nullptr) {
        {
            const std::lock_guard guard(state->lock);
            const auto found = state->stuck.constFind(device);
            if (found != state->stuck.constEnd() && std::chrono::steady_clock::now() - *found < memory)
                return std::nullopt;
        }
        const auto ended = std::make_shared<bool>(false);  // guarded by the lock
        const auto value = callWithin(
            limit,
            [state = state, device, ended, probe = std::move(probe)] {
                const auto end = qScopeGuard([&] {
                    const std::lock_guard guard(state->lock);
                    *ended = true;
                    state->stuck.remove(device);
                });
                return probe();
            },
            cancel);
        if (value) return *value;

        {
            const std::lock_guard guard(state->lock);
            if (!*ended) state->stuck.insert(device, std::chrono::steady_clock::now());
        }
        if (timedOut) timedOut();
        return std::nullopt;
    }

private:
    struct State {
        std::mutex lock;
        QHash<QString, std::chrono::steady_clock::time_point> stuck;
    };
    const std::chrono::duration<double> memory;
    const std::shared_ptr<State> state = std::make_shared<State>();
};
