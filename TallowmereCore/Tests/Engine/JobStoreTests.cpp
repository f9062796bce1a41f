/*
 * Saves jobs to a temporary folder and reads them back through the same JobStore. The tests cover
 * how often an unforced save reaches the disk, which files the listing accepts and in what order,
 * and how a failed save is shown and later cleared. SaveProblems and the loss flag of JSONStore
 * are shared by the whole process, so they outlive a single test.
 */
#include "Engine/JobStore.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFileInfo>

#include "Files/JSONStore.h"
#include "Files/SaveProblems.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"

namespace {

class JobStoreTests : public testing::Test {
protected:
    static JobState job(JobPhase phase = JobPhase::copying, double createdAt = 0) {
        JobState job;
        job.phase = phase;
        job.createdAt = dateFromSeconds(createdAt);
        return job;
    }
    // Reads the file itself, so it shows what was written and not what the caller holds; value()
    // throws if there is no job.
    qint64 savedResumeCount(const JobState& job) { return store.load(job.id).value().resumeCount; }

    const TemporaryFolder folder;
    JobStore store{folder.path("Jobs")};
};

}  // namespace

TEST_F(JobStoreTests, WritesAtMostOnceASecondUnlessForced) {
    JobState first = job(), second = job();
    const auto start = std::chrono::steady_clock::now();
    store.save(first, false);
    first.resumeCount = 1;
    store.save(first, false);
    // On a slow machine the second save may come after more than a second and rightly be written,
    // so it is judged only if both were quick.
    const bool wasQuick = std::chrono::steady_clock::now() - start < std::chrono::seconds(1);
    if (wasQuick) EXPECT_EQ(savedResumeCount(first), 0);
    // The limit counts for each job by itself: a save of the first does not hold back the second.
    store.save(second, false);
    EXPECT_EQ(savedResumeCount(second), 0);
    store.save(first, true);
    EXPECT_EQ(savedResumeCount(first), 1);

    first.resumeCount = 2;
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    // Unforced saves are repeated until one gets through; the deadline keeps a broken limit from
    // hanging the test.
    while (savedResumeCount(first) != 2 && std::chrono::steady_clock::now() < deadline) {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        store.save(first, false);
    }
    EXPECT_EQ(savedResumeCount(first), 2);
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
    EXPECT_EQ(QFileInfo(store.path(first.id)).fileName(),
              first.id.toString(QUuid::WithoutBraces).toUpper() + ".json");
}

TEST_F(JobStoreTests, ListsWhatItCanReadOldestFirst) {
    const QList<JobState> jobs{job(JobPhase::done, 30), job(JobPhase::failed, 10), job(JobPhase::waiting, 20),
                               job(JobPhase::paused, 5), job(JobPhase::cancelled, 1)};
    for (const JobState& each : jobs) store.save(each, true);
    store.save(jobs[0], true);  // makes a backup copy
    // Listed despite its foreign file name, because the listing goes by content. Its changed
    // source keeps it out of unfinished().
    JobState changed = job(JobPhase::copying, 2);
    changed.sourceChanged = true;
    JSONStore::save(changed, store.directory() + "/old.json");
    TestFiles::write(store.directory() + "/notes.txt", "x");
    TestFiles::write(store.directory() + "/damaged.json", "{");
    QDir(store.directory()).mkdir("folder.json");

    const bool lostBefore = JSONStore::essentialDataLost();  // by another test of this process
    EXPECT_EQ(store.all(), (QList{jobs[4], changed, jobs[3], jobs[1], jobs[2], jobs[0]}));
    EXPECT_EQ(store.unfinished(), (QList{jobs[3], jobs[1]}));
    EXPECT_EQ(JSONStore::essentialDataLost(), lostBefore);

    store.remove(jobs[0].id);
    EXPECT_EQ(store.load(jobs[0].id), std::nullopt);  // its backup copy is gone too
    store.remove(QUuid::createUuid());
}

TEST_F(JobStoreTests, ShowsWhatItCannotSave) {
    const JobState state = job();
    // A folder that is not empty cannot be replaced by a file, so the save fails even for root. It
    // reports the problem instead of throwing, and the next good save clears it.
    QDir().mkpath(store.path(state.id) + "/in the way");
    store.save(state, true);
    ASSERT_EQ(SaveProblems::all().size(), 1);
    EXPECT_EQ(SaveProblems::all()[0].path, store.path(state.id));
    QDir(store.path(state.id)).removeRecursively();
    store.save(state, true);
    EXPECT_TRUE(SaveProblems::all().isEmpty());
    EXPECT_EQ(JobStore(folder.path("missing/deeper")).all().size(), 0);
}
