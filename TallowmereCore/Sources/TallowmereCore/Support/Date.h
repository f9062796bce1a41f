#pragma once

#include <chrono>

// A moment on the wall clock, for people and for files. Double seconds survive JSON unchanged.
// Waiting, time limits and speeds use std::chrono::steady_clock instead.
using Date = std::chrono::sys_time<std::chrono::duration<double>>;

inline Date dateFromSeconds(double secondsSince1970) {
    return Date(std::chrono::duration<double>(secondsSince1970));
}

inline double secondsSince1970(Date date) {
    return date.time_since_epoch().count();
}

inline Date currentDate() {
    return Date(std::chrono::system_clock::now());
}
