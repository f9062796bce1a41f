#pragma once

#include <QCoreApplication>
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

// The same for what needs the main thread, which works meanwhile.
template <class Condition>
bool happens(Condition holds, std::chrono::seconds limit = std::chrono::seconds(120)) {
    return eventually(
        [&] {
            QCoreApplication::processEvents();
            return holds();
        },
        limit);
}
