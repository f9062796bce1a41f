/*
 * Takes the closing of a shooting day through its steps: check the copies, write the reports, then
 * finish or eject the drives. The fixture lays out one verified card on two folders that act as
 * drives, with real files and hash lists, so that a check has something to read. Each step starts
 * work that ends later, so a test calls it, waits for the closer's state to change and only then
 * makes the next call. Other tests ask which day is due, which cards are missing or open, and what
 * the verdict says once the history has changed.
 */
#include "Model/DayCloser.h"

#include <gtest/gtest.h>

#include <QDir>

#include "Cards/ShootDay.h"
#include "Design/Fmt.h"
#include "Files/AppPaths.h"
#include "Kit/Eventually.h"
#include "Kit/FakeDisks.h"
#include "Kit/TestClock.h"
#include "Kit/TestHashLists.h"
#include "Kit/TestQueue.h"
#include "Model/AppSettings.h"
#include "Model/BackgroundWork.h"
#include "Model/CardRecords.h"
#include "Model/DayDelivery.h"
#include "Model/Maintenance.h"
#include "Model/ProjectActions.h"
#include "Model/WebAccount.h"
#include "Proxies/ProxyQueue.h"

using Step = DayCloser::Step;

namespace {

// A day with one card on two drives, which are folders here.
class DayCloserTests : public testing::Test {
protected:
    // The copies have to be on disk and in the card before the card goes into the history, and the
    // drive list is refreshed last so that it finds both drives.
    DayCloserTests() {
        AppPaths::setOverride(queue.folder.path("support"));
        for (const QString name : {"FILM_A", "FILM_B"}) {
            const VolumeInfo drive{.mountPath = queue.folder.path(name),
                                   .name = name,
                                   .uuid = "uuid " + name,
                                   .physicalIdentity = name};
            // Each drive is made known in three places: among the volumes as connected, to the
            // fake disks for ejecting, and to the project as a destination. The UUID has to be the
            // same in all of them.
            queue.volumes->set(drive);
            disks.add({.name = name, .volumeUUID = drive.uuid, .mountPath = drive.mountPath});
            queue.context->projects->mutate(queue.project.id, [&](Project& project) {
                project.destinations << ProjectDestination{.volumeUUID = *drive.uuid, .name = name};
            });
            card.copies << copyOn(drive);
        }
        queue.context->history->upsert(card);
        drives.refreshVolumes();
        // Three volumes are the two set here and one that the test queue already has. The result
        // is not asserted, because the ASSERT macros cannot be used in a constructor.
        happens([&] { return drives.volumes().size() == 3; });
    }
    ~DayCloserTests() override { AppPaths::setOverride(std::nullopt); }

    // Writes the clip and a hash list that fits it, so the copy passes every check until a test
    // alters the folder.
    VerifiedCopy copyOn(const VolumeInfo& drive) const {
        const QString root = drive.mountPath + "/A001";  // as with the template "{roll}"
        TestFiles::make(root, {clip});
        TestHashLists::write(root, {clip});
        return {.volumeUUID = drive.uuid,
                .volumeName = drive.name,
                .physicalIdentity = drive.physicalIdentity,
                .rollPath = root,
                .pathInVolume = "A001",
                .verifiedAt = currentDate()};
    }
    // False means that the step did not come in time. It is of no use for a step the closer is
    // already in, since it then returns at once.
    bool reaches(Step step) {
        return happens([&] { return closer.state().step == step; });
    }
    // Works because the closer sets isChecking before check returns. Otherwise the wait could end
    // before the check had begun. A failed ASSERT leaves only this helper, and the calling test
    // goes on.
    void check(bool quick) {
        closer.check(quick);
        ASSERT_TRUE(happens([&] { return !closer.state().isChecking; }));
    }

    // Has to stand before the card, whose file list is built from its path and size.
    const TestFile clip{"C0001.MP4", 1000};
    FakeDisks disks;
    TestQueue queue;
    // Day number 3 appears again as DT03 in the names of the reports.
    CardRecord card{.projectID = queue.project.id,
                    .roll = "A001",
                    .day = CardRecords::today(),
                    .dayNumber = 3,
                    .status = CardStatus::verified,
                    .files = {{clip.path, quint64(clip.size)}},
                    .secondReadDone = true};
    DriveList drives{queue.controller};
    AppMessage message;
    BackgroundWork work;
    DeviceTestModel deviceTest{queue.controller, drives, work};
    Ejector ejector{queue.controller, drives, message, deviceTest};
    ProxyQueue proxies;
    AppSettings settings{queue.settings, queue.controller};
    Notifier notifier{settings};
    Maintenance maintenance{queue.controller, drives, settings, work, notifier};
    CardRecords records{queue.controller, drives, settings};
    ProjectActions projects{queue.controller};
    WebAccount account;
    // Comes last because it is built from the members above, and so it is also the first to be
    // destroyed.
    DayCloser closer{
        {queue.controller, drives, ejector, proxies, work, maintenance, records, projects, account}};
};

}  // namespace

TEST_F(DayCloserTests, LeadsFromTheCheckToEjectedDrives) {
    // Calls the closer itself and not the helper, to see the state while the check is still
    // running.
    closer.check(false);
    EXPECT_TRUE(closer.state().isChecking);
    EXPECT_TRUE(work.isReading());
    ASSERT_TRUE(reaches(Step::report));
    EXPECT_FALSE(work.isReading());
    EXPECT_TRUE(closer.state().check->complete());
    // A passed check is remembered for each drive, under its volume UUID.
    EXPECT_EQ(queue.context->history->data().mhlChecks.keys(), QStringList({"uuid FILM_A", "uuid FILM_B"}));

    closer.writeReport();
    ASSERT_TRUE(reaches(Step::wrapUp));
    for (const char* drive : {"FILM_A", "FILM_B"}) {  // not above their roots
        const QDir folder(queue.folder.path(drive) + "/Z_Kopierbericht");
        EXPECT_EQ(folder.entryList({"DT03_*_Tagesbericht.html"}).size(), 1);
    }
    EXPECT_TRUE(closer.state().withoutReport.isEmpty());
    EXPECT_EQ(closer.state().reports.first().drive, "FILM_A");
    // The last report belongs to no drive, unlike the first.
    EXPECT_FALSE(closer.state().reports.last().drive);

    disks.setFailure("FILM_B", QString("target is busy (ProxyHelper)"));
    closer.eject();
    ASSERT_TRUE(reaches(Step::done));
    // A failed eject is tried a second time before the drive counts as failed.
    EXPECT_EQ(disks.actions().count("eject " + queue.folder.path("FILM_B")), 2);  // once more after a moment
    // Refers to the closer's own list, so the comparison after the second eject sees the new
    // entries.
    const auto& ejected = closer.state().ejected;
    ASSERT_EQ(ejected.size(), 2);
    EXPECT_EQ(ejected[0], (DayCloser::Ejected{"uuid FILM_A", "FILM_A"}));
    EXPECT_TRUE(closer.state().lost.isEmpty());
    // The text for the user does not begin with the raw message that was set above.
    EXPECT_TRUE(ejected[1].failure->startsWith("Vasterline"));
    disks.setFailure("FILM_B", std::nullopt);
    // FILM_A has really left by now. The second eject has to keep it as ejected and clear only the
    // failure of FILM_B.
    queue.volumes->remove(queue.folder.path("FILM_A"));
    drives.forget(queue.folder.path("FILM_A"));
    closer.eject();
    // The step is done since the first round, so only isEjecting tells when the second one has
    // ended.
    ASSERT_TRUE(happens([&] { return !closer.state().isEjecting; }));
    EXPECT_EQ(ejected, QList({DayCloser::Ejected{"uuid FILM_A", "FILM_A"},
                              DayCloser::Ejected{"uuid FILM_B", "FILM_B"}}));

    closer.startOver();
    EXPECT_EQ(closer.state().step, Step::check);
    EXPECT_FALSE(closer.state().check);
}

// While a drive hangs, the program does not know for some seconds after its start what is connected.
TEST_F(DayCloserTests, ChecksNothingBeforeTheDrivesAreKnown) {
    // This list has not been refreshed, so it does not know yet what is connected.
    DriveList late{queue.controller};
    DayCloser early{
        {queue.controller, late, ejector, proxies, work, maintenance, records, projects, account}};
    // The second copy is deleted so that a proper check has to fail. The closer must keep waiting
    // until the refresh and then find the loss on one of two drives.
    QDir(card.copies[1].rollPath).removeRecursively();
    early.check(true);
    EXPECT_TRUE(early.state().isChecking);
    late.refreshVolumes();
    ASSERT_TRUE(happens([&] { return !early.state().isChecking; }));
    EXPECT_FALSE(early.state().check->passed());
    EXPECT_EQ(early.drives().size(), 2);
}

TEST_F(DayCloserTests, TheHistoryLearnsOfDamage) {
    // Path, size and time stay the same, so only the content can give the damage away, and a quick
    // check has to notice it too.
    TestFiles::make(card.copies[1].rollPath, {{clip.path, clip.size, clip.modified, 1}});
    check(true);
    EXPECT_FALSE(closer.state().check->passed());
    EXPECT_FALSE(queue.context->history->record(card.id)->safeToFormat());
    // One bad copy keeps the check from being remembered for either drive, even for the one that
    // is intact.
    EXPECT_TRUE(queue.context->history->data().mhlChecks.isEmpty());
}

TEST_F(DayCloserTests, SeesWhatWasLostBeforeTheDrivesLeave) {
    const QString file = card.copies[1].rollPath + '/' + clip.path;
    // Runs a full closing, lets the loss happen between the report and the last step, and tells
    // whether exactly this card is then named as lost. The last step is passed as a pointer to a
    // method, so that finish and eject are tried in the same way.
    const auto isLostAfter = [&](auto loss, auto end) {
        closer.startOver();
        drives.refreshVolumes();
        // A round may follow one that ejected the drives, so it waits until all three volumes are
        // listed again.
        if (!happens([&] { return drives.volumes().size() == 3; })) return false;
        check(true);
        closer.writeReport();
        if (!reaches(Step::wrapUp)) return false;
        loss();
        (closer.*end)();
        return reaches(Step::done) && closer.state().lost == QSet{card.id};
    };
    // The counter-check: if nothing happens to the files, no card may be named.
    EXPECT_FALSE(isLostAfter([] {}, &DayCloser::finish));
    for (const auto end : {&DayCloser::finish, &DayCloser::eject}) {
        EXPECT_TRUE(isLostAfter([&] { QFile::remove(file); }, end));
        // Puts the clip back, or the next round would fail its check before anything was lost.
        TestFiles::make(card.copies[1].rollPath, {clip});
    }
    // Somebody has erased a drive.
    const auto erase = [&] {
        // Only the UUID changes. The files are still under the same mount path, so the copy has to
        // be missed by the identity of its drive and not by its files.
        VolumeInfo erased = *drives.volume("uuid FILM_B");
        erased.uuid = "another";
        queue.volumes->set(erased);
        drives.refreshVolumes();
        ASSERT_TRUE(happens([&] { return drives.volume("another").has_value(); }));
    };
    EXPECT_TRUE(isLostAfter(erase, &DayCloser::finish));
}

TEST_F(DayCloserTests, WhatACopyNeedsStays) {
    check(true);
    closer.writeReport();
    ASSERT_TRUE(reaches(Step::wrapUp));
    // A card that is being copied holds both drives. The step still reaches done, each drive
    // carries a failure, and the disks are not even asked to eject.
    queue.add({.name = "A002"})->change([](CardState& state) { state.stage = PipelineStage::copying; });
    closer.eject();
    ASSERT_TRUE(reaches(Step::done));
    for (const DayCloser::Ejected& drive : closer.state().ejected) EXPECT_TRUE(drive.failure);
    EXPECT_FALSE(disks.actions().join(' ').contains("eject"));
}

TEST_F(DayCloserTests, AReportThatCannotBeSavedKeepsTheStep) {
    check(true);
    TestFiles::write(queue.folder.path("support"), "a file in place of the folder");
    closer.writeReport();
    // Waits for the end of the writing, because the step that would otherwise show success must
    // not change here.
    ASSERT_TRUE(happens([&] { return !closer.state().isWriting; }));
    EXPECT_EQ(closer.state().step, Step::report);
    EXPECT_FALSE(closer.state().reportFailure.isEmpty());
}

TEST_F(DayCloserTests, AnotherProjectHasADayOfItsOwn) {
    check(true);
    ASSERT_EQ(closer.state().step, Step::report);
    // The closer starts over within this call, so nothing is awaited before its state is read.
    projects.newProject("Next");
    EXPECT_EQ(closer.state().step, Step::check);
    EXPECT_FALSE(closer.state().check);
}

TEST_F(DayCloserTests, MissesCardsThatNobodyInserted) {
    EXPECT_TRUE(closer.missingCards().isEmpty());
    DayPlan plan{.day = card.day};
    plan.entries << DayPlanEntry{.kind = DeviceKind::other, .label = "Box", .expectedCards = 2};
    queue.context->projects->setDayPlan(plan, queue.project.id);
    // Two cards are planned for the device and one is there, which gives one message for it.
    ASSERT_EQ(closer.missingCards().size(), 1);
    EXPECT_TRUE(closer.missingCards().first().startsWith("Box"));
    CardRecord third = card;
    third.id = QUuid::createUuid();
    third.roll = "A003";
    // With a fingerprint of its own this counts as a second card. The planned number is then met,
    // but between A001 and A003 the roll A002 is missing.
    third.fingerprint = "its files";
    queue.context->history->upsert(third);
    EXPECT_EQ(closer.missingCards(),
              QStringList(ui("Fehlende Rollen: %1", "Missing rolls: %1", QString("A002"))));
    // Its copy was stopped, and made again as A003.
    CardRecord stopped = third;
    stopped.id = QUuid::createUuid();
    stopped.roll = "A002";
    stopped.status = CardStatus::partial;
    stopped.copies.clear();
    queue.context->history->upsert(stopped);
    // The stopped record has no copies and the same fingerprint as A003, so the two count as one
    // card. There are two cards and not three, and the gap at A002 is explained.
    EXPECT_EQ(closer.cards().size(), 2);
    EXPECT_TRUE(closer.missingCards().isEmpty());
}

TEST_F(DayCloserTests, ANightIsClosedInTheMorning) {
    // Turns an hour with a fraction into minutes: 5.5 becomes 330 minutes, which is 05:30.
    const auto at = [](int day, double hour) {
        return ShootDay::date("2026-12-0" + QString::number(day)) + std::chrono::minutes(int(hour * 60));
    };
    // The card was copied at 05:30 on 2 December but belongs to the shooting day of 1 December.
    const CardRecord last{.day = "2026-12-01", .createdAt = at(2, 5.5)};
    const auto toClose = [&](Date now, const std::optional<Date>& closedAt = {}) {
        return DayCloser::dayToClose(now, QTimeZone::utc(), closedAt, [&](const QString& day) {
            return day == last.day ? QList{last} : QList<CardRecord>();
        });
    };
    EXPECT_EQ(toClose(at(2, 5.9)), "2026-12-01");
    // At 07:00 the night is still the day to close. It stays so after a closing at 01:00, since
    // the last card came at 05:30, but not after one at 06:30. At 13:45 the new day is due even if
    // the night was never closed.
    EXPECT_EQ(toClose(at(2, 7)), "2026-12-01");
    EXPECT_EQ(toClose(at(2, 7), at(2, 1)), "2026-12-01");  // the shoot went on
    EXPECT_EQ(toClose(at(2, 7), at(2, 6.5)), "2026-12-02");
    EXPECT_EQ(toClose(at(2, 13.75)), "2026-12-02");
    EXPECT_EQ(toClose(at(2, 20)), "2026-12-02");
}

TEST_F(DayCloserTests, WhatComesToACardInTheMorningLeavesTheNightClosed) {
    const auto at = [](int day, int hour) {
        return ShootDay::date("2026-12-0" + QString::number(day)) + std::chrono::hours(hour);
    };
    // It is 09:00 on 2 December and the night was closed at 02:00. The result is true if 1
    // December is still the day to close, with this card returned for whatever day is asked for.
    const auto isOpen = [&](const QList<Date>& copies,
                            const std::optional<QList<QString>>& furtherDays = {}) {
        CardRecord card{.day = "2026-12-01", .createdAt = at(1, 12), .furtherDays = furtherDays};
        for (const Date copied : copies) card.copies << VerifiedCopy{.verifiedAt = copied};
        return DayCloser::dayToClose(at(2, 9), QTimeZone::utc(), at(2, 2),
                                     [&](const QString&) { return QList{card}; }) == card.day;
    };
    EXPECT_FALSE(isOpen({at(1, 12), at(1, 12)}));
    // The card already had two copies before 02:00, so the third one at 03:00 opens nothing again.
    EXPECT_FALSE(isOpen({at(1, 12), at(1, 12), at(2, 3)})) << "an archive was made over night";
    // The copies of 08:00 come after the closing, but the card also belongs to 2 December, so they
    // are counted there. At 04:00 and without a further day they would open the night again, as
    // the next case shows.
    EXPECT_FALSE(isOpen({at(2, 8), at(2, 8)}, {{"2026-12-02"}})) << "it goes on";
    EXPECT_TRUE(isOpen({at(2, 4), at(2, 4)})) << "it went on in that night";
}

// The night's report must not be red because of a card that was shot after it.
TEST_F(DayCloserTests, EachReportNamesWhatIsUnsafeAmongItsOwnCards) {
    const QDateTime now = QDateTime::currentDateTime();
    // The test moves the clock to 07:00 tomorrow, so it gives the same result at whatever hour it
    // runs.
    const QDateTime morning(now.date().addDays(1), QTime(7, 0));
    TestClock::move(std::chrono::seconds(now.secsTo(morning)));
    const QString today = CardRecords::today();
    card.day = ShootDay::dayString(ShootDay::date(today) - std::chrono::hours(24));
    // That is 05:00 by the moved clock. The safe card belongs to the night, while the next one,
    // with a single copy, belongs to the new day.
    card.createdAt = currentDate() - std::chrono::hours(2);
    queue.context->history->upsert(card);
    CardRecord next = card;
    next.id = QUuid::createUuid();
    next.roll = "A002";
    next.day = today;
    next.createdAt = currentDate();
    next.copies.removeLast();
    queue.context->history->upsert(next);
    check(true);
    closer.writeReport();
    ASSERT_TRUE(reaches(Step::wrapUp));
    EXPECT_EQ(closer.day(), card.day);
    const QDir reports(queue.folder.path("FILM_A") + "/Z_Kopierbericht");
    // Looks for the report with the day in its file name and for the mark of a good result in its
    // page.
    const auto isGood = [&](const QString& day) {
        const QStringList files = reports.entryList({"*" + day + "*Tagesbericht.html"});
        return TestFiles::read(reports.filePath(files.value(0))).contains("badge ok");
    };
    EXPECT_TRUE(isGood(card.day));
    EXPECT_FALSE(isGood(next.day));
    TestClock::reset();
}

TEST_F(DayCloserTests, RemembersThatTheDayWasClosed) {
    const auto isClosed = [&] { return queue.context->history->data().daysClosedAt.has_value(); };
    const auto close = [&] {
        check(true);
        closer.writeReport();
        ASSERT_TRUE(reaches(Step::wrapUp));
        closer.finish();
        ASSERT_TRUE(reaches(Step::done));
    };
    // A card of any project that is not backed up keeps it open.
    CardRecord other = card;
    // One new ID serves as record and as project, so this card belongs to a project other than the
    // open one.
    other.id = other.projectID = QUuid::createUuid();
    other.roll = "X001";
    other.copies.removeLast();
    queue.context->history->upsert(other);
    close();
    EXPECT_EQ(closer.verdict().state, CardVisualState::error);
    EXPECT_TRUE(closer.verdict().reasons.value(0).startsWith("X001"));
    // Finishing works in spite of the open card, but the day is not recorded as closed.
    EXPECT_FALSE(isClosed());
    other.copies = card.copies;
    queue.context->history->upsert(other);
    // The changed history alone closes nothing. The whole sequence has to run again before the day
    // is recorded.
    closer.startOver();
    close();
    EXPECT_EQ(closer.verdict().state, CardVisualState::safe);
    EXPECT_TRUE(isClosed());
}

// Today's line names those that only lack a second copy. No report but its own day's has either.
TEST_F(DayCloserTests, ACardOfADayBeforeThatNeedsItsCardIsAnException) {
    CardRecord before = card;
    before.id = QUuid::createUuid();
    before.cardVolumeUUID = before.cardName = before.roll = before.fingerprint = "Z000";
    before.createdAt = currentDate() - std::chrono::hours(48);
    before.day = ShootDay::day(before.createdAt);
    // Z000 is 48 hours old and has one copy. A000, below, is 96 hours old and has none, and it is
    // the only one that the title names.
    before.copies.removeLast();
    queue.context->history->upsert(before);
    before.id = QUuid::createUuid();
    before.cardVolumeUUID = before.cardName = before.roll = before.fingerprint = "A000";
    before.copies.clear();
    before.status = CardStatus::partial;
    before.createdAt -= std::chrono::hours(48);
    before.day = ShootDay::day(before.createdAt);
    queue.context->history->upsert(before);
    queue.context->history->update([&](HistoryData& data) {
        // The last closing lies one hour after A000 was copied and well before Z000.
        data.daysClosedAt = {{queue.project.id.toString(), before.createdAt + std::chrono::hours(1)}};
    });
    check(true);
    closer.writeReport();
    ASSERT_TRUE(reaches(Step::wrapUp));
    const DayVerdict verdict = closer.verdict();
    EXPECT_EQ(verdict.title, ui("Tag gesichert, außer A000.", "Day backed up, except A000."));
    const QDir reports(queue.folder.path("FILM_A") + "/Z_Kopierbericht");
    for (const QString& file : reports.entryList({"*Tagesbericht.html"}))
        EXPECT_FALSE(TestFiles::read(reports.filePath(file)).contains("A000"));
    closer.finish();
    ASSERT_TRUE(reaches(Step::done));
    EXPECT_EQ(closer.verdict(), verdict);
    // The stored time was one hour after A000, so a value beyond two hours shows that finishing
    // has written a new one.
    EXPECT_GT(queue.context->history->data().daysClosedAt->value(queue.project.id.toString()),
              before.createdAt + std::chrono::hours(2));
}

// Nothing can be checked then, so the page says at once what the last sentence would.
TEST_F(DayCloserTests, ADayWithoutCardsNamesThoseThatAreOpen) {
    card.createdAt = currentDate() - std::chrono::hours(48);
    card.day = ShootDay::day(card.createdAt);
    queue.context->history->upsert(card);
    ASSERT_TRUE(closer.cards().isEmpty());
    // The card is two days old and safe, so it is neither one of today's cards nor open. Without
    // its copies it is named as open, but it still does not count as a card of today.
    EXPECT_TRUE(closer.openCards().isEmpty());
    card.copies.clear();
    card.status = CardStatus::partial;
    queue.context->history->upsert(card);
    ASSERT_TRUE(closer.cards().isEmpty());
    ASSERT_EQ(closer.openCards().size(), 1);
    EXPECT_TRUE(closer.openCards()[0].startsWith("A001: "));
}

TEST_F(DayCloserTests, ACardThatWasCopiedMeanwhileHasLostNoCopy) {
    CardRecord late = card;
    late.id = QUuid::createUuid();
    late.roll = "A002";
    late.status = CardStatus::partial;
    // Nothing of this card could be checked, so the check says nothing about the copies it gets
    // afterwards.
    late.copies.clear();
    queue.context->history->upsert(late);
    check(true);
    closer.writeReport();
    ASSERT_TRUE(reaches(Step::wrapUp));
    closer.finish();
    ASSERT_TRUE(reaches(Step::done));
    late.status = CardStatus::verified;
    late.copies = card.copies;
    queue.context->history->upsert(late);
    EXPECT_TRUE(closer.state().lost.isEmpty());
    // The new copies are neither lost nor proved by the check, so the verdict is a warning that
    // asks for another one.
    EXPECT_TRUE(closer.verdict().needsCheck);
    EXPECT_EQ(closer.verdict().state, CardVisualState::warning);
}

TEST_F(DayCloserTests, ACardThatGoesOnBelongsToEachOfItsDays) {
    card.day = "2026-01-01";
    card.createdAt = ShootDay::date(card.day);
    queue.context->history->upsert(card);
    EXPECT_TRUE(closer.cards().isEmpty());
    // The further day alone brings the card into today. Both of its copies are checked, which
    // makes two checks.
    card.furtherDays = {CardRecords::today()};
    queue.context->history->upsert(card);
    check(true);
    EXPECT_EQ(closer.state().check->checks.size(), 2);
    const auto report = DayReport::build(queue.project, CardRecords::today(), closer.cards(), {}, {}, {}, {});
    EXPECT_EQ(report.cards.size(), 1);
    // Number 3 belongs to the first day of the card and must not be passed on to the report of a
    // later day.
    EXPECT_NE(report.dayNumber, card.dayNumber);
}

TEST(DayDelivery, NamesWhatTheEditorsDoNotGet) {
    EditHandover::Result made{.folder = "/edit/Film_DT03", .clips = 7, .proxies = 0, .missingProxies = 7};
    // The missing proxies are mentioned only if the second argument is true, and the folder is
    // shown by its last part.
    EXPECT_EQ(DayDelivery::handoverText(made, false).en, "Done: Film_DT03 · 7 clips · 0 proxies");
    EXPECT_TRUE(DayDelivery::handoverText(made, true).en.endsWith(" · 7 proxies still missing"));
    // A card from an unknown camera is named at the end but still leaves the handover done. Cards
    // whose drive is not connected make it incomplete.
    made.leftOut[EditHandover::LeftOut::unknownCamera] = {"X001"};
    const LText text = DayDelivery::handoverText(made, false);
    EXPECT_TRUE(text.de.startsWith("Fertig: ") && text.de.endsWith(": X001")) << text.de.toStdString();
    made.leftOut[EditHandover::LeftOut::notConnected] = {"A002", "A003"};
    EXPECT_TRUE(DayDelivery::handoverText(made, false).en.startsWith("Not complete yet: "));
    EXPECT_TRUE(DayDelivery::handoverText(made, false).en.contains("A002, A003"));
}
