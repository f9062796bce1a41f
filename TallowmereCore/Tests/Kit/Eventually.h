#pragma once

#include <chrono>
#include <thread>

// Whether something that happens elsewhere comes true in time.
template <class Condition>
bool eventually(Condition holds, std::chrono::seconds limit = std::chrono::seconds(20)) {
    const auto deadline = std::chrono::steady_clock::now() + limit;
    while (!holds()) {
        if (std::chrono::steady_clock::now() > deadline) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return true;
}
