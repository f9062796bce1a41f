#pragma once

#include <memory>

#include "Support/Observable.h"

// Long work besides the cards, such as a third copy: it keeps the computer awake, and quitting asks first.
class BackgroundWork : public Observable {
public:
    // Counts for as long as the result is held, on the main thread.
    std::shared_ptr<void> begin();
    bool isRunning() const { return !running.expired(); }

private:
    std::weak_ptr<void> running;
};
