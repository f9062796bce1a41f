// What phones see of the queue and do with it.
#include <gtest/gtest.h>

#include <future>

#include "Kit/Eventually.h"
#include "Kit/FakeDisks.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"
#include "Kit/TestQueue.h"
#include "Model/BackgroundWork.h"
#include "Model/Notifier.h"
#include "Phones/AppRemoteBackend.h"
#include "Phones/PhoneCommands.h"
#include "Support/IssueCode.h"

namespace {

using TargetState = RemoteJobTarget::State;

// Everything here belongs to the test's thread, and only the calls to the backend leave it,
// through ask(). The members hold references to those above them, so their order matters: the
// queue comes first, and the backend comes last and is the first to be destroyed.
class PhoneQueueTests : public testing::Test {
protected:
    // The tests start each card themselves, so automation is off from the beginning.
    PhoneQueueTests() { settings.setAutomationOn(false); }

    // As a phone asks: on another thread.
    template <class Work>
    auto ask(Work work) {
        // The launch policy is needed: a deferred task never reports ready to wait_for(). The
        // test's thread polls with happens() and calls get() only afterwards. If happens() gives
        // up, get() still blocks until the work is done, so the references that the work has
        // captured stay valid. Whatever the work throws comes out of get().
        auto answer = std::async(std::launch::async, work);
        happens([&] { return answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready; });
        return answer.get();
    }
    RemoteState state() {
        return ask([this] { return backend.snapshot(); });
    }
    // Returns an empty string when the start was accepted, otherwise the text of the refusal.
    QString start(const QString& id, const RemoteStartOptions& options = {}) {
        return refusal([&] { backend.startCard(id, options); });
    }
    // What the phone reads when it is refused.
    QString refusal(const std::function<void()>& command) {
        // The error is caught on the asking thread, so a refusal comes back as a plain string. Any
        // exception other than a RemoteError still passes through ask() and fails the test.
        return ask([&] {
            try {
                command();
                return QString();
            } catch (const RemoteError& error) {
                return error.text();
            }
        });
    }
    // The card's own id as text. Commands accept it even while the phone is shown the volume's
    // UUID instead.
    static QString idOf(const CardItemPtr& card) { return PhoneCards::textOf(card->id()); }

    FakeDisks disks;
    TestQueue queue;
    DriveList drives{queue.controller};
    AppSettings settings{queue.settings, queue.controller};
    Notifier notifier{settings};
    BackgroundWork work;
    Maintenance maintenance{queue.controller, drives, settings, work, notifier};
    CardRecords records{queue.controller, drives, settings};
    QObject owner;
    AppRemoteBackend backend{&owner, {queue.controller, settings, drives, maintenance, records}};
};

}  // namespace

TEST_F(PhoneQueueTests, FollowsACardFromTheCountdownToSafe) {
    EXPECT_EQ(state().revision, 1);
    const CardItemPtr card = queue.add({.name = "A001"});
    RemoteState now = state();
    ASSERT_EQ(now.cards.size(), 1);
    EXPECT_TRUE(now.jobs.isEmpty());
    EXPECT_TRUE(now.cards[0].startable);
    EXPECT_EQ(now.cards[0].startLabel, "Start now");
    EXPECT_EQ(now.cards[0].roll, "A001");
    EXPECT_EQ(now.cards[0].sizeBytes, 1000);
    EXPECT_EQ(now.project->name, "Film");

    // A countdown is enough to move a card from the offered cards to the jobs. It is listed in one
    // of the two, not in both.
    card->change([](CardState& card) { card.countdown = 7; });
    now = state();
    EXPECT_TRUE(now.cards.isEmpty());
    ASSERT_EQ(now.jobs.size(), 1);
    EXPECT_EQ(now.jobs[0].phase, RemotePhase::countdown);
    EXPECT_EQ(now.jobs[0].countdownSeconds, 7);
    EXPECT_EQ(now.jobs[0].targets[0].state, TargetState::waiting);

    // The first call ends the countdown and starts the copy, the second finds it running and is
    // refused.
    EXPECT_EQ(refusal([&] { backend.startNow(idOf(card)); }), "");
    EXPECT_EQ(refusal([&] { backend.startNow(idOf(card)); }), "Already running.");
    CopyProgress half{.bytesDone = 500, .bytesTotal = 1000, .bytesPerSecond = 100};
    queue.tell(card, {.stage = PipelineStage::copying, .progress = half});
    now = state();
    EXPECT_EQ(now.light, RemoteLight::blue);
    // Of the whole backup: everything is read once more.
    EXPECT_EQ(now.jobs[0].progress, 0.25);
    // Copying 1000 bytes and reading them again makes 2000. With 500 done that is 500 / 2000 =
    // 0.25, and the 1500 left take 15 seconds at 100 bytes per second.
    EXPECT_EQ(now.jobs[0].etaSeconds, 15);
    EXPECT_EQ(now.jobs[0].step, "Copying");
    EXPECT_EQ(now.jobs[0].look, "copying");
    // A phone may cancel a job that still waits, as StartsOnlyWhatTheQueueStarts shows, but not
    // one that copies.
    EXPECT_EQ(refusal([&] { backend.cancelJob(idOf(card)); }),
              "The copy is running. It can only be cancelled at the Mac.");

    queue.finish(card, CardStatus::verified);
    now = state();
    EXPECT_EQ(now.light, RemoteLight::green);
    EXPECT_EQ(now.jobs[0].phase, RemotePhase::done);
    EXPECT_TRUE(now.jobs[0].safeToFormat);
    EXPECT_FALSE(now.jobs[0].locked);
    EXPECT_EQ(now.jobs[0].statusText, "Safe to format");
    EXPECT_FALSE(now.jobs[0].canRetry);
    EXPECT_TRUE(now.jobs[0].finishedAt);
    EXPECT_EQ(state().revision, now.revision);  // only the clock has changed
}

// The rest of the clip may lie on the card alone, but the copies are good.
TEST_F(PhoneQueueTests, CallsNoCopyFailedBecauseOfAnEmptyClip) {
    const CardItemPtr card = queue.add({.name = "A001"});
    queue.controller.startNow(card);
    queue.finish(card, CardStatus::verified,
                 {Issue(Severity::warning, "zero-byte", text("Leerer Clip", "Empty clip"), "A.MP4", true)});
    // The phase and the release for formatting are judged apart: the job is done because the
    // copies are verified, yet the open issue withholds the release. The issue lands in the errors
    // although its severity is a warning.
    const RemoteJob job = state().jobs.last();
    EXPECT_EQ(job.phase, RemotePhase::done);
    EXPECT_FALSE(job.safeToFormat);
    EXPECT_EQ(job.statusText, "Do not format");
    EXPECT_FALSE(job.errors.isEmpty());
}

// Whatever takes away the window's "safe" takes away the phone's.
TEST_F(PhoneQueueTests, SaysSafeOnlyWhileTheWindowDoes) {
    const CardItemPtr card = queue.add({.name = "A001"});
    const Issue slow(Severity::warning, "slow-disk", text("Langsam", "Slow"), std::nullopt, true);
    queue.controller.startNow(card);
    queue.finish(card, CardStatus::verified, {slow});
    // The history knows the card by the id of its record, which is not the id that idOf() gives.
    const QUuid id = card->state().result->record.id;
    const auto isSafe = [&] { return state().jobs.last().safeToFormat; };
    EXPECT_FALSE(isSafe());
    // The warning alone held the release back, so acknowledging it is enough to bring it back.
    queue.context->history->acknowledge(id, slow.id, "Ada", currentDate());
    EXPECT_TRUE(isSafe());

    // Called with a date it marks the first copy as damaged, with nullopt it takes the mark away.
    // Both calls also write the volume and the fingerprint, which the record needs further down
    // when the card returns.
    const auto mend = [&](const std::optional<Date>& damagedAt) {
        queue.context->history->modify(id, [&](CardRecord& record) {
            record.cardVolumeUUID = "CARD";
            record.fingerprint = "before";  // the next time the card holds more
            record.copies.first().damagedAt = damagedAt;
        });
    };
    mend(currentDate());  // as a check found
    const RemoteJob damaged = state().jobs.last();
    EXPECT_FALSE(damaged.safeToFormat);
    // At least one of the two lists has to give a reason. Which one is left open.
    EXPECT_FALSE(damaged.errors.isEmpty() && damaged.warnings.isEmpty());
    mend(std::nullopt);
    EXPECT_TRUE(isSafe());

    // The card came back with a new clip. It has one tile, and leaving it out does not make it safe.
    const CardItemPtr again = queue.add({.name = "A002", .previous = queue.context->history->record(id)});
    EXPECT_TRUE(state().jobs.isEmpty());
    EXPECT_EQ(state().cards.size(), 1);
    // Once it is left out, the card is a job again. The verified record from before must not lend
    // it the green light.
    queue.controller.cancel(again, false);
    EXPECT_NE(state().light, RemoteLight::green);
    EXPECT_EQ(state().jobs.last().statusText, "Do not format");
    EXPECT_EQ(state().jobs.last().roll, "A002");  // its label, which is no roll here
    EXPECT_FALSE(isSafe());

    // The job is still listed without its record, and it must not turn safe for want of one.
    queue.context->history->update([](HistoryData& data) { data.cards.clear(); });
    EXPECT_FALSE(isSafe());
}

// A phone sees the volume's UUID as the id as long as one card alone has it. When two share it,
// both go by their own ids and the UUID names neither of them.
TEST_F(PhoneQueueTests, KnowsCardsApartThatShareTheirVolumesID) {
    const CardItemPtr one = queue.add({.name = "A001"}), two = queue.add({.name = "B001"});
    const auto isIn = [](const CardItemPtr& card, const char* uuid) {
        card->change([&](CardState& card) { card.volume = VolumeInfo{.name = "Untitled", .uuid = uuid}; });
    };
    isIn(one, "1"), isIn(two, "2");
    // The card added last comes first, so this is the second one, still known by its own UUID.
    EXPECT_EQ(state().cards[0].id, "2");
    isIn(two, "1");
    EXPECT_EQ(state().cards[0].id, idOf(two));
    EXPECT_EQ(start("1"), "Card not found.");
    // The roots for browsing follow the same rule for ids, with "card-" in front.
    EXPECT_EQ(ask([&] { return backend.browseRoots(); })[1].id, "card-" + idOf(one));
    EXPECT_EQ(start(idOf(one)), "");
    EXPECT_TRUE(happens([&] { return queue.isCopying(one); }));
    EXPECT_EQ(start("1"), "Card not found.");  // there are still two
    queue.finish(one, CardStatus::verified);
    // With the first card finished, only the second can be meant by "1", so the UUID works again.
    EXPECT_EQ(start("1"), "");
    queue.finish(two, CardStatus::verified);
}

TEST_F(PhoneQueueTests, StartsOnlyWhatTheQueueStarts) {
    const CardItemPtr card = queue.add({.name = "A001"});
    const QString id = idOf(card);
    // A new camera name changes the plan, so the card is checked again and this start is refused.
    // The name and the lock are kept all the same, and the phone need not send them again.
    EXPECT_EQ(start(id, {.lock = true, .cameraName = "B-Cam"}),
              "Camera name changed, the card is re-checked. Please start again in a moment.");
    // Wait for the second check to end. The edits below would otherwise meet a card whose state is
    // still changing.
    queue.settled(card);
    EXPECT_EQ(queue.overrides(card).cameraName, "B-Cam");
    EXPECT_EQ(card->state().options.lockCard, true);

    const auto change = [&](auto edit) { card->change([&](CardState& card) { edit(card); }); };
    // From here on the state is set by hand, one obstacle at a time, and each is taken away again
    // before the next.
    change([](CardState& card) { card.stage = PipelineStage::detected; });
    EXPECT_EQ(start(id), "The card is not ready yet.");
    change([](CardState& card) { card.stage = PipelineStage::waiting; });
    change([](CardState& card) { card.prepared->plan.unknownCamera = true; });
    EXPECT_FALSE(state().cards[0].startable);
    // The same name once more is no change.
    EXPECT_EQ(start(id, {.cameraName = "B-Cam "}), "Unknown camera, please name it on the Mac.");
    change([](CardState& card) { card.prepared->plan.unknownCamera = false; });

    // Neither an existing copy nor a card found at launch blocks the start. They change the label
    // and add reasons to the note, one on each line, and the start below is accepted as it is.
    change([](CardState& card) { card.existing = ExistingCopies::Result{{{.driveName = "FILM_A"}}}; });
    change([](CardState& card) { card.foundAtLaunch = true; });
    EXPECT_EQ(state().cards[0].startLabel, "Copy anyway");
    const QStringList reasons = state().cards[0].backupNote->split(u'\n');
    ASSERT_EQ(reasons.size(), 3);
    EXPECT_TRUE(reasons[0].contains("changed details")) << reasons[0].toStdString();
    EXPECT_TRUE(reasons[1].contains("before Vasterline started")) << reasons[1].toStdString();
    EXPECT_EQ(start(id), "");
    EXPECT_TRUE(happens([&] { return queue.isCopying(card); }));

    // The next one waits for its turn, which is nothing to start once more.
    const CardItemPtr next = queue.add({.name = "B001"});
    EXPECT_EQ(start(idOf(next)), "");
    EXPECT_FALSE(state().cards[0].startable);
    EXPECT_EQ(state().cards[0].notStartableReason, "Starts as soon as the running copy has finished.");
    // This job has not begun to copy, so the phone may cancel it.
    EXPECT_EQ(refusal([&] { backend.cancelJob(idOf(next)); }), "");
    EXPECT_EQ(refusal([&] { backend.cancelJob("?"); }), "Job not found.");

    const Issue unread(Severity::error, "source-read", text("Nicht lesbar", "Cannot be read"));
    // The list for the phone is cut short: of 600 issues it names three and sums up the other 597
    // in one line.
    queue.finish(card, CardStatus::failed, QList<Issue>(600, unread));
    const RemoteJob failed = state().jobs[0];
    EXPECT_TRUE(failed.errors.contains("and 597 more"));
    EXPECT_EQ(failed.canRetry, true);
    EXPECT_EQ(refusal([&] { backend.retryJob(id); }), "");
    EXPECT_TRUE(happens([&] { return queue.isCopying(card); }));
    queue.finish(card, CardStatus::verified);
    EXPECT_EQ(refusal([&] { backend.retryJob(id); }), "");  // nothing to repeat
    // Retrying a cancelled job puts it back in line. settled() waits until it has got there.
    EXPECT_EQ(refusal([&] { backend.retryJob(idOf(next)); }), "");
    EXPECT_EQ(queue.settled(next)->state().stage, PipelineStage::waiting);
}

// Many cards are called "Untitled", and the next one is mounted where the last one was.
TEST_F(PhoneQueueTests, NeverTakesTheNextCardForOneThatWasPulled) {
    // All media in this test share one name, one mount path and one device name. Only the medium's
    // number and the UUID made from it tell them apart.
    const QString name = "Untitled", path = queue.folder.path(name);
    // Puts a card in, both as a mounted volume and as a disk. The events are processed at once, so
    // that the queue has heard of it before the test goes on.
    const auto insert = [&](quint64 medium) {
        const QString uuid = QString::number(medium);
        queue.volumes->set({.mountPath = path, .name = name, .uuid = uuid, .bsdName = "sdb1"});
        disks.add({.name = "sdb1", .medium = medium, .volumeUUID = uuid, .mountPath = path});
        QCoreApplication::processEvents();
    };
    const auto offered = [&] {
        QStringList roots;
        for (const auto& root : ask([&] { return backend.browseRoots(); })) roots << root.id;
        return roots;
    };
    queue.controller.start(false);
    insert(1);
    const CardItemPtr copied = queue.add({.name = name});
    EXPECT_EQ(start("1"), "");
    EXPECT_TRUE(happens([&] { return queue.isCopying(copied); }));
    EXPECT_EQ(offered(), QStringList{"card-1"});
    // The card is pulled in the middle of its copy. Its root has to go although the job is still
    // there.
    disks.remove("sdb1");
    EXPECT_TRUE(happens([&] { return offered().isEmpty(); }));
    insert(2);
    // The path exists again but holds another medium. Offering it would show the files of card 2
    // under the job of card 1.
    EXPECT_EQ(offered(), QStringList());
    queue.finish(copied, CardStatus::failed);

    // Only a queue item of its own makes the second medium browsable.
    const CardItemPtr waiting = queue.add({.name = name});
    EXPECT_EQ(offered(), QStringList{"card-2"});
    disks.remove("sdb1");
    EXPECT_TRUE(happens([&] { return waiting->state().stage == PipelineStage::cancelled; }));
    insert(3);
    // One job failed and the other was cancelled when its card was pulled. Medium 3 now lies at
    // the path of both, and a retry that trusted the path would copy the wrong card.
    for (const CardItemPtr& card : {copied, waiting})
        EXPECT_EQ(refusal([&] { backend.retryJob(idOf(card)); }), "Card not found.");
}

TEST_F(PhoneQueueTests, ShowsClipsAndReports) {
    const QString clip = queue.folder.path("A001C001.MP4");
    TestClips::make(clip, "-c:v libx264");
    const auto fields = ask([&] { return backend.clipMetadata(clip); });
    EXPECT_TRUE(fields.contains(RemoteMetadataField{"Resolution", "320 × 180"})) << fields.size();
    const auto still = ask([&] { return backend.still(clip, 100); });
    ASSERT_TRUE(still);
    // The clip is 320 wide, so the still has really been scaled down to the 100 asked for.
    EXPECT_EQ(QImage::fromData(*still).width(), 100);
    // A clip that does not exist gives an empty answer, not an exception.
    EXPECT_FALSE(ask([&] { return backend.still(queue.folder.path("nothing.mp4"), 100); }));

    const CardItemPtr card = queue.add({.name = "A001"});
    queue.controller.startNow(card);
    queue.finish(card, CardStatus::verified);
    const QString report = queue.folder.path("report.html");
    // The PDF comes first on purpose: reportHTML() has to pick the HTML file and not simply the
    // first one.
    queue.context->history->modify(card->state().result->record.id, [&](CardRecord& record) {
        record.reportFiles = {queue.folder.path("report.pdf"), report};
    });
    // hasReport goes by the record alone, while reportHTML() also wants the file on the disk. So
    // the first says yes before the second finds anything.
    EXPECT_TRUE(state().jobs[0].hasReport);
    const auto found = [&] { return ask([&] { return backend.reportHTML(idOf(card)); }); };
    EXPECT_FALSE(found());
    TestFiles::write(report, "<p>");
    EXPECT_EQ(found(), report);

    // After a restart the queue knows nothing of it.
    queue.controller.remove(card);
    // The job now comes from the history and carries an id of its own. The report has to be asked
    // for with that id, not with the one of the removed card.
    const RemoteJob before = state().jobs[0];
    EXPECT_TRUE(before.safeToFormat);
    EXPECT_EQ(before.roll, "A001");
    EXPECT_EQ(ask([&] { return backend.reportHTML(before.id); }), report);
}
