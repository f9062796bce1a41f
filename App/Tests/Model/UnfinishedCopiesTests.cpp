/*
 * Checks how interrupted copies are found, counted and cleaned up. interrupted() leaves a real
 * file on the drive, a saved job and a history record that names the job. lists() refreshes and
 * waits for a count, while plan() and clean() wait for the callbacks of planCleanup and runCleanup
 * and return what they got. Cleaning takes a plan made earlier. If that no longer holds, nothing
 * is removed and the outcome carries a new plan.
 */
#include "Model/UnfinishedCopies.h"

#include <gtest/gtest.h>

#include <QFile>

#include "Files/RawIO.h"
#include "History/FileDates.h"
#include "Kit/Eventually.h"
#include "Kit/TestFiles.h"
#include "Kit/TestHashLists.h"
#include "Kit/TestQueue.h"
#include "Support/Paths.h"

namespace {

using Plan = PartialCopyCleaner::Plan;

class UnfinishedCopiesTests : public testing::Test {
protected:
    // An offload that stopped after one file.
    CardRecord interrupted(CardStatus status = CardStatus::partial) {
        // The path is the same on each call, so two interrupted copies in one test share the
        // folder and the file, but each has a job and a record of its own.
        const QString root = queue.drive.mountPath + "/" + queue.project.id.toString() + "/A001";
        TestFiles::write(root + "/C1.mov", "film");
        // Taken from the file just written, so that the job's verifiedHash fits what is on the
        // drive. The size 4 below is the length of "film".
        const QString hash =
            RawIO::hashFile(root + "/C1.mov", {HashAlgorithm::xxh64}, 1 << 20)[HashAlgorithm::xxh64];
        JobState job;
        job.phase = JobPhase::copying;
        job.files = {{.relativePath = "C1.mov", .size = 4}};
        job.algorithms = {HashAlgorithm::xxh64};
        DestinationState drive{.rootPath = root};
        drive.files["C1.mov"] = {.status = DestFileStatus::copied, .verifiedHash = hash, .ownWrite = true};
        job.destinations = {drive};
        queue.context->jobs->save(job, true);
        const CardRecord record{
            .projectID = queue.project.id, .jobIDs = {job.id}, .roll = "A001", .status = status};
        queue.context->history->upsert(record);
        return record;
    }
    Plan plan(const CardRecord& record) {
        std::optional<Plan> made;
        copies.planCleanup(record, [&](const Plan& plan) { made = plan; });
        EXPECT_TRUE(happens([&] { return made.has_value(); }));
        return *made;
    }
    // The outcome has a newPlan if the given plan was not carried out, and none if it was.
    UnfinishedCopies::Outcome clean(const CardRecord& record, const Plan& plan) {
        std::optional<UnfinishedCopies::Outcome> ended;
        copies.runCleanup(record, plan, [&](const auto& outcome) { ended = outcome; });
        EXPECT_TRUE(happens([&] { return ended.has_value(); }));
        return *ended;
    }
    // Refreshes once and then only waits, so what a test changes in the history has to be stored
    // before the call.
    bool lists(qsizetype count) {
        copies.refreshUnfinishedJobs();
        return happens([&] { return copies.cards() == count; });
    }

    TestQueue queue;
    // Built from the queue's controller, so it has to stand after queue.
    UnfinishedCopies copies{queue.controller};
};

}  // namespace

TEST_F(UnfinishedCopiesTests, ListsWhatNothingHasSettled) {
    CardRecord record = interrupted();
    // Has a job as unfinished as the first one, but its record is verified, so only one card is
    // counted.
    interrupted(CardStatus::verified);
    EXPECT_TRUE(lists(1));
    // It is copied on, and interrupted once more.
    CardRecord again = interrupted();
    // Moves the second job over to the first record and leaves the other without jobs. Two
    // interrupted jobs under one record count as one card.
    record.jobIDs << std::exchange(again.jobIDs, {});
    queue.context->history->upsert(again);
    // While the record says copying, the card is not listed, though its jobs are still unfinished.
    record.status = CardStatus::copying;
    queue.context->history->upsert(record);
    EXPECT_TRUE(lists(0));
    record.status = CardStatus::partial;
    queue.context->history->upsert(record);
    EXPECT_TRUE(lists(1));
    queue.context->history->hide({record.id});
    EXPECT_TRUE(lists(0));
    // The card was copied anew, under a record of its own.
    record.cardVolumeUUID = "CARD";
    record.fingerprint = "f";
    queue.context->history->upsert(record);
    queue.context->history->upsert({.projectID = queue.project.id,
                                    .cardVolumeUUID = "CARD",
                                    .fingerprint = "f",
                                    .status = CardStatus::verified,
                                    .copies = {{.physicalIdentity = "A", .rollPath = "/elsewhere"},
                                               {.physicalIdentity = "B", .rollPath = "/there"}},
                                    .files = {{"C1.mov", 4}}});
    EXPECT_TRUE(lists(0));
}

// The program was killed right after the copy had begun. The card was copied later.
TEST_F(UnfinishedCopiesTests, ACopyThatNoRecordKnowsIsSettledByABackup) {
    JobState job;
    job.phase = JobPhase::copying;
    job.sourceVolumeUUID = "CARD";
    job.files = {{.relativePath = "C1.mov", .size = 4, .modificationDate = dateFromSeconds(1'772'366'400)}};
    // Only the job is saved, without a history record, and that alone is enough to be listed.
    queue.context->jobs->save(job, true);
    EXPECT_TRUE(lists(1));
    // Made from the job's own files, so that the backup has the same names, sizes and dates. The
    // record has no job ID: the two share only the volume and these files.
    const ScanResult card{.files = job.files};
    queue.context->history->upsert({.cardVolumeUUID = "CARD",
                                    .status = CardStatus::verified,
                                    .copies = {{.physicalIdentity = "A", .rollPath = "/elsewhere"},
                                               {.physicalIdentity = "B", .rollPath = "/there"}},
                                    .files = card.sizes(),
                                    .fileDates = FileDates::pack(FileDates::of(card))});
    EXPECT_TRUE(lists(0));
}

TEST_F(UnfinishedCopiesTests, GivenUpCopiesAreMovedToTheTrashAndForgotten) {
    const CardRecord record = interrupted();
    ASSERT_TRUE(lists(1));
    const QString folder = queue.drive.mountPath + "/" + queue.project.id.toString() + "/A001";
    // The hash list lies beside the clip, but the plan names a single item to remove. The folder
    // can only vanish if cleaning takes the list away as well.
    TestHashLists::write(folder, {{"C1.mov", 4}});
    const Plan left = plan(record);
    ASSERT_EQ(left.remove.size(), 1);
    EXPECT_FALSE(clean(record, left).newPlan);
    EXPECT_FALSE(QFile::exists(left.remove.first().path));
    EXPECT_FALSE(QFile::exists(folder));  // no hash list is left
    // No refresh is asked for here: the cleanup itself has to bring the count down.
    EXPECT_TRUE(happens([&] { return copies.cards() == 0; }));
}

// A copy that was begun anew and then resumed has two records for one folder.
TEST_F(UnfinishedCopiesTests, VerifiedCopiesOfOtherRecordsStay) {
    const CardRecord record = interrupted();
    // The plan removes the clip, so its parent is the roll folder. Once a verified record names
    // that folder, the interrupted record is left with nothing to remove, although it hasn't
    // changed itself.
    const QString folder = Paths::parent(plan(record).remove.first().path);
    queue.context->history->upsert({.status = CardStatus::verified, .copies = {{.rollPath = folder}}});
    EXPECT_TRUE(plan(record).remove.isEmpty());
}

TEST_F(UnfinishedCopiesTests, AnOldPlanIsNotCarriedOut) {
    const CardRecord record = interrupted();
    const Plan old = plan(record);
    const CardItemPtr card = queue.add({.name = "A001"});
    queue.controller.startNow(card);
    ASSERT_TRUE(happens([&] { return queue.isCopying(card); }));
    // While a card is being copied, the old plan is turned down and the new one is empty, so no
    // file can be removed.
    const auto during = clean(record, old);
    EXPECT_TRUE(during.newPlan && during.newPlan->remove.isEmpty());

    queue.finish(card, CardStatus::failed);
    // Tells copies how the run ended. The plan from before the run is still refused, and the clip
    // stays until the new plan is run.
    copies.noteRun(card->state());
    const auto after = clean(record, old);
    ASSERT_TRUE(after.newPlan);
    EXPECT_TRUE(QFile::exists(old.remove.first().path));
    EXPECT_FALSE(clean(record, *after.newPlan).newPlan);
    EXPECT_FALSE(QFile::exists(old.remove.first().path));
}
