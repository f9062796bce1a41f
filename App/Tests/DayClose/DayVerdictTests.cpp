/*
 * Builds one day whose two cards are wholly backed up, then spoils or extends one thing at a time
 * and asks dayVerdict for its state, title and reasons. The fixture's day starts out green, so
 * whatever the verdict says afterwards comes from the change. An error stands for a card that is
 * not proved to be backed up, a warning for something that somebody left out or still has to look
 * at. Several tests go on changing the same day, so the order of their statements matters, while
 * missingAfter works on a copy.
 */
#include "DayClose/DayVerdict.h"

#include <gtest/gtest.h>

#include "Cards/ShootDay.h"
#include "Design/Fmt.h"
#include "SampleCards.h"
#include "Support/IssueCode.h"

namespace {

using Check = DayCloseResult::CopyCheck;

// Two cards on two drives, all of it checked and found well.
class DayVerdictTests : public testing::Test {
protected:
    DayVerdictTests() {
        // Cards made by insert take their time from this day, and the last day of a year makes the
        // next one 2027-01-01, in another month and year.
        day.day = "2026-12-31";
        day.areDrivesOut = true;
        for (const char* roll : {"A001", "A002"}) {
            day.cards.append({.record = SampleCards::done(roll)});
            // Each copy gets a check of its own, tied to it by roll, record id and the copy as it
            // was then. The checks follow the order of the cards and their copies, so
            // checks.last() is that of A002 on SHOOT_B, which later tests spoil.
            for (const VerifiedCopy& copy : day.cards.last().record.copies)
                day.check.checks << Check{.roll = roll,
                                          .drive = copy.volumeName,
                                          .root = copy.rollPath,
                                          .result = MHLVerifyResult{.checkedFiles = 1},
                                          .record = day.cards.last().record.id,
                                          .copy = copy};
        }
    }

    // A change that must keep people from going home.
    static void missing(const DayAtItsEnd& day, const char* card, const char* why) {
        // The title must name this one card and no other, so a change that upsets a second card
        // fails here as well.
        const DayVerdict verdict = dayVerdict(day);
        EXPECT_EQ(verdict.state, CardVisualState::error) << why;
        EXPECT_EQ(verdict.title, ui("Tag nicht vollständig gesichert: %1", "Day not completely backed up: %1",
                                    QString(card)))
            << why;
        // value(0) gives an empty string when there are no reasons, so a verdict without any fails
        // the test instead of reading past the end.
        EXPECT_TRUE(verdict.reasons.value(0).startsWith(card)) << why;
    }
    // Changes a copy of the day, so the cases of one test do not add up. The card defaults to A002
    // because the changes mostly go to the last card or the last check.
    template <class Change>
    void missingAfter(const char* why, Change change, const char* card = "A002") {
        DayAtItsEnd changed = day;
        change(changed);
        missing(changed, card, why);
    }
    // A card of the queue.
    template <class Change>
    void insert(Change change, const QString& roll = "A003") {
        // A waiting card, put in 14 hours after the start that ShootDay gives for the day, so it
        // counts for that day until the change moves it. The UUID is made from the roll, so two
        // cards inserted with the same roll pass for one and the same card.
        CardState card = SampleCards::waiting(roll);
        card.volume->uuid = "card " + roll;
        card.insertedAt = ShootDay::date(day.day) + std::chrono::hours(14);
        change(card);
        // The newest card is queue[0] and the earlier ones move up, so after three insertions the
        // first of them is queue[2].
        day.queue.prepend(card);
    }

    DayAtItsEnd day;
};

const auto unchanged = [](CardState&) {};

}  // namespace

TEST_F(DayVerdictTests, OnlyADayThatIsWhollyBackedUpIsGreen) {
    const DayVerdict verdict = dayVerdict(day);
    EXPECT_EQ(verdict.state, CardVisualState::safe);
    EXPECT_EQ(verdict.title, ui("Tag gesichert. Beide Platten können abgezogen werden.",
                                "Day backed up. Both drives can be unplugged."));
    EXPECT_TRUE(verdict.reasons.isEmpty());
    // The state stays safe, but the title may speak of unplugging only when areDrivesOut is set.
    day.areDrivesOut = false;
    EXPECT_EQ(dayVerdict(day).title, ui("Tag gesichert.", "Day backed up."));
    // The second drive is in the cupboard already. Its copies were proved when they were made.
    for (Check& check : day.check.checks)
        if (check.drive == "SHOOT_B") check.root.reset();
    // One drive that is away is named in a reason and does not spoil the day, as the other drive's
    // copy of each card was read in this check.
    day.check.notConnected = {"SHOOT_B"};
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::safe);
    EXPECT_EQ(dayVerdict(day).reasons.size(), 1);
}

TEST_F(DayVerdictTests, NamesTheCardThatIsNotBackedUp) {
    // Turns a change to a record into a change to the day. It takes the last card, A002, which is
    // the name that missingAfter expects by default.
    const auto record = [](auto change) {
        return [change](DayAtItsEnd& day) { change(day.cards.last().record); };
    };
    missingAfter("never copied", record([](CardRecord& card) { card.copies.clear(); }));
    missingAfter("new clips whose copy was stopped", record([](CardRecord& card) {
                     card.copies.clear();
                     card.earlierCopies.emplace();
                 }));
    missingAfter("on one drive", record([](CardRecord& card) { card.copies.removeLast(); }));
    // There are still two copies in the list, but they count as two only if they lie on different
    // physical drives.
    missingAfter("twice on the same drive", record([](CardRecord& card) {
                     card.copies[1].physicalIdentity = card.copies[0].physicalIdentity;
                 }));
    missingAfter("damaged since", record([](CardRecord& card) { card.copies[0].damagedAt = currentDate(); }));
    missingAfter("the second read differed", record([](CardRecord& card) {
                     card.issues << Issue(Severity::error, "second-read-mismatch", text("a", "b"));
                 }));
    missingAfter("still running", record([](CardRecord& card) { card.status = CardStatus::copying; }));
    // The checks keep the copies with their old verifiedAt, so after a shift of one hour no check
    // belongs to the copies in the record.
    missingAfter("copied again since the check", record([](CardRecord& card) {
                     for (VerifiedCopy& copy : card.copies) copy.verifiedAt += std::chrono::hours(1);
                 }));
    // A009 has a good record but no check at all, and the record alone is not enough.
    missingAfter(
        "came after the check",
        [](DayAtItsEnd& day) { day.cards.append({.record = SampleCards::done("A009")}); }, "A009");
    // Here neither copy of A002 could be read. One absent drive out of two is let pass, both are
    // not.
    missingAfter("no drive there", [](DayAtItsEnd& day) {
        for (Check& check : day.check.checks)
            if (check.roll == "A002") check.root.reset();
    });
    missingAfter("a changed file",
                 [](DayAtItsEnd& day) { day.check.checks.last().result->mismatched << "C0001.MP4"; });
    // The history knows of it by now, but not what it was.
    DayAtItsEnd damaged = day;
    damaged.check.checks.last().result->mismatched << "C0001.MP4";
    damaged.cards.last().record.copies.last().damagedAt = currentDate();
    // The counts come from the check, with one file in mismatched and none missing, even though
    // damagedAt alone would already condemn the copy.
    EXPECT_EQ(dayVerdict(damaged).reasons.value(0),
              ui("A002: SHOOT_B: 1 abweichend, 0 fehlend", "A002: SHOOT_B: 1 mismatched, 0 missing"));
    // An empty root on one drive is let pass when that drive is not connected; a folder that is
    // gone is an error even though the other copy is well.
    missingAfter("its folder is gone", [](DayAtItsEnd& day) {
        day.check.checks.last().root.reset();
        day.check.checks.last().isFolderGone = true;
    });
    // Each drive passed its own check, yet the two hold different files. The path begins with the
    // roll, which is how the reason comes to name the card.
    missingAfter("the drives differ",
                 [](DayAtItsEnd& day) { day.check.crossMismatches = {"A002/C0001.MP4"}; });
    // The records and checks are still perfect here; the state of the card in the day is enough to
    // raise the error.
    missingAfter("came back with more",
                 [](DayAtItsEnd& day) { day.cards.last().state = CardVisualState::error; });
    missingAfter("a copy was deleted",
                 [](DayAtItsEnd& day) { day.cards.last().state = CardVisualState::copiesMissing; });
}

TEST_F(DayVerdictTests, ACardInTheQueueIsNotForgotten) {
    insert(unchanged);
    missing(day, "A003", "waits");
    // The same card goes through its stages in place. As long as it has no good result, the day
    // stays an error, whatever the stage.
    day.queue[0].stage = PipelineStage::copying;
    missing(day, "A003", "is copied");
    day.queue[0].stage = PipelineStage::failed;
    missing(day, "A003", "could not be copied");
    // Without prepared there is no roll to name, so the verdict calls the card FX3_B instead.
    day.queue[0].prepared.reset();
    missing(day, "FX3_B", "cannot be read");
    day.queue.clear();
    day.heldBack = {"sdc1"};
    // The byte array lives until the call has returned, so the character pointer that missing
    // receives stays valid.
    missing(day, ui("Karte (sdc1)", "card (sdc1)").toUtf8(), "not mounted");
    day.heldBack.clear();
    day.silent = {"SLOW"};
    missing(day, "SLOW", "a reader that hangs");
    day.silent.clear();
    day.unread = {"SLOW"};  // and was pulled
    // While the reader hangs, the day is an error. Once the card is pulled unread, the title
    // changes to backed up with an exception.
    EXPECT_EQ(dayVerdict(day).title, ui("Tag gesichert, außer SLOW.", "Day backed up, except SLOW."));
    day.unread.clear();
    // The plan says 2027-01-01, but the card was put in on the day itself, and that is enough to
    // count it.
    insert([](CardState& card) { card.prepared->plan.day = "2027-01-01"; });
    missing(day, "A003", "the camera's clock is a day ahead");
    day.queue.clear();

    // A card that goes on from another day, and one of another production.
    insert([](CardState& card) { card.result = PipelineResult{.record = {.roll = "A003"}}; });
    // The result holds a record with a roll but no copies, so having a result does not yet mean
    // that the card is backed up.
    missing(day, "A003", "failed");
    // A new id matches no card in the queue, so the failed A003 belongs to another project and no
    // longer counts.
    day.project = QUuid::createUuid();
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::safe);
    day.queue.clear();

    // The next day has begun, and an old card was only looked at.
    insert([](CardState& card) {
        card.prepared->plan.day = "2027-01-01";
        card.insertedAt += std::chrono::hours(24);
    });
    insert([](CardState& card) {
        card.prepared->plan.previous = SampleCards::done("A001");
        card.prepared->plan.previous->fingerprint = card.prepared->plan.fingerprint = "same";
    });
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::safe);
}

TEST_F(DayVerdictTests, WhatSomebodyDidNotWantIsAWarning) {
    CardRecord stopped = SampleCards::done("A007");
    stopped.copies.clear();
    stopped.status = CardStatus::partial;
    // A card without copies is an error in the tests above. One that somebody stopped gives a
    // warning instead and is named in the title.
    day.cards.append({.record = stopped, .wasStopped = true});
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::warning);
    EXPECT_EQ(dayVerdict(day).title, ui("Tag gesichert, außer A007.", "Day backed up, except A007."));
    day.cards.removeLast();

    insert([](CardState& card) { card.stage = PipelineStage::cancelled; }, "A008");
    EXPECT_EQ(dayVerdict(day).title, ui("Tag gesichert, außer A008.", "Day backed up, except A008."));
    // The plan still says 2026-12-31 although the card came a day later. Either date is enough to
    // tie a card to the day.
    day.queue[0].insertedAt += std::chrono::hours(24);  // the last card of a night
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::warning);
    // Takes the plan out and keeps it for later. With no plan left to say which day the card
    // belongs to, the warning has to stay.
    const auto prepared = std::exchange(day.queue[0].prepared, std::nullopt);
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::warning);  // pulled before it was read
    day.queue[0].prepared = prepared;
    // 24 hours forward and 48 back put the card on the day before. Only when the plan names that
    // day as well does the card drop out.
    day.queue[0].insertedAt -= std::chrono::hours(48);
    day.queue[0].prepared->plan.day = "2026-12-30";
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::safe);  // that was yesterday
    // The shifts add up to 24 - 48 + 24 = 0 hours, so the card was put in on the day itself again
    // and counts, though its plan still says the day before.
    day.queue[0].insertedAt += std::chrono::hours(24);
    insert(
        [](CardState& card) {
            card.result = PipelineResult{.record = SampleCards::done("A008")};
            // The cancelled A008 is excused when a finished record holds the same file sizes as
            // its own scan, so the record takes them from a scan of the same sample card.
            card.result->record.files = card.prepared->scan.sizes();
        },
        "A008");
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::safe);  // it was copied after all
    // One size that is off by one means other content, so the record no longer speaks for the
    // cancelled card.
    day.queue[0].result->record.files.first() += 1;           // or was that another take?
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::warning);
    day.queue.clear();

    // A folder that was added twice, and an empty card.
    const auto isFolder = [](CardState& card) { card.volume.reset(); };
    // Without a volume there is no UUID, so a folder can be matched with its copy only by what it
    // holds.
    insert([&](CardState& card) { isFolder(card), card.stage = PipelineStage::cancelled; }, "A008");
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::warning);
    insert(
        [&](CardState& card) {
            isFolder(card);
            card.result = PipelineResult{.record = SampleCards::done("A008")};
            card.result->record.files = card.prepared->scan.sizes();
        },
        "A008");
    // A waiting card is otherwise an error, but one without files has nothing to back up.
    insert([](CardState& card) { card.prepared->scan.files.clear(); });
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::safe);
    // queue[2] is the cancelled folder, the first of the three insertions. Its new scan has no
    // sizes to compare, so the finished record cannot excuse it any longer.
    day.queue[2].prepared->scan = {.unreadable = {"."}};  // who knows which folder it was
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::warning);
    day.queue.clear();

    // A card was copied, went back into the camera, and nobody wanted what it held then.
    day.cards[1].record.cardVolumeUUID = "card A002";
    // insert gives this card the UUID of the record above, so it is known to be the card that was
    // copied. Its sizes differ from the record's, so clips may have been left out.
    insert([](CardState& card) { card.stage = PipelineStage::cancelled; }, "A002");
    EXPECT_EQ(dayVerdict(day).title, ui("Tag gesichert, außer A002.", "Day backed up, except A002."));
    // Now the record holds just what the scan found, so the cancelled card has nothing that was
    // not copied.
    day.cards[1].record.files = day.queue[0].prepared->scan.sizes();
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::safe);
    day.queue[0].prepared.reset();  // pulled before it was read
    // With no scan to compare, time decides: the card came back an hour after its record was made
    // and may hold something new.
    day.queue[0].insertedAt = day.cards[1].record.createdAt + std::chrono::hours(1);
    EXPECT_EQ(dayVerdict(day).title, ui("Tag gesichert, außer A002.", "Day backed up, except A002."));
    day.queue.clear();

    day.missing = {"Missing rolls: A003"};  // perhaps it is still in the camera
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::warning);
    EXPECT_EQ(dayVerdict(day).reasons, day.missing);
    day.missing.clear();

    // The copies are still good, so the day counts as backed up, but the open warning keeps the
    // card on the list of those not to format.
    day.cards[1].record.issues = {Issue(Severity::warning, "clip-gap", {}, {}, true)};
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::warning);
    EXPECT_EQ(dayVerdict(day).title,
              ui("Tag gesichert. Noch nicht formatieren: A002", "Day backed up. Do not format yet: A002"));
    day.cards[1].record.fingerprint = "same";
    insert(
        [&](CardState& card) {
            // Equal fingerprints show that the waiting card holds nothing beyond its earlier
            // record, so it raises no error. The warning that remains comes from the issue of that
            // record.
            card.prepared->plan.previous = day.cards[1].record;
            card.prepared->plan.fingerprint = "same";
        },
        "A002");
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::warning);  // it is in the reader again
    day.queue[0].prepared->scan.unreadable = {"DCIM"};           // and may hold more
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::error);
    day.queue[0].prepared->scan.unreadable.clear();
    // A fingerprint other than the recorded one means that the card has changed since it was
    // copied, so it waits like a new one.
    day.queue[0].prepared->plan.fingerprint = "more";
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::error);
}

TEST_F(DayVerdictTests, ACheckThatDidNotPassIsNeverGreen) {
    DayAtItsEnd lost = day;
    lost.isHistoryLost = true;
    EXPECT_EQ(dayVerdict(lost).state, CardVisualState::error);
    lost = day;
    // A day without cards has nothing that is wrong, and still must not pass as backed up.
    lost.cards.clear();
    EXPECT_EQ(dayVerdict(lost).state, CardVisualState::error);
    // This changes the shared day, so the check also counts as stopped for the title at the end.
    day.check.isStopped = true;
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::error);
    // An empty day with an empty check must not come out green by default.
    EXPECT_EQ(dayVerdict({}).state, CardVisualState::error);
    // None of these ten cards has a check, so all ten are missing. The title names the first five
    // and counts the other 10 - 5 = 5.
    for (int card = 10; card < 20; ++card)
        day.cards.append({.record = SampleCards::done(QString("B0%1").arg(card))});
    EXPECT_EQ(dayVerdict(day).title,
              ui("Tag nicht vollständig gesichert: B010, B011, B012, B013, B014 und 5 weitere",
                 "Day not completely backed up: B010, B011, B012, B013, B014 and 5 more"));
}
