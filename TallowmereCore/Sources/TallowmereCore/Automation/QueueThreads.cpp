/*
 * Each queue is made at first use and never deleted, so no destructor joins it.
 */
#include "Automation/QueueThreads.h"

WorkQueue& QueueThreads::prepare() {
    static auto* const queue = new WorkQueue(u"tallowmere.prepare"_s);
    return *queue;
}

WorkQueue& QueueThreads::existing() {
    static auto* const queue = new WorkQueue(u"tallowmere.existing"_s);
    return *queue;
}
