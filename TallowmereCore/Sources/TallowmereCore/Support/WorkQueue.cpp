/*
 * Runs functions one at a time on a thread that belongs to the queue. async and after store work
 * under the lock and wake the thread; run moves delayed work that has come due behind the waiting
 * tasks, executes the front one with the lock released, and sleeps when nothing is due. sync is
 * built on async, and the destructor sets a flag that run heeds once no task is left.
 */
#include "Support/WorkQueue.h"

#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <thread>

#include "Platform/Host.h"

struct WorkQueue::State {
    using Moment = std::chrono::steady_clock::time_point;

    std::mutex lock;
    std::condition_variable wake;
    std::deque<std::function<void()>> tasks;
    std::multimap<Moment, std::function<void()>> delayed;
    bool closing = false;
    std::thread thread;

    void run() {
        std::unique_lock guard(lock);
        for (;;) {
            const Moment now = std::chrono::steady_clock::now();
            // Due work goes behind the tasks already waiting, earliest moment first, so a delay is
            // a minimum.
            while (!delayed.empty() && delayed.begin()->first <= now) {
                tasks.push_back(std::move(delayed.begin()->second));
                delayed.erase(delayed.begin());
            }
            if (!tasks.empty()) {
                auto task = std::move(tasks.front());
                tasks.pop_front();
                // With the lock held, a task that calls async or after on this queue would block
                // on itself.
                guard.unlock();
                task();
                task = nullptr;  // what it captured goes before the next task, outside the lock
                guard.lock();
            } else if (closing) {
                return;
            } else if (delayed.empty()) {
                wake.wait(guard);
            } else {
                // A notify ends this wait early, so a new task with an earlier moment is taken
                // into account.
                wake.wait_until(guard, Moment(delayed.begin()->first));
            }
        }
    }
};

WorkQueue::WorkQueue(const QString& name) : state(std::make_shared<State>()) {
    state->thread = std::thread([state = state.get()] { state->run(); });
    // Little fits; the end of "tallowmere.probe" tells more than its beginning.
    Host::nameThread(state->thread, name.section(u'.', -1));
}

WorkQueue::~WorkQueue() {
    {
        const std::lock_guard guard(state->lock);
        state->closing = true;
        state->wake.notify_all();
    }
    state->thread.join();
}

void WorkQueue::async(std::function<void()> task) {
    const std::lock_guard guard(state->lock);
    state->tasks.push_back(std::move(task));
    state->wake.notify_all();
}

void WorkQueue::after(std::chrono::duration<double> delay, std::function<void()> task) {
    const auto moment = std::chrono::steady_clock::now() +
                        std::chrono::duration_cast<std::chrono::steady_clock::duration>(delay);
    const std::lock_guard guard(state->lock);
    state->delayed.emplace(moment, std::move(task));
    state->wake.notify_all();
}

void WorkQueue::sync(const std::function<void()>& task) {
    std::mutex lock;
    std::condition_variable finished;
    bool done = false;
    async([&] {
        task();
        const std::lock_guard guard(lock);
        done = true;
        // Notifying under the lock keeps the waiter from returning, and destroying `finished`,
        // while this call is still in progress.
        finished.notify_all();
    });
    std::unique_lock guard(lock);
    finished.wait(guard, [&] { return done; });
}

bool WorkQueue::isCurrent() const {
    return std::this_thread::get_id() == state->thread.get_id();
}
