#pragma once

#include <QString>
#include <chrono>
#include <functional>
#include <memory>

// A named serial queue on a thread of its own: tasks run one after the other, in the order in which they
// came. Destroying the queue finishes what is queued (delayed tasks that are not yet due are dropped) and
// joins the thread; a queue whose tasks may hang in a device is kept for the life of the process instead.
class WorkQueue {
public:
    explicit WorkQueue(const QString& name);
    ~WorkQueue();
    WorkQueue(const WorkQueue&) = delete;
    WorkQueue& operator=(const WorkQueue&) = delete;

    void async(std::function<void()> task);
    void after(std::chrono::duration<double> delay, std::function<void()> task);

    // Runs the task on the queue and waits for it. Never from a task of the same queue.
    void sync(const std::function<void()>& task);

    bool isCurrent() const;

private:
    struct State;
    std::shared_ptr<State> state;
};
