#include "Support/MainThread.h"

#include <QCoreApplication>
#include <QThread>
#include <deque>
#include <mutex>

namespace {

class CallQueue : public QObject {
public:
    void post(std::function<void()> call) {
        const std::lock_guard guard(lock);
        calls.push_back(std::move(call));
        if (calls.size() == 1) wake();
    }

protected:
    bool event(QEvent* event) override {
        if (event->type() != QEvent::User) return QObject::event(event);
        std::function<void()> call;
        {
            const std::lock_guard guard(lock);
            call = std::move(calls.front());
            calls.pop_front();
            // Before the call runs: it may show a dialog, and the others go on meanwhile.
            if (!calls.empty()) wake();
        }
        call();
        return true;
    }

private:
    void wake() { QCoreApplication::postEvent(this, new QEvent(QEvent::User)); }

    std::mutex lock;  // guards what follows
    std::deque<std::function<void()>> calls;
};

CallQueue& queue() {
    // Never destroyed: threads may still post while the process ends.
    static CallQueue* const instance = [] {
        auto* created = new CallQueue;
        created->moveToThread(QCoreApplication::instance()->thread());
        return created;
    }();
    return *instance;
}

}  // namespace

void MainThread::post(std::function<void()> call) {
    if (QCoreApplication::instance()) queue().post(std::move(call));
}

bool MainThread::isCurrent() {
    return QCoreApplication::instance() && QThread::currentThread() == QCoreApplication::instance()->thread();
}
