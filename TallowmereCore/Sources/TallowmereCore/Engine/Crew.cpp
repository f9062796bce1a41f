/*
 * Runs pieces of work on reusable threads. `start` offers the work to each worker in turn and adds
 * a thread only when all are busy; each thread then sleeps between pieces until `dismiss` wakes it
 * to end. The crew's lock is always taken before a worker's, and `run` never takes the crew's, so
 * joining under it cannot deadlock.
 */
#include "Engine/Crew.h"

void Crew::start(const std::shared_ptr<Device>& device, std::function<void()> work) {
    const std::lock_guard guard(lock);
    for (const auto& worker : workers)
        if (worker->take(device, work)) return;
    const auto worker = std::make_shared<Worker>();
    worker->take(device, work);
    worker->thread = std::thread([worker] { worker->run(); });
    workers.push_back(worker);
}

bool Crew::isSettled() {
    const std::lock_guard guard(lock);
    return std::all_of(workers.begin(), workers.end(), [](const auto& worker) {
        const std::lock_guard guard(worker->lock);
        return !worker->busy || worker->device->isGivenUp();
    });
}

void Crew::dismiss() {
    const std::lock_guard guard(lock);
    for (const auto& worker : std::exchange(workers, {})) {
        bool isStuck;
        {
            const std::lock_guard guard(worker->lock);
            isStuck = worker->busy;
            worker->dismissed = true;
            worker->changed.notify_one();
        }
        // A detached thread still shares its Worker, which therefore outlives the crew; once its
        // work returns, it sees `dismissed` and ends.
        isStuck ? worker->thread.detach() : worker->thread.join();
    }
}

bool Crew::Worker::take(const std::shared_ptr<Device>& newDevice, std::function<void()>& newWork) {
    const std::lock_guard guard(lock);
    // A refusal leaves `newWork` untouched, so `start` can offer it to the next worker.
    if (busy) return false;
    busy = true;
    device = newDevice;
    work = std::move(newWork);
    changed.notify_one();
    return true;
}

void Crew::Worker::run() {
    std::unique_lock guard(lock);
    for (;;) {
        changed.wait(guard, [this] { return work || dismissed; });
        if (!work) return;
        std::function<void()> current = std::exchange(work, nullptr);
        guard.unlock();
        current();
        current = nullptr;  // lets go of everything before anybody counts it as done
        guard.lock();
        busy = false;
    }
}
