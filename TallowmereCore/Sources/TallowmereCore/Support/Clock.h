#pragma once

#include "Support/Date.h"

// The time source of everything that stamps records. Shared by threads; FixedClock is set before they start.
//
// Whoever has the context asks `context->clock->now()` for dates that are kept and to decide about cards, so
// that all of it goes by one clock. `currentDate()` is for the rest: the default dates of new records, what
// only a screen shows, and what has no context.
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
