/*
 * Checks in which order work runs on a queue and on the main thread, and that a call which hangs
 * does not hold up its caller. The order is recorded in a plain vector, so each test touches it
 * from one thread at a time: through the queue itself, or from the event loop that the test runs.
 */
#include "Support/WorkQueue.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QEventLoop>

#include "Kit/Eventually.h"
#include "Support/MainThread.h"
#include "Support/TimedCall.h"

using namespace std::chrono_literals;

TEST(WorkQueue, RunsTasksInOrderAndDelayedOnesLater) {
    std::vector<int> order;
    {
        WorkQueue queue("tallowmere.test");
        queue.after(30ms, [&] { order.push_back(3); });
        queue.async([&] { order.push_back(1); });
        queue.sync([&] {
            EXPECT_TRUE(queue.isCurrent());
            order.push_back(2);
        });
        EXPECT_TRUE(eventually([&] {
            size_t done = 0;
            // Reading the size on the queue keeps this thread from touching the vector while a
            // task writes to it.
            queue.sync([&] { done = order.size(); });
            return done == 3;
        }));
        queue.async([&] { order.push_back(4); });
        // Leaving the scope still runs task 4, which was already due, but drops this one instead
        // of waiting an hour.
        queue.after(1h, [&] { order.push_back(5); });
    }
    EXPECT_EQ(order, (std::vector{1, 2, 3, 4}));
}

TEST(MainThread, CallsArriveInOrderAndDieWithTheirReceiver) {
    std::vector<int> order;
    QEventLoop loop;
    auto receiver = std::make_unique<QObject>();
    std::thread([&, pointer = QPointer<QObject>(receiver.get())] {
        for (int i = 0; i < 100; ++i) MainThread::post([&order, i] { order.push_back(i); });
        MainThread::post(pointer, [&] { order.push_back(-1); });
        MainThread::post([&] { loop.quit(); });
    }).join();
    // The thread has ended, so all its calls are queued but none has run. Deleting the receiver
    // now must cancel the call that would add -1 and make 101 entries.
    receiver.reset();
    loop.exec();
    ASSERT_EQ(order.size(), 100u);
    EXPECT_TRUE(std::is_sorted(order.begin(), order.end()));
}

TEST(MainThread, ADialogHoldsUpNoOtherCall) {
    std::vector<int> order;
    QEventLoop loop, dialog;
    MainThread::post([&] {
        MainThread::post([&] { order.push_back(3); });
        // The inner loop has to deliver 1, 2 and 3, and then its own quit. If calls waited for the
        // outer one to return, this would never end.
        dialog.exec();
        order.push_back(4);
        loop.quit();
    });
    MainThread::post([&] { order.push_back(1); });
    MainThread::post([&] {
        order.push_back(2);
        MainThread::post([&] { dialog.quit(); });
    });
    loop.exec();
    EXPECT_EQ(order, (std::vector{1, 2, 3, 4}));
}

TEST(TimedCall, GivesUpOnAHungThread) {
    EXPECT_EQ(callWithin(5s, [] { return 7; }), 7);
    EXPECT_EQ(callWithin(5s, [] {}), true);
    EXPECT_THROW(callWithin(5s, []() -> int { throw TMError::cancelled(); }), TMError);

    // The abandoned thread still waits for the mutex after callWithin has returned, so it shares
    // ownership of it. A mutex on the stack could be gone before the thread wakes up.
    const auto gate = std::make_shared<std::mutex>();
    const std::lock_guard hung(*gate);
    EXPECT_FALSE(callWithin(20ms, [gate] { const std::lock_guard wait(*gate); }));
    CancelToken token;
    token.cancel();
    EXPECT_THROW(callWithin(
                     5s, [gate] { const std::lock_guard wait(*gate); }, &token),
                 TMError);
}
