/*
 * Estimates how many cards and bytes are still to come today and whether the drives can take them.
 * With a plan, the count is what its entries expect less what today's cards already cover; without
 * one, it is learned from earlier days. The size of a card comes from the history, or from a fixed
 * guess if nothing there fits.
 */
#include "Projects/SpaceForecast.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

CardRecord card(const QString& day, quint64 bytes, const QString& letter = "A",
                CardKind kind = CardKind::video) {
    CardRecord record;
    record.day = day;
    record.totalBytes = bytes;
    record.letter = letter;
    record.kind = kind;
    record.family = CardFamily::red;
    record.status = CardStatus::verified;
    record.copies = {VerifiedCopy()};
    return record;
}

DayPlan plan(DeviceKind kind, std::optional<QString> letter, qint64 cards) {
    return {.day = "today", .entries = {{.kind = kind, .letter = letter, .expectedCards = cards}}};
}

// The pointers lead into the given list, so it must outlive them and stay unchanged.
QList<const CardRecord*> all(const QList<CardRecord>& cards) {
    QList<const CardRecord*> pointers;
    for (const CardRecord& card : cards) pointers << &card;
    return pointers;
}

TEST(SpaceForecast, CountsWhatThePlanStillOwes) {
    const QList<CardRecord> today{card("today", 5)};
    CardRecord failed = card("before", 9);
    failed.copies.clear();
    const QList<CardRecord> history{card("before", 100), card("before", 201), card("before", 0), failed,
                                    card("before", 1000, "B")};

    const auto learnt = SpaceForecast::estimate(plan(DeviceKind::camera, "A", 3), today, all(history), {});
    EXPECT_EQ(learnt->cardsExpected, 2);
    // The empty card, the one without a copy and letter B are left out. (100 + 201) / 2 is 150 in
    // whole bytes, times 2 cards.
    EXPECT_EQ(learnt->bytesNeeded, 300u);
    EXPECT_TRUE(learnt->fromHistory);
    EXPECT_TRUE(learnt->enough());

    const auto byKind =
        SpaceForecast::estimate(plan(DeviceKind::photo, std::nullopt, 1), {}, all(history), {});
    // Without a letter all three usable cards count: 1301 / 3 is 433.
    EXPECT_EQ(byKind->bytesNeeded, 433u);

    const auto guessed =
        SpaceForecast::estimate(plan(DeviceKind::sound, std::nullopt, 1), {}, all(history), {});
    EXPECT_EQ(guessed->bytesNeeded, quint64(4) << 30);
    EXPECT_FALSE(guessed->fromHistory);

    const auto done =
        SpaceForecast::estimate(plan(DeviceKind::camera, "A", 1), today, all(history), {{"full", 0, 100}});
    // The one planned card is already there, so even a full drive is enough.
    EXPECT_EQ(done->bytesNeeded, 0u);
    EXPECT_TRUE(done->enough());

    const auto absurd =
        SpaceForecast::estimate(plan(DeviceKind::camera, "A", std::numeric_limits<qint64>::max()), {}, {},
                                {{"any", quint64(1) << 50, quint64(1) << 50}});
    // This count times more than two bytes a card exceeds 64 bits, and the product must not wrap
    // round to a small need.
    EXPECT_FALSE(absurd->enough());
}

TEST(SpaceForecast, LearnsFromEarlierDaysWithoutAPlan) {
    QList<CardRecord> history(5, card("d1", 100));
    history += QList<CardRecord>(4, card("d2", 100));
    const QList<CardRecord> today{card("d3", 100), card("d3", 100)};
    // Today's cards are in the history too but must not count as an earlier day, or the mean would
    // drop from 4.5 to 11 / 3.
    history += today;
    const auto forecast = SpaceForecast::estimate(std::nullopt, today, all(history),
                                                  {{"enough", 320, 1000}, {"short", 319, 1000}});
    EXPECT_EQ(forecast->cardsExpected, 3);  // 4.5 a day
    // Three cards need 300 bytes, but 319 free are too few and 320 suffice, so 20 stay in reserve
    // here.
    EXPECT_EQ(forecast->drives, (QList<SpaceForecast::Drive>{{"enough", 320, true}, {"short", 319, false}}));
    // With no earlier day to learn from there is no forecast.
    EXPECT_FALSE(SpaceForecast::estimate(std::nullopt, today, all(today), {}));
}

}  // namespace
