/*
 * Hands StoreSaver actions that fail, dawdle or never succeed, and checks how often they run and
 * what is left in SaveProblems. That list is shared by the tests, so the one that fills it clears
 * it again.
 */
#include "Files/StoreSaver.h"

#include <gtest/gtest.h>

#include <future>

#include "Files/SaveProblems.h"
#include "Support/TMError.h"

namespace {

using namespace std::chrono_literals;

TEST(StoreSaver, TriesAgainUntilItSucceeds) {
    std::atomic<int> attempts = 0;
    std::promise<void> saved;
    StoreSaver saver(
        "/x/store.json",
        [&] {
            if (++attempts < 3) throw TMError::io("write", ENOSPC);
            saved.set_value();
        },
        10ms);
    std::thread([&] { saver.save(); }).join();
    EXPECT_GE(attempts, 1);  // other threads wait for the attempt
    EXPECT_EQ(saved.get_future().wait_for(10s), std::future_status::ready);
    saver.flush();
    // The flush found nothing left to write; a fourth run would also call set_value twice, which
    // throws.
    EXPECT_EQ(attempts, 3);
    EXPECT_TRUE(SaveProblems::all().isEmpty());
}

TEST(StoreSaver, WritesTheLastStateBeforeItGoes) {
    std::atomic<int> state = 0, written = 0;
    {
        StoreSaver saver("/x/store.json", [&] {
            std::this_thread::sleep_for(1ms);
            written = state.load();
        });
        for (int i = 1; i <= 100; ++i) {
            state = i;
            saver.save();  // the main thread does not wait
        }
    }
    EXPECT_EQ(written, 100);
}

TEST(StoreSaver, ShowsWhatCouldNotBeSaved) {
    {
        // With an hour between attempts, no timed retry falls into the test. Two failed saves of
        // one path leave one problem, which outlives the saver.
        StoreSaver saver(
            "/x/store.json", [] { throw TMError::io("write", ENOSPC); }, 1h);
        saver.save();
        saver.save();
    }
    ASSERT_EQ(SaveProblems::all().size(), 1);
    EXPECT_EQ(SaveProblems::all()[0].message.en,
              "“store.json” could not be saved: There is no space left in “/x”.");
    SaveProblems::clear("/x/store.json");
}

}  // namespace
