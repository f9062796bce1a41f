#pragma once

#include <memory>

#include "Support/Observable.h"

// Long work besides the cards. It keeps the computer awake, and counts for as long as the result of its begin
// is held, on the main thread.
class BackgroundWork : public Observable {
public:
    // Writes something that would be broken off, such as a third copy: quitting asks first.
    std::shared_ptr<void> begin() { return begin(running); }
    bool isRunning() const { return !running.expired(); }

    // Only reads drives again. Quitting asks nothing, but nobody starts a test or another check beside it.
    std::shared_ptr<void> beginReading() { return begin(reading); }
    bool isReading() const { return !reading.expired(); }

private:
    std::shared_ptr<void> begin(std::weak_ptr<void>& kind);

    std::weak_ptr<void> running, reading;
};
