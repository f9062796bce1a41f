/*
 * Asks the system in a detached thread that shares the Request with this object. So a late answer
 * still finds its Request when the assertion was ended or destroyed meanwhile.
 */
#include "Volumes/SleepAssertion.h"

#include <mutex>
#include <thread>

struct SleepAssertion::Request {
    std::mutex lock;  // guards what follows
    bool isAnswered = false;
    bool isOver = false;
    std::shared_ptr<void> held;
};

SleepAssertion::~SleepAssertion() {
    end();
}

void SleepAssertion::begin(const QString& reason) {
    if (request) {
        const std::lock_guard guard(request->lock);
        if (!request->isAnswered || request->held) return;
    }
    request = std::make_shared<Request>();
    std::thread([request = request, ask = ask, reason] {
        const auto held = ask(reason);
        const std::lock_guard guard(request->lock);
        request->isAnswered = true;
        // After end() nobody would release a stored answer, so it is dropped when this thread
        // finishes.
        if (!request->isOver) request->held = held;
    }).detach();
}

void SleepAssertion::end() {
    const auto over = std::exchange(request, nullptr);
    if (!over) return;
    const std::lock_guard guard(over->lock);
    over->isOver = true;
    over->held.reset();
}

bool SleepAssertion::isActive() const {
    if (!request) return false;
    const std::lock_guard guard(request->lock);
    return request->held != nullptr;
}
