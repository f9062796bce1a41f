/*
 * Four threads sweep a folder for leftovers without pause while the test thread makes a thousand
 * partial files in it, and none may vanish while its maker still holds it.
 */
#include "Files/PartialFiles.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QScopeGuard>
#include <thread>

#include "Kit/TemporaryFolder.h"
#include "Support/CancelToken.h"

namespace {

// Two cards may be copied into folders that lie in each other.
TEST(PartialFiles, NobodySweepsAwayWhatIsJustBeingMade) {
    const TemporaryFolder folder;
    const HeldFolder held(folder.path());
    CancelToken enough;
    std::vector<std::jthread> others;
    for (int i = 0; i < 4; ++i)
        others.emplace_back([&] {
            while (!enough.isCancelled()) PartialFiles::removeLeftOvers(folder.path());
        });
    // The loops watch only this token, so on an early exit it must be cancelled before the
    // jthreads join. Being declared last, the guard runs first.
    const auto end = qScopeGuard([&] { enough.cancel(); });
    for (int i = 0; i < 1000; ++i) {
        const PartialFiles::File partial = PartialFiles::create(held, "A001.MOV");
        EXPECT_TRUE(held.stat(partial.path));
    }
    enough.cancel();
    others.clear();  // waits for them
    PartialFiles::removeLeftOvers(folder.path());
    EXPECT_TRUE(QDir(folder.path()).isEmpty(QDir::Files | QDir::Hidden));
}

}  // namespace
