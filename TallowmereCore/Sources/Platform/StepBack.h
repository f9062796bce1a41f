#pragma once

#include <sched.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstdlib>

// From now on this thread, and every program that it starts, only gets what others leave of the computer. Not
// in tests: they keep every core busy, and nothing would be left.
inline void stepBack() {
    if (std::getenv("VASTERLINE_TESTS")) return;
    const sched_param none{};
    sched_setscheduler(0, SCHED_IDLE, &none);
    setpriority(PRIO_PROCESS, 0, 19);
    constexpr int ofThread = 1, idle = 3 << 13;
    syscall(SYS_ioprio_set, ofThread, 0, idle);
}
