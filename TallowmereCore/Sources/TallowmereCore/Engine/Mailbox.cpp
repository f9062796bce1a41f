/*
 * Passes wake-ups and work to one waiting thread under a single mutex. A notification is kept as a
 * flag, so one that comes before the wait is not lost. A call is queued and blocks its caller
 * until the waiting thread has run it or the box is closed.
 */
#include "Engine/Mailbox.h"

void Mailbox::notify() {
    const std::lock_guard guard(lock);
    notified = true;
    changed.notify_one();
}

void Mailbox::call(std::function<void()> work) {
    const auto call = std::make_shared<Call>(Call{std::move(work)});
    std::unique_lock guard(lock);
    if (closed) return;
    calls.push_back(call);
    changed.notify_one();
    handled.wait(guard, [&] { return call->done || closed; });
}

void Mailbox::wait(std::chrono::milliseconds limit) {
    std::unique_lock guard(lock);
    changed.wait_for(guard, limit, [&] { return notified || !calls.empty(); });
    notified = false;
    while (!calls.empty()) {
        const auto call = calls.front();
        calls.pop_front();
        // Unlocked, so that the work may notify and other threads may queue calls. The work must
        // not use call itself: it would wait for the thread it runs on.
        guard.unlock();
        std::exception_ptr failure;
        try {
            call->work();
        } catch (...) {
            failure = std::current_exception();
        }
        guard.lock();
        call->done = true;
        handled.notify_all();
        // The caller was released first. The exception goes to the waiting thread, and calls still
        // queued are left for its next wait.
        if (failure) std::rethrow_exception(failure);
    }
}

void Mailbox::close() {
    const std::lock_guard guard(lock);
    closed = true;
    calls.clear();
    handled.notify_all();
}
