#pragma once

#include <sys/resource.h>

// Seconds of processor time that this process and its ended children took so far. On a busy machine it tells
// more than a clock.
inline double processorTime() {
    double seconds = 0;
    for (const int who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
        rusage usage;
        getrusage(who, &usage);
        for (const timeval& time : {usage.ru_utime, usage.ru_stime})
            seconds += double(time.tv_sec) + double(time.tv_usec) / 1e6;
    }
    return seconds;
}
