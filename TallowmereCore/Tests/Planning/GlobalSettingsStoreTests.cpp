/*
 * Checks how the global settings are first filled from a project, kept in a JSON file and read
 * back, and what happens to a file that does not fit. The stores in a test share only the path, so
 * what a later one knows comes from the file.
 */
#include "Planning/GlobalSettingsStore.h"

#include <gtest/gtest.h>

#include "Files/JSONStore.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"

namespace {

TEST(GlobalSettingsStore, KeepsSettings) {
    const TemporaryFolder folder;
    const QString path = folder.path("settings.json");
    Project project;
    project.settings.copyMode = CopyMode::sequential;
    project.settings.ejectCards = false;
    {
        GlobalSettingsStore store(path, project);  // an installation that only had settings for each project
        GlobalSettings settings = store.settings();
        EXPECT_EQ(settings, (GlobalSettings{.copyMode = CopyMode::sequential, .ejectCards = false}));
        // The file is read directly below, so anything still waiting to be written has to be on
        // disk first.
        store.flush();
        EXPECT_EQ(parseJSON(TestFiles::read(path)).size(), 5);
        settings.setParallelCards(9);
        settings.setBlake3(true);
        // There is no flush here: the store has to write the change by the time the block ends and
        // destroys it.
        store.set(settings);
    }
    // Without a project to take values from, these must come from the file. The 9 parallel cards
    // come back as 4, the upper limit.
    const GlobalSettings stored = GlobalSettingsStore(path, std::nullopt).settings();
    EXPECT_EQ(stored.parallelCardsRaw, 4);
    EXPECT_EQ(stored.copyMode, CopyMode::sequential);
    EXPECT_EQ(stored.algorithms(), (QList{HashAlgorithm::xxh64, HashAlgorithm::blake3}));
    // Setting the raw field directly goes round the setter, so the getter has to limit the value
    // as well.
    EXPECT_EQ(GlobalSettings{.parallelCardsRaw = -3}.parallelCards(), 1);
}

TEST(GlobalSettingsStore, TakesAllOrNothing) {
    const TemporaryFolder folder;
    const QString path = folder.path("settings.json");
    TestFiles::write(path, R"({"copyMode": "sequential", "lockCards": true, "ejectCards": false})");
    // The copy mode here is one the test above stores too, yet it is not taken over: the result is
    // all defaults, and the path is listed as lost.
    EXPECT_EQ(GlobalSettingsStore(path, std::nullopt).settings(), GlobalSettings());
    EXPECT_TRUE(JSONStore::lost().contains(path));
}

}  // namespace
