#pragma once

#include <mutex>

#include "TallowmereRemote/RemoteState.h"

// Gives every state of a backend its revision: it grows by one when anything but the clock has changed since
// the state before, so a phone can wait for the next one.
class RemoteRevision {
public:
    RemoteState stamp(RemoteState state) {
        const Date serverTime = state.serverTime;
        state.revision = 0;
        state.serverTime = {};
        const std::lock_guard guard(lock);
        if (previous != state) {
            ++count;
            previous = state;
        }
        state.revision = count;
        state.serverTime = serverTime;
        return state;
    }

private:
    std::mutex lock;
    quint64 count = 0;
    std::optional<RemoteState> previous;
};
