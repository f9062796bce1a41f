#pragma once

#include <exception>
#include <thread>

#include "Support/MainThread.h"

// Runs work that may take long or hang on a thread of its own, and hands its result to the main thread, where
// `done` is only called while the receiver is still there. Called on the main thread:
//
//     inBackground(this, [path] { return QFile::exists(path); }, [this](bool exists) { show(exists); });
//
// A thread that is stuck in a dead device is left behind, so `work` owns everything it touches, and throws
// nothing.
template <class Receiver, class Work, class Done>
void inBackground(Receiver* receiver, Work work, Done done) {
    std::thread([receiver = QPointer<Receiver>(receiver), work = std::move(work),
                 done = std::move(done)]() mutable {
        // The result travels in a shared pointer: a posted call has to be copyable.
        auto result = std::make_shared<decltype(work())>(work());
        MainThread::post(receiver, [result, done = std::move(done)]() mutable { done(std::move(*result)); });
    }).detach();
}
