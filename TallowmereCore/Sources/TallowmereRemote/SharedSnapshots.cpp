/*
 * Lets one waiting thread make a snapshot that the others then receive, calling the backend
 * outside the lock.
 */
#include "TallowmereRemote/SharedSnapshots.h"

RemoteState SharedSnapshots::next(std::chrono::duration<double> pause) {
    std::unique_lock guard(lock);
    // With count at 4 a caller wants 5; while snapshot 5 is being made it wants 6, as that one may
    // have begun before the call.
    const quint64 wanted = count + (isMaking ? 2 : 1);
    for (;;) {
        made.wait(guard, [&] { return count >= wanted || !isLed; });
        if (count >= wanted) return latest;

        isLed = true;
        guard.unlock();
        std::this_thread::sleep_for(pause);
        guard.lock();
        isMaking = true;
        guard.unlock();
        std::optional<RemoteState> state;
        std::exception_ptr error;
        try {
            state = backend->snapshot();
        } catch (...) {
            error = std::current_exception();  // the next one who waits tries again
        }
        guard.lock();
        isLed = isMaking = false;
        if (state) {
            latest = std::move(*state);
            ++count;
        }
        made.notify_all();
        if (error) std::rethrow_exception(error);
    }
}
