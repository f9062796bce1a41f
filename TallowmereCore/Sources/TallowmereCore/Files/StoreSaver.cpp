/*
 * Runs a store's write function on one queue, with a flag that says whether a change is still
 * unwritten; each attempt takes the flag, and a failed one sets it again.
 */
#include "Files/StoreSaver.h"

#include "Files/SaveProblems.h"
#include "Support/MainThread.h"

StoreSaver::StoreSaver(QString path, std::function<void()> write, std::chrono::duration<double> retryAfter)
    : path(std::move(path)), write(std::move(write)), retryAfter(retryAfter), queue(u"tallowmere.store"_s) {}

StoreSaver::~StoreSaver() {
    flush();
}

void StoreSaver::save() {
    unsaved = true;
    if (MainThread::isCurrent())
        queue.async([this] { attempt(); });
    else
        flush();
}

void StoreSaver::flush() {
    queue.sync([this] { attempt(); });
}

void StoreSaver::attempt() {
    // Cleared before the state is read: a change that comes during the write is written next.
    if (!unsaved.exchange(false)) return;
    try {
        write();
        SaveProblems::clear(path);
    } catch (const std::exception& error) {
        unsaved = true;
        SaveProblems::report(path, error);
        // At most one retry waits at a time. A failure meanwhile leaves the flag set, and the
        // waiting attempt picks it up.
        if (retrying) return;
        retrying = true;
        queue.after(retryAfter, [this] {
            retrying = false;
            attempt();
        });
    }
}
