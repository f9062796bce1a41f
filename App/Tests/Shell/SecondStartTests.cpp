#include "Shell/SecondStart.h"

#include <gtest/gtest.h>

#include <thread>

#include "Kit/Eventually.h"
#include "Kit/TestFolder.h"

TEST(SecondStart, RaisesTheWindowOfTheFirst) {
    const QString folder = TestFolder::path() + "/Support";
    std::atomic<int> answer = -1;
    EXPECT_FALSE(SecondStart::showFirst(folder, {}));  // the first one does not listen yet
    SecondStart first(folder);
    std::thread second([&] { answer = SecondStart::showFirst(folder, "token from the desktop"); });
    int raised = 0;
    QObject::connect(&first, &SecondStart::windowRequested, [&] { ++raised; });
    EXPECT_TRUE(happens([&] { return answer >= 0; }));
    second.join();
    EXPECT_EQ(answer, 1);
    EXPECT_EQ(raised, 1);
    EXPECT_EQ(qgetenv("XDG_ACTIVATION_TOKEN"), "token from the desktop");
}
