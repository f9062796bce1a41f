#pragma once

#include <sys/resource.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

// Seconds of processor time that this process and its children took so far, and what those had started and
// reaped. On a busy machine it tells more than a clock.
inline double processorTime() {
    double seconds = 0;
    for (const int who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
        rusage usage;
        getrusage(who, &usage);
        for (const timeval& time : {usage.ru_utime, usage.ru_stime})
            seconds += double(time.tv_sec) + double(time.tv_usec) / 1e6;
    }
    // The system adds a child's time when it has ended. A helper that stays loaded goes on.
    for (const auto& entry : std::filesystem::directory_iterator("/proc")) {
        std::ifstream file(entry.path() / "stat");
        std::string text;
        std::getline(file, text, ')');
        int parent = 0;
        if (!(file >> text >> parent) || parent != getpid()) continue;
        for (int i = 5; i < 14; ++i) file >> text;
        double ticks = 0;
        for (int i = 0; i < 4 && file >> ticks; ++i)  // its own, and those of its children
            seconds += ticks / double(sysconf(_SC_CLK_TCK));
    }
    return seconds;
}
