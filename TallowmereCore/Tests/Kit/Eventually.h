#pragma once

#include <chrono>
#include <thread>

// Whether something that happens elsewhere comes true within 20 s.
template <class Condition>
bool eventually(Condition holds) {
    for (int i = 0; i < 2000; ++i) {
        if (holds()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return false;
}
