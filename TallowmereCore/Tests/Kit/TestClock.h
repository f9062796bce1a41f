#pragma once

#include <chrono>

// The computer's clock as this process sees it. Whoever is waiting for something notices nothing: only what
// is dated changes.
//
//     TestClock::move(3h);
namespace TestClock {

void move(std::chrono::seconds by);  // also back
void reset();

}  // namespace TestClock
