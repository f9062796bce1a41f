#include "Support/MainThread.h"

#include <QCoreApplication>
#include <QPointer>
#include <QThread>
#include <deque>
#include <mutex>

namespace {

class CallQueue : public QObject {
public:
    void post(std::function<void()> call) {
        const std::lock_guard guard(lock);
        calls.push_back(std::move(call));
        if (calls.size() == 1) QCoreApplication::postEvent(this, new QEvent(QEvent::User));
    }

protected:
    bool event(QEvent* event) override {
        if (event->type() != QEvent::User) return QObject::event(event);
        std::deque<std::function<void()>> due;
        {
            const std::lock_guard guard(lock);
            due.swap(calls);
        }
        for (auto& call : due) call();
        return true;
    }

private:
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
    queue().post(std::move(call));
}

void MainThread::post(QObject* receiver, std::function<void()> call) {
    queue().post([receiver = QPointer<QObject>(receiver), call = std::move(call)] {
        if (receiver) call();
    });
}

bool MainThread::isCurrent() {
    return QCoreApplication::instance() && QThread::currentThread() == QCoreApplication::instance()->thread();
}
