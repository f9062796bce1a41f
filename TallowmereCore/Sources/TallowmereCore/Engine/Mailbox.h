#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>

// Where the threads of a run reach the thread that called it: it sleeps here between its looks, and makes the
// calls that must happen on it.
class Mailbox {
public:
    // Something changed that the run's thread may be waiting for.
    void notify();

    // Has the run's thread make a call, and waits until it did. Nothing happens once the box is closed.
    void call(std::function<void()> work);

    // For the run's thread: sleeps until something changed, making calls meanwhile.
    void wait(std::chrono::milliseconds limit);
    void close();

private:
    struct Call {
        std::function<void()> work;
        bool done = false;
    };

    std::mutex lock;                  // guards what follows
    std::condition_variable changed;  // wakes the run's thread
    std::condition_variable handled;  // wakes callers
    std::deque<std::shared_ptr<Call>> calls;
    bool notified = false;
    bool closed = false;
};
