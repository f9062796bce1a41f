#include "Kit/TestClock.h"

#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include <atomic>

namespace {

std::atomic<time_t> offset = 0;  // in seconds

}  // namespace

// Takes the place of the C library's, for the standard library and Qt too.
extern "C" int clock_gettime(clockid_t clock, struct timespec* now) noexcept {
    const int result = int(syscall(SYS_clock_gettime, clock, now));
    if (result == 0 && clock == CLOCK_REALTIME) now->tv_sec += offset;
    return result;
}

void TestClock::move(std::chrono::seconds by) {
    offset += by.count();
}

void TestClock::reset() {
    offset = 0;
}
