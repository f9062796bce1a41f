#pragma once

#include "Support/Date.h"

// The time source of everything that stamps records. Shared by threads; FixedClock is set before they start.
class Clock {
public:
    virtual ~Clock() = default;
    virtual Date now() const = 0;
};

class SystemClock : public Clock {
public:
    Date now() const override { return currentDate(); }
};

class FixedClock : public Clock {
public:
    explicit FixedClock(Date date) : date(date) {}
    Date now() const override { return date; }

    Date date;
};
