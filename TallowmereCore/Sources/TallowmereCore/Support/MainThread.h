#pragma once

#include <QPointer>
#include <functional>

// Calls from any thread to the main thread, in the order in which they were posted. They travel through a
// locked queue of our own; Qt only wakes the event loop. Each call is an event of its own, so that one that
// shows a dialog holds up no other.
namespace MainThread {

void post(std::function<void()> call);  // does nothing without an application

// Dropped when the receiver is gone by the time the call would run. The pointer was made on the main thread:
// a worker that makes one itself may make it from an object that is already deleted.
template <class Receiver>
void post(QPointer<Receiver> receiver, std::function<void()> call) {
    post([receiver = std::move(receiver), call = std::move(call)] {
        if (receiver) call();
    });
}

bool isCurrent();

}  // namespace MainThread
