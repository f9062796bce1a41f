/*
 * Plays two starts of the program within one process: the first listens in a folder, the second
 * reports there with a token and perhaps an address.
 */
#include "Shell/SecondStart.h"

#include <gtest/gtest.h>

#include <thread>

#include "Kit/Eventually.h"
#include "Kit/TestFolder.h"

TEST(SecondStart, RaisesTheWindowOfTheFirst) {
    const QString folder = TestFolder::path() + "/Support";
    // Stays at -1 until the second start is through, then becomes 0 or 1.
    std::atomic<int> answer = -1;
    EXPECT_FALSE(SecondStart::showFirst(folder, {}));  // the first one does not listen yet
    SecondStart first(folder);
    const QUrl address(u"vasterline://linked?code=K%201"_s), nothing;
    // Needs its own thread, because this one has to handle events while the second start waits for
    // its answer.
    std::thread second([&] {
        answer = SecondStart::showFirst(folder, "token", nothing) &&
                 SecondStart::showFirst(folder, "token from the desktop", address);
    });
    int raised = 0;
    QList<QUrl> opened;
    QObject::connect(&first, &SecondStart::addressOpened, [&](const QUrl& url) { opened << url; });
    QObject::connect(&first, &SecondStart::windowRequested, [&] { ++raised; });
    EXPECT_TRUE(happens([&] { return answer >= 0; }));
    second.join();
    EXPECT_EQ(answer, 1);
    // Both calls raise the window, but the empty address opens nothing.
    EXPECT_EQ(raised, 2);
    EXPECT_EQ(opened, QList{address});
    EXPECT_EQ(qgetenv("XDG_ACTIVATION_TOKEN"), "token from the desktop");
}
