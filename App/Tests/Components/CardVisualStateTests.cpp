/*
 * Checks which visual state a card or record is given, along with the wording and the note about
 * an earlier backup. Both kinds of input go through standingOf and then State::of. The tests start
 * from a record that is safe to format and change a detail at a time, without always undoing the
 * change before, so the later expectations also show which condition outranks another.
 */
#include "Components/CardVisualState.h"

#include <gtest/gtest.h>

#include "Components/KnownBackupNote.h"
#include "Platform/Preferences.h"
#include "Support/IssueCode.h"

namespace {

using State = CardVisualState;

// Uses one string for all identifying fields, so copies on A and B count as lying on different
// drives.
VerifiedCopy copyOn(const QString& drive) {
    return {.volumeUUID = drive, .volumeName = drive, .physicalIdentity = drive, .rollPath = u"/"_s + drive};
}

CardRecord safeRecord() {
    return {.roll = u"A004"_s,
            .status = CardStatus::verified,
            .copies = {copyOn(u"A"_s), copyOn(u"B"_s)},
            .files = {{u"C0001.MP4"_s, 1}},
            .secondReadDone = true};
}

// Drive A is always present; the argument decides the state of drive B and thereby the outcome of
// the whole check.
BackupCheck check(BackupCheck::State::Kind second) {
    using Kind = BackupCheck::State::Kind;
    return {.copies = {{.driveName = u"A"_s, .physicalIdentity = u"A"_s, .state = {Kind::present}},
                       {.driveName = u"B"_s, .physicalIdentity = u"B"_s, .state = {second, 1, 1}}},
            .recordSafe = true};
}

}  // namespace

TEST(CardVisualState, OfARecordThatIsSafe) {
    CardRecord record = safeRecord();
    ASSERT_TRUE(record.safeToFormat());
    // Captures the record by reference and evaluates it anew, so each call sees the edits made so
    // far.
    const auto kind = [&] { return State::of(standingOf(record)).kind; };
    EXPECT_EQ(kind(), State::safe);
    record.lockedAt = currentDate();
    EXPECT_EQ(kind(), State::locked);
    // lockedAt stays set; the later unlocking outweighs it.
    record.unlockedAt = currentDate();
    EXPECT_EQ(kind(), State::safe);
    record.copies.last().lostAt = currentDate();
    EXPECT_EQ(kind(), State::copiesMissing);
}

TEST(CardVisualState, NeverShowsAnUnsafeRecordAsSafe) {
    CardRecord record = safeRecord();
    const auto kind = [&] { return State::of(standingOf(record)).kind; };
    record.secondReadDone = false;
    EXPECT_EQ(kind(), State::warning);
    // The second read is still marked as not done, which alone would be a warning. The started
    // files raise it to an error.
    record.startedFiles = {{u"C0002.MP4"_s, 1}};  // the copy of new clips was stopped
    EXPECT_EQ(kind(), State::error);
    record.startedFiles.reset();
    record.issues = {Issue(Severity::error, "verify-failed", {})};
    EXPECT_EQ(kind(), State::error);
    // Starts from an empty record, so that no earlier issue or copy affects the outcome.
    record = CardRecord{.status = CardStatus::copying};
    EXPECT_EQ(kind(), State::copying);
    record.status = CardStatus::partial;
    EXPECT_EQ(kind(), State::error);
}

TEST(CardVisualState, CutsPercentages) {
    Preferences::set(u"app.language"_s, u"en"_s);
    CardState card;
    const auto word = [&] { return State::of(standingOf(card)).word(); };
    card.stage = PipelineStage::copying;
    EXPECT_EQ(word(), u"Copying 0 %"_s);
    card.progress = CopyProgress{.bytesDone = 999, .bytesTotal = 1000};
    // 99.9 % is cut to 99, not rounded, so 100 does not appear before the last byte is copied.
    EXPECT_EQ(word(), u"Copying 99 %"_s);
    card.stage = PipelineStage::waiting;
    card.countdown = 7;
    EXPECT_EQ(word(), u"Starts in 7 s"_s);
    Preferences::remove(u"app.language"_s);
}

TEST(CardVisualState, OfACardThatWasBackedUpBefore) {
    CardState card;
    card.stage = PipelineStage::waiting;
    card.prepared.emplace();
    card.prepared->plan.previous = safeRecord();
    // The earlier record counts as a known backup of this card when both fingerprints are equal,
    // so both get the same value.
    card.prepared->plan.previous->fingerprint = card.prepared->plan.fingerprint = u"f"_s;
    ASSERT_TRUE(card.knownBackup());
    // Without a check of the drives the card is merely known. The check then decides between
    // copiesMissing and safe, and the note moves from info to warn or ok with it.
    EXPECT_EQ(State::of(standingOf(card)).kind, State::known);
    EXPECT_EQ(KnownBackupNote::lines(card)->size(), 2);
    EXPECT_EQ(KnownBackupNote::level(card), KnownBackupNote::Level::info);

    card.backup = check(BackupCheck::State::Kind::missing);
    EXPECT_EQ(State::of(standingOf(card)).kind, State::copiesMissing);
    EXPECT_EQ(KnownBackupNote::level(card), KnownBackupNote::Level::warn);
    card.backup = check(BackupCheck::State::Kind::present);
    EXPECT_EQ(State::of(standingOf(card)).kind, State::safe);
    EXPECT_EQ(KnownBackupNote::lines(card)->size(), 4);
    EXPECT_EQ(KnownBackupNote::level(card), KnownBackupNote::Level::ok);
    card.backup->isLocked = true;
    EXPECT_EQ(State::of(standingOf(card)).kind, State::locked);

    // Once the card is queued there is no note at all, so lines returns an empty optional that
    // must not be dereferenced.
    card.queued = true;
    EXPECT_FALSE(KnownBackupNote::lines(card));
}
