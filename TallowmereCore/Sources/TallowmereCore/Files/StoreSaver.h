#pragma once

#include <atomic>

#include "Support/WorkQueue.h"

// Keeps the file of a store up to date. Whoever changes the store calls save() afterwards, without holding
// the store's lock. The file is written on a thread of its own, never twice at once, and always with the
// state of that moment. A failed save changes nothing for the caller: it is logged, shown to the user and
// tried again until it succeeds.
class StoreSaver {
public:
    // `write` writes the store's present state and throws when that fails.
    StoreSaver(QString path, std::function<void()> write,
               std::chrono::duration<double> retryAfter = std::chrono::seconds(10));
    // Tries once more when something is not written yet. A store declares its saver last.
    ~StoreSaver();

    // Returns when the file holds the change or the attempt has failed. The main thread never waits for a
    // disk: there it returns at once.
    void save();

    // Waits until everything saved before is written or has failed, also on the main thread.
    void flush();

private:
    void attempt();

    const QString path;
    const std::function<void()> write;
    const std::chrono::duration<double> retryAfter;
    std::atomic<bool> unsaved = false;
    bool retrying = false;  // touched on the queue only
    WorkQueue queue;
};
