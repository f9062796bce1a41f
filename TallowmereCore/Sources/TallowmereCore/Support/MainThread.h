#pragma once

#include <QObject>
#include <functional>

// Calls from any thread to the main thread, in the order in which they were posted. They travel through a
// locked queue of our own; Qt only wakes the event loop.
namespace MainThread {

void post(std::function<void()> call);

// Dropped when the receiver is gone by the time the call would run.
void post(QObject* receiver, std::function<void()> call);

bool isCurrent();

}  // namespace MainThread
