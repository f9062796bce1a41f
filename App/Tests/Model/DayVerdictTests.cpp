/*
 * Checks the sentence and the colour that sum up a day, which dayVerdict derives from a single
 * DayAtItsEnd value. The fixture builds a day on which all is well, and each case changes one
 * thing in it and compares state, title and reasons. Nothing is read from a disk and nothing has
 * to be awaited. An error means that cards are not backed up or the check is not valid, a warning
 * means that something is left to do or was left out on purpose. Since a card's standing is stored
 * beside its record, a case that changes the record usually has to derive the standing again.
 */
#include "Model/DayVerdict.h"

#include <gtest/gtest.h>

#include "Design/Fmt.h"
#include "SampleCards.h"
#include "Support/IssueCode.h"

namespace {

using Check = DayCloseResult::CopyCheck;
using Fate = CardFate;

// Two cards on two drives, all of it checked and found well.
class DayVerdictTests : public testing::Test {
protected:
    // Gives each copy a check of its own, four in all. A002 is added last, so the last card and
    // the last check are the ones of A002, which many cases below rely on.
    DayVerdictTests() {
        day.areDrivesOut = true;
        for (const char* roll : {"A001", "A002"}) {
            const CardRecord record = add(SampleCards::done(roll));
            for (const VerifiedCopy& copy : record.copies)
                day.check.checks << Check{.roll = roll,
                                          .drive = copy.volumeName,
                                          .root = copy.rollPath,
                                          .result = MHLVerifyResult{.checkedFiles = 1},
                                          .record = record.id,
                                          .copy = copy};
        }
    }

    // Also enters the card into toCheck, so the verdict expects its copies among the checks. The
    // standing is worked out here once and does not follow later changes of the record.
    CardRecord add(const CardRecord& record) {
        day.cards.append({.record = record, .standing = standingOf(record)});
        day.toCheck << record.id;
        return record;
    }
    // A card of the queue.
    void insert(const CardState& state, const std::optional<CardRecord>& record = std::nullopt) {
        const auto item = std::make_shared<CardItem>(state.mountPath, state.bsdName);
        item->change([&](CardState& card) { card = state; });
        day.cards.append({.item = item, .record = record, .standing = standingOf(state)});
    }
    // The expected title is chosen with ui, so the comparison holds in German and in English.
    void expect(const char* why, CardVisualState::Kind state, const QString& de, const QString& en) const {
        const DayVerdict verdict = dayVerdict(day);
        EXPECT_EQ(verdict.state, state) << why;
        EXPECT_EQ(verdict.title, ui(de, en)) << why;
    }
    // Changes that must keep people from going home.
    template <class Change>
    void missingAfter(const char* why, Change change, const QString& card = "A002") {
        const DayAtItsEnd before = day;
        change();
        expect(why, CardVisualState::error, "Tag nicht vollständig gesichert: " + card,
               "Day not completely backed up: " + card);
        EXPECT_TRUE(dayVerdict(day).reasons.value(0).startsWith(card)) << why;
        day = before;
    }
    template <class Change>
    void missingAfterRecord(const char* why, Change change) {
        missingAfter(why, [&] {
            KnownCard& card = day.cards.last();
            change(*card.record);
            // Without this the verdict would still see the standing from before the change.
            card.standing = standingOf(*card.record);
        });
    }

    DayAtItsEnd day;
};

}  // namespace

TEST_F(DayVerdictTests, OnlyADayThatIsWhollyBackedUpIsGreen) {
    expect("all is well", CardVisualState::safe, "Tag gesichert. Beide Platten können abgezogen werden.",
           "Day backed up. Both drives can be unplugged.");
    EXPECT_TRUE(dayVerdict(day).reasons.isEmpty());
    // The sentence about unplugging depends on this flag, while the state does not.
    day.areDrivesOut = false;
    expect("a drive stays", CardVisualState::safe, "Tag gesichert.", "Day backed up.");
    // The second drive was away all evening. Its copies were proved when they were made.
    day.areDrivesOut = true;
    // Without a root the copies on this drive were not read today. The day stays safe, but the
    // title no longer speaks of both drives, and a reason names the one that was away.
    for (Check& check : day.check.checks)
        if (check.drive == "SHOOT_B") check.root.reset();
    day.check.notConnected = {"SHOOT_B"};
    expect("a drive was away", CardVisualState::safe, "Tag gesichert.", "Day backed up.");
    EXPECT_TRUE(dayVerdict(day).reasons.value(0).endsWith("SHOOT_B"));
}

TEST_F(DayVerdictTests, NamesTheCardThatIsNotBackedUp) {
    missingAfterRecord("never copied", [](CardRecord& card) { card.copies.clear(); });
    missingAfterRecord("new clips whose copy was stopped", [this](CardRecord& card) {
        card.copies.clear();
        card.earlierCopies.emplace();
        card.wasStopped = true;
    });
    missingAfterRecord("on one drive", [](CardRecord& card) { card.copies.removeLast(); });
    // Two copies with one physical identity count as a single one.
    missingAfterRecord("twice on the same drive", [](CardRecord& card) {
        card.copies[1].physicalIdentity = card.copies[0].physicalIdentity;
    });
    missingAfterRecord("damaged since", [](CardRecord& card) { card.copies[0].damagedAt = currentDate(); });
    missingAfterRecord("deleted since", [](CardRecord& card) { card.copies[0].lostAt = currentDate(); });
    missingAfterRecord("the second read differed", [](CardRecord& card) {
        card.issues << Issue(Severity::error, "second-read-mismatch", text("a", "b"));
    });
    missingAfterRecord("still running", [](CardRecord& card) { card.status = CardStatus::copying; });
    missingAfter("no drive there", [this] {
        // Here both drives of the card are away, so no copy of it was seen today. One absent drive
        // alone leaves the day safe.
        for (Check& check : day.check.checks)
            if (check.roll == "A002") check.root.reset();
    });
    missingAfter("its folder is gone", [this] {
        // An absent root alone could mean that the drive is away. The flag says that the drive is
        // there and the folder is not.
        day.check.checks.last().root.reset();
        day.check.checks.last().isFolderGone = true;
    });
    missingAfter("the drives differ", [this] { day.check.crossMismatches = {"A002/C0001.MP4"}; });
    missingAfter("a copy was deleted since the check", [this] { day.lost << day.cards.last().record->id; });
    // The situation is set directly, since only its effect on the verdict matters here.
    for (const CardSituation situation : {CardSituation::holdsMore, CardSituation::unread})
        missingAfter("came back", [&] { day.cards.last().standing.situation = situation; });
    // The history knows of it by now, but not what it was.
    missingAfter("a changed file", [this] {
        day.check.checks.last().result->mismatched << "C0001.MP4";
        day.cards.last().record->copies.last().damagedAt = currentDate();
        // The history only knows that the copy is damaged. The numbers have to come from the
        // result of the check, which has one file in its list of mismatches.
        EXPECT_EQ(dayVerdict(day).reasons.value(0),
                  ui("A002: SHOOT_B: 1 abweichend, 0 fehlend", "A002: SHOOT_B: 1 mismatched, 0 missing"));
    });
}

// Once a card is done, the queue forgets what was on it.
TEST_F(DayVerdictTests, JudgesCardsThatWereCopiedSinceTheStart) {
    missingAfter("on one drive", [this] {
        CardState state = SampleCards::waiting();
        KnownCard& card = day.cards.last();
        card.record->copies.removeLast();
        state.stage = PipelineStage::done;
        state.result = PipelineResult{.record = *card.record};
        // Comes after the result is set, so the standing can rest only on the record in the result
        // and not on a list of files.
        state.forgetFiles();
        card.item = std::make_shared<CardItem>(state.mountPath, state.bsdName);
        card.item->change([&](CardState& item) { item = state; });
        card.standing = standingOf(state);
    });
}

TEST_F(DayVerdictTests, ACardThatCameAfterTheCheckNeedsAnotherOne) {
    const auto before = day;
    // The card is safe and is to be checked, but none of the checks is about it.
    add(SampleCards::done("A009"));
    const auto expectAnother = [this](const char* why, const QString& card) {
        expect(why, CardVisualState::warning, "Tag gesichert. Bitte die Prüfung wiederholen: " + card,
               "Day backed up. Please repeat the check: " + card);
        EXPECT_TRUE(dayVerdict(day).needsCheck) << why;
    };
    expectAnother("new", "A009");
    day = before;
    // Each check keeps the copy as it was when it was read. Copies verified an hour later are no
    // longer the ones that were checked.
    for (VerifiedCopy& copy : day.cards.last().record->copies) copy.verifiedAt += std::chrono::hours(1);
    expectAnother("copied again", "A002");
}

TEST_F(DayVerdictTests, CardsOfOtherProjectsOnlyHaveToBeSafe) {
    CardRecord other = SampleCards::done("X001");
    // Leaves out toCheck, so a card of another project needs no check of this day. It takes the
    // card by reference and so adds it with the changes made in between.
    const auto see = [&] { day.cards.append({.record = other, .standing = standingOf(other)}); };
    see();  // its own project's check is about it
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::safe);
    other.copies.removeLast();
    missingAfter("one copy", see, "X001");
    other.projectID = QUuid::createUuid();
    // The name of the project is added to the roll, because this day has an A001 of its own that
    // is well.
    day.others[other.projectID] = "Second";
    other.roll = "A001";
    missingAfter("with a roll of the same name", see, "A001 (Second)");
}

TEST_F(DayVerdictTests, ACardInTheQueueIsNotForgotten) {
    const CardState waiting = SampleCards::waiting("A003");
    const auto inserted = [&](const char* why, auto change, const QString& name = "A003") {
        CardState card = waiting;
        change(card);
        missingAfter(
            why, [&] { insert(card); }, name);
    };
    inserted("waits", [](CardState&) {});
    inserted("is copied", [](CardState& card) { card.stage = PipelineStage::copying; });
    inserted("could not be copied", [](CardState& card) { card.stage = PipelineStage::failed; });
    inserted(
        "cannot be read",
        [](CardState& card) {
            card.stage = PipelineStage::failed;
            // Without a prepared plan no roll is known, so the card is named after its volume.
            card.prepared.reset();
        },
        "FX3_B");

    CardState empty = waiting;
    empty.prepared->scan.files.clear();
    // A card without files has nothing to back up and leaves the day safe.
    insert(empty);
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::safe);
    // A folder that could not be read may hold clips, so the empty list proves nothing any more.
    empty.prepared->scan.unreadable = {"DCIM"};  // who knows
    missingAfter(
        "is damaged", [&] { insert(empty); }, "A003");

    // Of a card whose copy has ended, the queue keeps no list of files.
    CardState stopped = waiting;
    stopped.stage = PipelineStage::done;
    stopped.result = PipelineResult{.record = SampleCards::done("A003")};
    // The record has good copies, but a copy of one more file was begun. This entry is the only
    // trace of that file once the lists are forgotten.
    stopped.result->record.startedFiles = {{"NEW.MOV", 1}};
    stopped.forgetFiles();
    missingAfter(
        "its copy was stopped", [&] { insert(stopped, stopped.result->record); }, "A003");
}

TEST_F(DayVerdictTests, ACardThatIsInsertedAgainIsJudgedByItsCopies) {
    // The open warning is what keeps the unchanged card from being formatted at the end of this
    // test, although its copies are good.
    day.cards.last().record->issues = {Issue(Severity::warning, "clip-gap", {}, {}, true)};
    day.cards.last().record->fingerprint = "same";
    const CardRecord record = *day.cards.takeLast().record;
    CardState card = SampleCards::waiting("A002");
    // The earlier record and the equal fingerprint say that the card holds just what was copied
    // before.
    card.prepared->plan.previous = record;
    card.prepared->plan.fingerprint = "same";
    const auto with = [&](auto change) {
        CardState changed = card;
        change(changed);
        // Captures the changed state and the record by value, because the state is local and the
        // result is called after this function has returned.
        return [this, changed, record] { insert(changed, record); };
    };
    missingAfter("may hold more", with([](CardState& card) { card.prepared->scan.unreadable = {"DCIM"}; }));
    missingAfter("holds more", with([](CardState& card) { card.prepared->plan.fingerprint = "more"; }));
    // The card waits in the queue and is still no error, since the same content was backed up
    // before. Only formatting has to wait.
    insert(card, record);
    expect("unchanged", CardVisualState::warning, "Tag gesichert. Noch nicht formatieren: A002",
           "Day backed up. Do not format yet: A002");
}

TEST_F(DayVerdictTests, AClipThatTheCameraHasToRestoreIsOnlyAReasonNotToFormat) {
    for (const IssueCode code : {IssueCode("incomplete-clip"), IssueCode("zero-byte")}) {
        CardRecord& card = *day.cards.last().record;
        // Both issues name C7.MP4. The warning says that the clip on the card is incomplete or
        // empty, and this explains the defect, so the copies count as good.
        card.issues = {Issue(Severity::warning, code, {}, "C7.MP4", true),
                       Issue(Severity::error, "clip-defective", {}, "C7.MP4")};
        day.cards.last().standing = standingOf(card);
        expect("two good copies", CardVisualState::warning, "Tag gesichert. Noch nicht formatieren: A002",
               "Day backed up. Do not format yet: A002");
        EXPECT_FALSE(card.safeToFormat());
        // No such warning exists for C6.MP4, so its defect is not explained. The next round
        // replaces the whole list of issues and starts without it.
        card.issues << Issue(Severity::error, "clip-defective", {}, "C6.MP4");
        EXPECT_FALSE(card.awaitsRestoredClip()) << "no camera mends another clip";
    }
}

TEST_F(DayVerdictTests, WhatSomebodyDidNotWantIsAWarning) {
    const auto expectExcept = [this](const char* why, const QString& card) {
        expect(why, CardVisualState::warning, "Tag gesichert, außer " + card + ".",
               "Day backed up, except " + card + ".");
    };
    CardRecord stopped = SampleCards::done("A007");
    stopped.copies.clear();
    stopped.status = CardStatus::partial;
    // A copy that was stopped by hand turns the missing copies into an exception. Without this
    // flag a card with no copies is an error, as another test shows.
    stopped.wasStopped = true;
    add(stopped);
    expectExcept("its copy was stopped", "A007");
    day.cards.removeLast();

    CardRecord earlier = SampleCards::done("A007");
    earlier.copies.removeLast();
    // One copy would be an error for a card of this day. As a card of an earlier day it is only an
    // exception.
    day.cards.append({.record = earlier, .standing = standingOf(earlier), .isEarlier = true});
    expectExcept("it is of another day, and was named there", "A007");
    day.cards.append(day.cards.last());
    day.cards.last().record->roll = "A008";
    expectExcept("there may be many of them", "A007, A008");
    // Both cards have the same reason, so their names share one line.
    EXPECT_EQ(dayVerdict(day).reasons, QStringList("A007, A008: " + earlier.notSafeReason()->current()));
    day.cards.resize(day.cards.size() - 2);

    // A card that was left out or removed is an exception whether or not it had been read.
    for (const Fate fate : {Fate::leftOut, Fate::removed})
        for (const bool isRead : {true, false}) {
            const CardSight sight{.name = "FX3_B", .fate = fate, .isRead = isRead};
            day.cards.append({.sight = sight, .standing = standingOf(sight)});
            expectExcept("was seen", "FX3_B");
            day.cards.removeLast();
        }
    // No fate is given, so nobody has decided about this card and it counts as missing.
    const CardSight silent{.name = "SLOW"};
    missingAfter(
        "a reader that hangs", [&] { day.cards.append({.sight = silent, .standing = standingOf(silent)}); },
        "SLOW");

    // A gap in the rolls leaves the title to the cards but turns the state into a warning, with
    // the gap as the only reason.
    day.missing = {"Missing rolls: A003"};  // perhaps it is still in the camera
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::warning);
    EXPECT_EQ(dayVerdict(day).reasons, day.missing);
}

TEST_F(DayVerdictTests, ACheckThatDidNotPassIsNeverGreen) {
    const DayAtItsEnd before = day;
    day.doubt = text("Verlauf beschädigt", "history damaged");
    // All cards get the same doubt. The title names none of them then, and the reason appears once
    // and not for each card.
    for (KnownCard& card : day.cards) card.standing = {CardSituation::doubtful, day.doubt};
    expect("lost history", CardVisualState::error, "Tag nicht vollständig gesichert",
           "Day not completely backed up");
    EXPECT_EQ(dayVerdict(day).reasons, QStringList(day.doubt->current()));  // said once
    day = before;
    // A day on which nothing was to be checked must not pass, and neither must one whose check was
    // stopped or one without any data.
    day.toCheck.clear();
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::error);
    day = before;
    day.check.isStopped = true;
    EXPECT_EQ(dayVerdict(day).state, CardVisualState::error);
    EXPECT_EQ(dayVerdict({}).state, CardVisualState::error);
    // Ten cards without copies, B010 to B019: the title names the first five and counts the other
    // five.
    for (int card = 10; card < 20; ++card) {
        CardRecord record = SampleCards::done(QString("B0%1").arg(card));
        record.copies.clear();
        add(record);
    }
    EXPECT_EQ(dayVerdict(day).title,
              ui("Tag nicht vollständig gesichert: B010, B011, B012, B013, B014 und 5 weitere",
                 "Day not completely backed up: B010, B011, B012, B013, B014 and 5 more"));
}
